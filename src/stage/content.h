// The files of content/, which are built into the program. With G_RESOURCE_OVERLAYS=/valdrune4=/path/to/content edited
// and new files are read from there, without building.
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
