#include "stage/http.h"

#include <gio/gio.h>
#include <libsoup/soup.h>

#include <algorithm>
#include <cstring>
#include <future>
#include <map>
#include <set>
#include <thread>

#include "stage/log.h"
#include "stage/mailbox.h"
#include "stage/stage.h"

namespace stage {
namespace {

constexpr std::size_t largest = 8 << 20;  // bytes of a reply

// One thread does everything that talks to the network, on a main loop of its own.
class Network {
 public:
  GMainContext* context = g_main_context_new();
  SoupSession* home = nullptr;     // to this machine, past any proxy
  SoupSession* outside = nullptr;  // to all others

  Network() {
    std::promise<void> ready;
    std::thread([&] {
      g_main_context_push_thread_default(context);
      // By default a host gets two connections, and two requests that hang would hold up all others.
      constexpr int connections = 8;
      home = soup_session_new_with_options("proxy-resolver", nullptr, "max-conns-per-host", connections, nullptr);
      outside = soup_session_new_with_options("max-conns-per-host", connections, nullptr);
      GMainLoop* loop = g_main_loop_new(context, false);
      ready.set_value();
      g_main_loop_run(loop);
    }).detach();
    ready.get_future().wait();
  }

  void run(std::function<void()> task) {
    g_main_context_invoke_full(
        context, G_PRIORITY_DEFAULT,
        [](void* task) {
          (*static_cast<std::function<void()>*>(task))();
          return G_SOURCE_REMOVE;
        },
        new std::function<void()>(std::move(task)),
        [](void* task) { delete static_cast<std::function<void()>*>(task); });
  }
  void runAndWait(const std::function<void()>& task) {
    std::promise<void> done;
    run([&] {
      task();
      done.set_value();
    });
    done.get_future().wait();
  }
};

// Never destroyed, since its thread lives until the very end.
Network& network() {
  static auto& made = *new Network;
  return made;
}

bool isHere(GUri* uri) {
  const std::string host = g_uri_get_host(uri);
  return host == "127.0.0.1" || host == "::1" || host == "localhost";
}

bool isSafe(GUri* uri) {
  const std::string scheme = g_uri_get_scheme(uri);
  return scheme == "https" || (scheme == "http" && isHere(uri));
}

using Uri = std::unique_ptr<GUri, decltype(&g_uri_unref)>;
Uri parsed(const std::string& url) {
  return {g_uri_parse(url.c_str(), GUriFlags(SOUP_HTTP_URI_FLAGS), nullptr), g_uri_unref};
}

// A request from the moment it is sent until its reply is there.
struct Call {
  HttpCall number;
  Ticket ticket;
  std::function<void(const HttpReply&)> replied;
  SoupMessage* message = nullptr;
  GCancellable* stop = g_cancellable_new();
  GSource* clock = nullptr;
  HttpReply reply;
  char part[1 << 14];

