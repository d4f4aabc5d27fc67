// Shows a message for 2.5 seconds. It blocks nothing.
#pragma once
#include <string>

void notice(const std::string& text);
