// A line that tells something, and is gone after a moment. Nothing waits for it.
#pragma once
#include <string>

void notice(const std::string& text);
