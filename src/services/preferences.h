// Small values that the services keep between runs: agreements, the last account, minutes left today.
#pragma once
#include <string>

#include "stage/json.h"

// Changes stay in memory until save(). A value of another type reads as the default.
namespace PlayerPrefs {

double getFloat(const std::string& key, double otherwise = 0);
int getInt(const std::string& key, int otherwise = 0);
std::string getString(const std::string& key, const std::string& otherwise = {});
bool getBoolean(const std::string& key, bool otherwise = false);
stage::Json getObject(const std::string& key, const stage::Json& otherwise = {});

void setFloat(const std::string& key, double value);
void setInt(const std::string& key, int value);
void setString(const std::string& key, const std::string& value);
void setBoolean(const std::string& key, bool value);
void setObject(const std::string& key, stage::Json value);

bool hasKey(const std::string& key);
void deleteKey(const std::string& key);
void save();
void deleteAll();
// Forgets unsaved changes: the next access reads the disk again.
void forget();

}  // namespace PlayerPrefs