  ~Call() {
    if (clock) {
      g_source_destroy(clock);
      g_source_unref(clock);
    }
    g_clear_object(&message);
    g_object_unref(stop);
  }
};

auto& calls = *new std::map<HttpCall, Call*>;  // network thread only; never destroyed, since that thread never ends
std::set<HttpCall> waiting;                    // game's thread only
HttpCall lastCall = 0;

void finish(Call* call, std::string error = {}) {
  if (!error.empty()) call->reply = {0, "", std::move(error)};
  answer(call->ticket, [number = call->number, replied = std::move(call->replied), reply = std::move(call->reply)] {
    if (waiting.erase(number)) replied(reply);
  });
  calls.erase(call->number);
  delete call;
}

// The error's text; frees the error.
std::string takeMessage(GError* error) {
  std::string text = error ? error->message : "no reply";
  g_clear_error(&error);
  return text;
}

void readOn(Call* call, GInputStream* stream) {
  g_input_stream_read_async(
      stream, call->part, sizeof call->part, G_PRIORITY_DEFAULT, call->stop,
      [](GObject* source, GAsyncResult* result, void* data) {
        auto* call = static_cast<Call*>(data);
        auto* stream = G_INPUT_STREAM(source);
        GError* error = nullptr;
        const gssize size = g_input_stream_read_finish(stream, result, &error);
        if (size > 0 && call->reply.body.size() + std::size_t(size) <= largest) {
          call->reply.body.append(call->part, std::size_t(size));
          return readOn(call, stream);
        }
        g_object_unref(stream);
        if (size < 0) finish(call, takeMessage(error));
        else if (size > 0) finish(call, "the reply is too large");
        else finish(call);
      },
      call);
}

void send(Call* call, const HttpRequest& request) {
  calls[call->number] = call;
  const Uri uri = parsed(request.url);
  if (!uri) return finish(call, "not an address");
  if (!isSafe(uri.get())) return finish(call, "only https is spoken outside this machine");
  call->message = soup_message_new_from_uri(request.method.c_str(), uri.get());
  for (const auto& [name, value] : request.headers)
    soup_message_headers_replace(soup_message_get_request_headers(call->message), name.c_str(), value.c_str());
  if (!request.body.empty() || request.method == "POST" || request.method == "PUT") {
    GBytes* body = g_bytes_new(request.body.data(), request.body.size());
    soup_message_set_request_body_from_bytes(call->message, request.type.c_str(), body);
    g_bytes_unref(body);
  }
  // A redirection must not lead from https to plain text, nor from the web to what listens on this machine.
  const auto follow = [](SoupMessage* message, GCancellable* stop) {
    if (!isSafe(soup_message_get_uri(message))) g_cancellable_cancel(stop);
  };
  const auto followOutside = [](SoupMessage* message, GCancellable* stop) {
    GUri* to = soup_message_get_uri(message);
    if (isHere(to) || !isSafe(to)) g_cancellable_cancel(stop);
  };
  g_signal_connect(call->message, "restarted", isHere(uri.get()) ? G_CALLBACK(+follow) : G_CALLBACK(+followOutside),
                   call->stop);
  call->clock = g_timeout_source_new(guint(request.timeout * 1000));
  g_source_set_callback(
      call->clock,
      [](void* stop) {
        g_cancellable_cancel(G_CANCELLABLE(stop));
        return G_SOURCE_REMOVE;
      },
      call->stop, nullptr);
  g_source_attach(call->clock, network().context);
  soup_session_send_async(
      isHere(uri.get()) ? network().home : network().outside, call->message, G_PRIORITY_DEFAULT, call->stop,
      [](GObject* session, GAsyncResult* result, void* data) {
        auto* call = static_cast<Call*>(data);
        GError* error = nullptr;
        GInputStream* stream = soup_session_send_finish(SOUP_SESSION(session), result, &error);
        if (!stream) return finish(call, takeMessage(error));
        call->reply.status = int(soup_message_get_status(call->message));
        readOn(call, stream);
      },
      call);
}

std::function<void(const std::string&)>& linkTaker() {
  static std::function<void(const std::string&)> taker;
  return taker;
}

using Answerer = std::function<HttpAnswer(const HttpAsked&)>;
std::map<std::string, Answerer> here;

const Answerer* answererOf(const std::string& url) {
  for (const auto& [address, answer] : here)
    if (url.starts_with(address) && (url.size() == address.size() || std::strchr("/:?", url[address.size()])))
      return &answer;
  return nullptr;
}

HttpAsked askedBy(const HttpRequest& request) {
  HttpAsked asked{request.method, "/", {}, request.body, request.headers};
  asked.headers.emplace_back("Content-Type", request.type);
  const Uri uri = parsed(request.url);
  if (!uri) return asked;
  if (char* path = g_uri_unescape_string(g_uri_get_path(uri.get()), nullptr)) {
    asked.path = path;
    g_free(path);
  }
  if (asked.path.empty()) asked.path = "/";
  if (const char* query = g_uri_get_query(uri.get())) asked.query = formDecoded(query);
  return asked;
}

void answerLater(HttpCall number, const HttpRequest& request, const HttpAnswer& answer,
                 std::function<void(const HttpReply&)> replied) {
  HttpReply reply{answer.status, request.method == "HEAD" ? "" : answer.body, ""};
  if (answer.silent || !answer.status) reply = {0, "", "no reply"};
  post(
      [number, replied = std::move(replied), reply = std::move(reply)] {
        if (waiting.erase(number)) replied(reply);
      },
      answer.silent ? int(request.timeout * ticksPerSecond) : answer.late);
}

}  // namespace

void answerHere(const std::string& address, Answerer answer) {
  if (answer) here[address] = std::move(answer);
  else here.erase(address);
}

HttpCall askHttp(const HttpRequest& request, std::function<void(const HttpReply&)> replied) {
  ++lastCall;
  waiting.insert(lastCall);
  if (const Answerer* answer = answererOf(request.url)) {
    answerLater(lastCall, request, (*answer)(askedBy(request)), std::move(replied));
    return lastCall;
  }
  auto* call = new Call;
  call->number = lastCall;
  call->ticket = expect();
  call->replied = std::move(replied);
  network().run([=] { send(call, request); });
  return lastCall;
}

bool isSafe(const std::string& url) {
  const Uri uri = parsed(url);
  const char* host = uri ? g_uri_get_host(uri.get()) : nullptr;
  return host && *host && isSafe(uri.get());
}

void cancelHttp(HttpCall number) {
  if (!waiting.erase(number)) return;
  network().run([number] {
    if (const auto call = calls.find(number); call != calls.end()) g_cancellable_cancel(call->second->stop);
  });
}

std::string urlEncoded(std::string_view text) {
  std::string out;
  for (const char c : text) {
    constexpr char digits[] = "0123456789ABCDEF";
    const auto byte = static_cast<unsigned char>(c);
    if (g_ascii_isalnum(c) || c == '-' || c == '_' || c == '.' || c == '~') out += c;
    else out += {'%', digits[byte >> 4], digits[byte & 15]};
  }
  return out;
}

std::string formEncoded(const Fields& fields) {
  std::string out;
  for (const auto& [name, value] : fields) out += (out.empty() ? "" : "&") + urlEncoded(name) + "=" + urlEncoded(value);
  return out;
}

Fields formDecoded(std::string_view text) {
  const auto decoded = [](std::string_view part) {
    std::string out;
    for (std::size_t i = 0; i < part.size(); i++) {
      const bool coded =
          part[i] == '%' && i + 2 < part.size() && g_ascii_isxdigit(part[i + 1]) && g_ascii_isxdigit(part[i + 2]);
      if (coded) {
        out += char(g_ascii_xdigit_value(part[i + 1]) * 16 + g_ascii_xdigit_value(part[i + 2]));
        i += 2;
      } else {
        out += part[i] == '+' ? ' ' : part[i];
      }
    }
    return out;
  };
  Fields fields;
  while (!text.empty()) {
    const std::string_view field = text.substr(0, text.find('&'));
    text.remove_prefix(std::min(text.size(), field.size() + 1));
    const std::size_t sign = std::min(field.find('='), field.size());
    if (!field.empty())
      fields.emplace_back(decoded(field.substr(0, sign)), decoded(field.substr(std::min(field.size(), sign + 1))));
  }
  return fields;
}

void onOpenLink(std::function<void(const std::string&)> taker) { linkTaker() = std::move(taker); }

bool isWebPage(const std::string& url) {
  const Uri uri = parsed(url);
  const std::string scheme = uri ? g_uri_get_scheme(uri.get()) : "";
  const char* host = uri ? g_uri_get_host(uri.get()) : nullptr;
  const bool plain =
      std::none_of(url.begin(), url.end(), [](char c) { return g_ascii_isspace(c) || g_ascii_iscntrl(c); });
  return (scheme == "http" || scheme == "https") && host && *host && plain;
}

bool openLink(const std::string& url, std::function<void()> failed) {
  if (!isWebPage(url)) {
    log("not a link to the web");
    return false;
  }
  if (linkTaker()) {
    linkTaker()(url);
    return true;
  }
  // Finding the browser can take a while, and the game doesn't wait for it.
  network().run([url, failed = std::move(failed)] {
    GError* error = nullptr;
    if (g_app_info_launch_default_for_uri(url.c_str(), nullptr, &error)) return;
    post([reason = takeMessage(error), failed] {
      log("no browser: ", reason);
      if (failed) failed();
    });
  });
  return true;
}

struct HttpServer::Service {
  SoupServer* server = nullptr;
  std::function<HttpAnswer(const HttpAsked&)> answer;

