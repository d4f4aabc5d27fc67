// What content/services.txt says of the publisher's services: addresses, numbers, keys. An empty value means that this
// service is never asked.
#pragma once
#include <string>
#include <string_view>

namespace Settings {

const std::string& value(std::string_view key);
int number(std::string_view key);
// For tests: another value until reset().
void set(std::string_view key, std::string value);
void reset();

}  // namespace Settings
