// Until the game has a publisher it answers its own questions: whatever is asked of stand-in.invalid, an address that
// exists nowhere, is answered here, without a socket and without waiting.
#pragma once
#include <string>
#include <vector>

#include "stage/http.h"

namespace StandIns {

void open();

// An address that a browser can open. The stand-in's pages are served on this computer from then on.
std::string page(const std::string& address);

// For tests: what is answered next there, one after the other, before the usual; and what was asked since forget().
void next(const std::string& path, std::vector<stage::HttpAnswer> answers);
const std::vector<stage::HttpAsked>& asked();
void forget();

}  // namespace StandIns
