#include "services/stand_ins.h"

#include <algorithm>
#include <deque>
#include <map>
#include <memory>

#include "data/texts.h"
#include "services/settings.h"
#include "stage/digest.h"
#include "stage/json.h"

using stage::HttpAnswer;
using stage::HttpAsked;
using stage::Json;

namespace {

constexpr char ADDRESS[] = "https://stand-in.invalid";

std::string valueOf(const stage::Fields& fields, std::string_view name) {
  for (auto& [key, value] : fields)
    if (key == name) return value;
  return {};
}

// The newest version is the one that asks. A wrong token is refused.
HttpAnswer tellVersion(const HttpAsked& asked) {
  const stage::Fields fields = stage::formDecoded(asked.body);
  const std::string right = stage::md5("#" + valueOf(fields, "gameid") + "&" + Settings::value("version.secret") + "*" +
                                       valueOf(fields, "ts") + "|");
  const bool known = valueOf(fields, "token") == right;
  return {.body = Json::object({{"code", known ? "100" : "96"},
                                {"result", Json::object({{"force_update", "-1"},
                                                         {"last_client_version", "10000"},
                                                         {"msg", known ? "" : "wrong token"},
                                                         {"tiptxt", ""},
                                                         {"download_url", ""}})}})
                      .write()};
}

// Everybody may play, and tells of it once a minute.
HttpAnswer letPlay(const HttpAsked&) {
  return {.body = Json::object({{"code", 200},
                                {"message", ""},
                                {"result", Json::object({{"interval", 60},
                                                         {"token", "t1"},
                                                         {"time_remaining", 0},
                                                         {"idcard_status", 0},
                                                         {"pop_config", Json::array()},
                                                         {"countdown", Json::array()}})}})
                      .write()};
}

std::map<std::string, StandIns::Answer>& answers() {
  static std::map<std::string, StandIns::Answer> all{
      {"/", [](const HttpAsked&) { return HttpAnswer(); }},
      {"/qelm/gave/api/ApiGameActionV2.php", tellVersion},
      {"/qelm/heartbeat", letPlay},
  };
  return all;
}

std::map<std::string, std::deque<HttpAnswer>> prepared;
std::vector<HttpAsked> heard;

HttpAnswer reply(const HttpAsked& asked) {
  if (heard.size() == 200) heard.erase(heard.begin());  // an evening is long
  heard.push_back(asked);
  if (auto& next = prepared[asked.path]; !next.empty()) {
    HttpAnswer answer = std::move(next.front());
    next.pop_front();
    return answer;
  }
  const StandIns::Answer* best = nullptr;
  for (auto& [path, answer] : answers())  // longer ones come later
    if (asked.path.starts_with(path)) best = &answer;
  return best ? (*best)(asked) : HttpAnswer{.status = 404};
}

// "Title<br>A sentence" as a page.
std::string asPage(const std::string& words) {
  const auto end = words.find("<br>");
  const std::string title = words.substr(0, end), rest = end == words.npos ? "" : words.substr(end + 4);
  return "<!doctype html><meta charset=\"utf-8\"><meta name=\"viewport\" content=\"width=device-width\"><title>" +
         title +
         "</title><style>body{background:#2c2c5c;color:#fff8e4;font:20px/1.6 sans-serif;max-width:34em;margin:15vh "
         "auto;padding:0 1em}h1{color:#ffd667;font-size:1.6em}</style><h1>" +
         title + "</h1><p>" + rest + "</p>";
}

}  // namespace

void StandIns::open() { stage::answerHere(ADDRESS, reply); }

void StandIns::answer(const std::string& path, Answer answer) { answers()[path] = std::move(answer); }

std::string StandIns::page(const std::string& address) {
  if (!address.starts_with(ADDRESS)) return address;
  // In the language that the player reads just now.
  static std::unique_ptr<stage::HttpServer> server;
  static int written = -1;
  if (written != language()) {
    written = language();
    server = std::make_unique<stage::HttpServer>(
        [user = asPage(text("service.page.a2")), privacy = asPage(text("service.page.a1"))](const HttpAsked& asked) {
          if (asked.path != "/a1.html" && asked.path != "/a2.html") return HttpAnswer{.status = 404};
          return HttpAnswer{.body = asked.path == "/a1.html" ? privacy : user, .type = "text/html; charset=utf-8"};
        });
  }
  return server->address().empty() ? "" : server->address() + address.substr(std::size(ADDRESS) - 1);
}

void StandIns::next(const std::string& path, std::vector<HttpAnswer> answers) {
  prepared[path].assign(answers.begin(), answers.end());
}

const std::vector<HttpAsked>& StandIns::asked() { return heard; }
void StandIns::forget() { heard.clear(), prepared.clear(); }
