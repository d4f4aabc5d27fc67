// Reads all content as the game does and tells every mistake as "file:line: what is wrong"; status 1 if there is any.
// Texts that wait for their translation are only counted, unless --strict is given.
#include <algorithm>
#include <iostream>
#include <string_view>

#include "data/catalogue.h"
#include "data/texts.h"

int main(int count, char** arguments) {
  bool strict = std::any_of(arguments + 1, arguments + count, [](std::string_view a) { return a == "--strict"; });
  hasText("");
  data::load();

  for (auto& mistake : data::mistakes()) std::cerr << mistake << '\n';
  auto& waiting = data::unfinished();
  if (strict)
    for (auto& text : waiting) std::cerr << text << '\n';
  else if (!waiting.empty())
    std::cout << waiting.size() << " texts wait for their translation (check --strict names them)\n";
  return !data::mistakes().empty() || (strict && !waiting.empty());
}
