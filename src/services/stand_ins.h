// Stands in for a publisher's services until there is a publisher: requests to stand-in.invalid, a domain that can't
// exist, are answered inside the program, without a socket.
#pragma once
#include <string>
#include <vector>

#include "stage/http.h"

namespace StandIns {

void open();

// Turns a stand-in's address into one that a browser can open: a server on this computer then shows the page.
std::string page(const std::string& address);

// For tests: next() queues answers for a path, ahead of the usual ones; asked() lists all requests since forget().
void next(const std::string& path, std::vector<stage::HttpAnswer> answers);
const std::vector<stage::HttpAsked>& asked();
void forget();

}  // namespace StandIns
