#include "services/settings.h"

#include <algorithm>
#include <map>

#include "data/reader.h"
#include "stage/http.h"
#include "stage/log.h"

namespace {

bool isPlain(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](unsigned char c) { return c < 128 && std::isalnum(c); });
}

// A host with its port, and nothing else.
bool isPlace(const std::string& value) {
  return stage::isSafe("https://" + value) && value.find_first_of("/?#@") == value.npos &&
         value.find(':') != value.npos;
}

// The form that a value must have. Error messages never quote the value, since it may be a secret.
enum Kind { words, address, page, place, number, code4, secret12, secret16, secret24, secret30 };

const std::map<std::string_view, Kind>& known() {
  static const std::map<std::string_view, Kind> all{{"probe", address},
                                                    {"version", address},
                                                    {"version.secret", secret16},
                                                    {"game", number},
                                                    {"game.package", words},
                                                    {"store", page},
                                                    {"game.page", number},
                                                    {"sequel.page", number},
                                                    {"agreement.user", page},
                                                    {"agreement.privacy", page},
                                                    {"heartbeat", address},
                                                    {"registration.salt", secret12},
                                                    {"player.id", words},
                                                    {"player.nick", words},
                                                    {"player.type", words},
                                                    {"guardian.code", code4},
                                                    {"guardian.mail", words},
                                                    {"accounts", place},
                                                    {"bucket", address},
                                                    {"bucket.name", words},
                                                    {"bucket.key", secret24},
                                                    {"bucket.secret", secret30},
                                                    {"transfer.hosts", words},
                                                    {"transfer.key", words},
                                                    {"link.sponsorSite", page},
                                                    {"link.saveHelp", page},
                                                    {"link.mysite", page},
                                                    {"link.makerMicroblog", page},
                                                    {"link.makerArtGallery", page},
                                                    {"link.composerSite", page},
                                                    {"link.composerMicroblog", page},
                                                    {"link.composerMusicStore", page},
                                                    {"link.composerSocialPage", page},
                                                    {"link.soundtrackPost", page}};
  return all;
}

// The error message for a malformed value; empty if it is fine.
std::string faultOf(const std::string& value, Kind kind) {
  auto has = [&](std::size_t length) -> std::string {
    if (value.size() == length && isPlain(value)) return "";
    return "this needs " + std::to_string(length) + " letters and digits";
  };
  auto digits = [&] { return value.find_first_not_of("0123456789") == value.npos; };
  switch (kind) {
    case words:
      return "";
    case address:
      return stage::isSafe(value) ? "" : "services are spoken with by https, or by http on this machine";
    case page:
      return stage::isWebPage(value) ? "" : "this is no address of a page";
    case place:
      return isPlace(value) ? "" : "this needs a host and a port, like example.com:443";
    case number:
      return digits() && value.size() < 10 && std::atoi(value.c_str()) > 0 ? "" : "this needs a number from 1 on";
    case code4:
      return digits() && value.size() == 4 ? "" : "this needs four digits";
    case secret12:
      return has(12);
    case secret16:
      return has(16);
    case secret24:
      return has(24);
    case secret30:
      return has(30);
  }
  return "";
}

using Values = std::map<std::string, std::string, std::less<>>;

Values read() {
  Values values;
  for (auto& [key, kind] : known()) values.emplace(key, "");
  for (const data::Line& line : data::lines("services.txt")) {
    const auto [key, value] = line.cut(' ');
    const auto kind = known().find(key.text);
    if (kind == known().end()) {
      key.wrong("no service asks for this");  // never quotes the key: if the blank is missing, the value is part of it
      continue;
    }
    const std::string text(value.text), fault = text.empty() ? "" : faultOf(text, kind->second);
    if (fault.empty()) values[std::string(key.text)] = text;
    else value.wrong(fault);  // the value stays empty: a mistake here must not keep anybody from playing
  }
  return values;
}

const Values& written() {
  static const Values all = read();
  return all;
}
Values& values() {
  static Values all = written();
  return all;
}

}  // namespace

const std::string& Settings::value(std::string_view key) {
  static const std::string none;
  const auto found = values().find(key);
  if (found == values().end()) {
    stage::log("no setting ", key);
    return none;
  }
  return found->second;
}

int Settings::number(std::string_view key) { return std::atoi(value(key).c_str()); }
void Settings::set(std::string_view key, std::string value) { values()[std::string(key)] = std::move(value); }
void Settings::reset() { values() = written(); }
