#include "services/preferences.h"

#include <optional>

#include "stage/store.h"

using stage::Json;

namespace PlayerPrefs {
namespace {

constexpr char STORE[] = "tag_playerprefs";
std::optional<Json> held;

Json& dic() {
  if (!held) {
    held = stage::readStore(STORE)["dic"];
    if (!held->isObject()) held = Json::object();
  }
  return *held;
}

}  // namespace

double getFloat(const std::string& key, double otherwise) { return dic()[key].number(otherwise); }
int getInt(const std::string& key, int otherwise) { return dic()[key].whole(otherwise); }
std::string getString(const std::string& key, const std::string& otherwise) { return dic()[key].text(otherwise); }
bool getBoolean(const std::string& key, bool otherwise) { return dic()[key].truth(otherwise); }
Json getObject(const std::string& key, const Json& otherwise) { return hasKey(key) ? dic()[key] : otherwise; }

void setFloat(const std::string& key, double value) { dic().set(key, value); }
void setInt(const std::string& key, int value) { dic().set(key, value); }
void setString(const std::string& key, const std::string& value) { dic().set(key, value); }
void setBoolean(const std::string& key, bool value) { dic().set(key, value); }
void setObject(const std::string& key, Json value) { dic().set(key, std::move(value)); }

bool hasKey(const std::string& key) { return !dic()[key].isNull(); }
void deleteKey(const std::string& key) { dic().remove(key); }
void save() { stage::writeStore(STORE, Json::object({{"dic", dic()}})); }
void deleteAll() {
  held = Json::object();
  save();
}
void forget() { held.reset(); }

}  // namespace PlayerPrefs
