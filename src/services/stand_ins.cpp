#include "services/stand_ins.h"

#include <algorithm>
#include <deque>
#include <map>
#include <memory>

#include "data/texts.h"
#include "services/settings.h"
#include "stage/clock.h"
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

// Always answers that the game is up to date. A wrong token is refused.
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

// Lets everybody play, and asks for a report each minute.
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

// ---------------------------------------------------------------- accounts and their saves, in memory only

struct Account {
  std::string password;
  int id;
};
std::map<std::string, Account> accounts;
std::map<std::string, std::string> objects;

HttpAnswer refuse(const char* why) { return {.body = Json::object({{"code", 1}, {"Info", text(why)}}).write()}; }

HttpAnswer registerPlayer(const HttpAsked& asked) {
  const stage::Fields fields = stage::formDecoded(asked.body);
  const Account account{valueOf(fields, "password"), int(accounts.size()) + 1};
  if (!accounts.emplace(valueOf(fields, "account"), account).second) return refuse("account.taken");
  return {.body = Json::object({{"code", 0}, {"Info", ""}, {"Adult", 1}}).write()};
}

HttpAnswer logIn(const HttpAsked& asked) {
  const stage::Fields fields = stage::formDecoded(asked.body);
  const auto found = accounts.find(valueOf(fields, "account"));
  if (found == accounts.end() || found->second.password != valueOf(fields, "password"))
    return refuse("account.refused");
  static constexpr const char* names[] = {"autosave", "file1", "file2", "file3", "file4",
                                          "file5",    "file6", "file7", "misc",  "options"};
  int saves = 0;  // a bit for each
  for (std::size_t i = 0; i < std::size(names); ++i)
    if (objects.count("/VDR5_" + std::to_string(found->second.id) + "_VDR5" + names[i] + ".txt")) saves |= 1 << i;
  return {.body = Json::object({{"code", 0},
                                {"Info", ""},
                                {"Account", found->first},
                                {"Id", found->second.id},
                                {"TodayGameMinites", 86400},
                                {"UTCNow", stage::now()},
                                {"Diamond", 0},
                                {"Savetxt", saves}})
                      .write()};
}

HttpAnswer greet(const HttpAsked&) {
  return {.body =
              Json::object({{"code", 0}, {"Info", ""}, {"TodayGameMinites", 86400}, {"UTCNow", stage::now()}}).write()};
}

// The object store. Like a real one it refuses a wrong signature or one that has expired.
HttpAnswer keepObject(const HttpAsked& asked) {
  const std::string expires = valueOf(asked.query, "Expires"),
                    type = asked.method == "PUT" ? valueOf(asked.headers, "Content-Type") : "";
  const std::string all =
      asked.method + "\n\n" + type + "\n" + expires + "\n/" + Settings::value("bucket.name") + asked.path;
  const std::string right = stage::toBase64(stage::hmacSha1(Settings::value("bucket.secret"), all));
  if (valueOf(asked.query, "Signature") != right || std::atoll(expires.c_str()) < stage::now() ||
      valueOf(asked.query, "OSSAccessKeyId") != Settings::value("bucket.key") ||
      (asked.method == "PUT" && type != "text/rtf"))
    return {.status = 403};
  if (asked.method == "PUT") {
    objects[asked.path] = asked.body;
    return HttpAnswer();
  }
  if (asked.method == "DELETE") {
    objects.erase(asked.path);
    return HttpAnswer{.status = 204};
  }
  const auto found = objects.find(asked.path);
  return found == objects.end() ? HttpAnswer{.status = 404} : HttpAnswer{.body = found->second};
}

// Answers by the beginning of the path; the first match counts.
const std::pair<std::string_view, HttpAnswer (*)(const HttpAsked&)> services[] = {
    {"/qelm/gave/api/ApiGameActionV2.php", tellVersion},
    {"/qelm/heartbeat", letPlay},
    {"/v2/user/regist_s", registerPlayer},
    {"/v2/user/login_s", logIn},
    {"/v2/user/logout_s", greet},
    {"/v1/user/heart_s", greet},
    {"/VDR5_", keepObject},
    {"/", [](const HttpAsked&) { return HttpAnswer(); }},
};

std::map<std::string, std::deque<HttpAnswer>> prepared;
std::vector<HttpAsked> heard;

HttpAnswer reply(const HttpAsked& asked) {
  if (heard.size() == 200) heard.erase(heard.begin());  // only the newest, for long sessions
  heard.push_back(asked);
  if (auto& next = prepared[asked.path]; !next.empty()) {
    HttpAnswer answer = std::move(next.front());
    next.pop_front();
    return answer;
  }
  for (auto& [path, answer] : services)
    if (asked.path.starts_with(path)) return answer(asked);
  return {.status = 404};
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

std::string StandIns::page(const std::string& address) {
  if (!address.starts_with(ADDRESS)) return address;
  // Built again when the player has changed the language.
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
void StandIns::forget() {
  heard.clear();
  prepared.clear();
  accounts.clear();
  objects.clear();
}
