// HTTP requests, links that open in the player's browser, and a small server on this machine that stands in for
// services. Other machines are reached only by https, with a checked certificate.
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

// `replied` is called once, at the start of a tick, unless the request was cancelled.
using HttpCall = unsigned;
HttpCall askHttp(const HttpRequest& request, std::function<void(const HttpReply&)> replied);
void cancelHttp(HttpCall call);

// Whether askHttp() accepts this address: https, or http to this machine.
bool isSafe(const std::string& url);

std::string urlEncoded(std::string_view text);
std::string formEncoded(const Fields& fields);  // a=1&b=2, each encoded
Fields formDecoded(std::string_view text);

// Opens a page in the player's browser. False if isWebPage() is: only http and https are allowed. `failed` is called in
// a later tick if there is no browser.
bool openLink(const std::string& url, std::function<void()> failed = {});
bool isWebPage(const std::string& url);
// `taker` gets all links instead of the browser (tests); an empty function ends that.
void onOpenLink(std::function<void(const std::string& url)> taker);

struct HttpAsked {
  std::string method, path;
  Fields query;
  std::string body;
  Fields headers;
};

struct HttpAnswer {
  int status = 200;  // 0: no reply, as if the server were unreachable
  std::string body = {};
  std::string type = "application/json";
  bool silent = false;  // never answers: the request runs into its timeout
  int late = 0;         // delay in ticks; only for answerHere()
};

// Requests to this address, and to pages below it, are answered by this function instead of the network, in one of the
// next ticks. An empty function ends that.
void answerHere(const std::string& address, std::function<HttpAnswer(const HttpAsked&)> answer);

// Serves on 127.0.0.1 as long as it lives. `answer` runs on the network thread, one request at a time: it must not
// share data with the game's thread.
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