  static void handle(SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, void* self);
};

void HttpServer::Service::handle(SoupServer*, SoupServerMessage* message, const char* path, GHashTable*, void* data) {
  auto& self = *static_cast<Service*>(data);
  HttpAsked asked{soup_server_message_get_method(message), path, {}, {}, {}};
  if (const char* query = g_uri_get_query(soup_server_message_get_uri(message))) asked.query = formDecoded(query);
  SoupMessageBody* body = soup_server_message_get_request_body(message);
  GBytes* bytes = soup_message_body_flatten(body);
  asked.body.assign(static_cast<const char*>(g_bytes_get_data(bytes, nullptr)), g_bytes_get_size(bytes));
  g_bytes_unref(bytes);
  soup_message_headers_foreach(
      soup_server_message_get_request_headers(message),
      [](const char* name, const char* value, void* asked) {
        static_cast<HttpAsked*>(asked)->headers.emplace_back(name, value);
      },
      &asked);
  const HttpAnswer answer = self.answer(asked);
  if (answer.silent) return soup_server_message_pause(message);
  soup_server_message_set_status(message, guint(answer.status), nullptr);
  soup_server_message_set_response(message, answer.type.c_str(), SOUP_MEMORY_COPY, answer.body.data(),
                                   answer.body.size());
}

HttpServer::HttpServer(std::function<HttpAnswer(const HttpAsked&)> answer, int port)
    : service(std::make_unique<Service>()) {
  service->answer = std::move(answer);
  network().runAndWait([&] {
    service->server = soup_server_new(nullptr, nullptr);
    soup_server_add_handler(service->server, nullptr, Service::handle, service.get(), nullptr);
    GError* error = nullptr;
    if (!soup_server_listen_local(service->server, guint(port), SOUP_SERVER_LISTEN_IPV4_ONLY, &error))
      return log("can't serve on port ", port, ": ", takeMessage(error));
    GSList* uris = soup_server_get_uris(service->server);
    place = "http://127.0.0.1:" + std::to_string(g_uri_get_port(static_cast<GUri*>(uris->data)));
    g_slist_free_full(uris, GDestroyNotify(g_uri_unref));
  });
}

HttpServer::~HttpServer() {
  network().runAndWait([&] {
    soup_server_disconnect(service->server);
    g_object_unref(service->server);
  });
}

}  // namespace stage
