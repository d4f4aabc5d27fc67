// The way to the web: asking a service, opening a page in the player's browser, and a small server on this machine that
// stands in for services. Outside this machine only https with a checked certificate is spoken.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace stage {

using Fields = std::vector<std::pair<std::string, std::string>>;

struct HttpRequest {
  std::string url;
  std::string method = "GET";
  std::string body = {};
  std::string type = "application/x-www-form-urlencoded";  // of the body
  Fields headers = {};
  double timeout = 30;  // seconds
};

struct HttpReply {
  int status = 0;  // 0: no reply came, and error says why
  std::string body;
  std::string error;
  bool good() const { return status > 0 && status < 400; }
};

// The reply comes at the start of a tick, always and once, unless the request was cancelled.
using HttpCall = unsigned;
HttpCall askHttp(const HttpRequest& request, std::function<void(const HttpReply&)> replied);
void cancelHttp(HttpCall call);

// Whether it would ask there at all: https, or http to this machine.
bool isSafe(const std::string& url);

std::string urlEncoded(std::string_view text);
std::string formEncoded(const Fields& fields);  // a=1&b=2, each encoded
Fields formDecoded(std::string_view text);

// Only http and https, handed over as one argument and never through a shell. True if the link was taken.
bool openLink(const std::string& url);
bool isWebPage(const std::string& url);
// Takes all links instead of the browser, for tests and wrappers; an empty function gives them back.
void onOpenLink(std::function<void(const std::string& url)> taker);

struct HttpAsked {
  std::string method, path;
  Fields query;
  std::string body;
  Fields headers;
};

struct HttpAnswer {
  int status = 200;  // 0: as if nobody were there
  std::string body = {};
  std::string type = "application/json";
  bool silent = false;  // never answers, until the server is gone or whoever asked has waited long enough
  int late = 0;         // ticks; only within the program
};

// Whatever is asked of this address, or of a page below it, is answered within the program: without a socket and
// without waiting, in one of the next ticks. An empty function ends it.
void answerHere(const std::string& address, std::function<HttpAnswer(const HttpAsked&)> answer);

// Serves on 127.0.0.1 only, as long as it lives. The answers are worked out on the network's thread, one after the
// other, so what they read and change should be theirs alone.
class HttpServer {
 public:
  explicit HttpServer(std::function<HttpAnswer(const HttpAsked&)> answer, int port = 0);
  ~HttpServer();
  HttpServer(const HttpServer&) = delete;
  HttpServer& operator=(const HttpServer&) = delete;
  // "http://127.0.0.1:40123", empty if the port was taken.
  const std::string& address() const { return place; }

 private:
  struct Service;
  std::unique_ptr<Service> service;
  std::string place;
};

}  // namespace stage
