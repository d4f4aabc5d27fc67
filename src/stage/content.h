// What lies under content/, as it was built into the program. With G_RESOURCE_OVERLAYS=/valdrune4=/path/to/content
// an edited or new file counts without building.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace stage {

// The whole file, e.g. content("texts/words.tsv"). The text lives as long as the program.
// A missing file is logged and reads as empty.
std::string_view content(const std::string& path);
bool hasContent(const std::string& path);

// The names in a folder, sorted: contentIn("clips") -> {"foes.txt", ...}. Folders end in '/'.
std::vector<std::string> contentIn(const std::string& folder);

}  // namespace stage
