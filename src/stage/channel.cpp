/*
 * Carries messages between programs of one user over Unix sockets, with a socket file for each
 * channel. sendMessage() queues a message, and a single background thread sends the queue in order
 * and reports whether each one arrived. On the other side a channel's own thread accepts one
 * connection at a time, checks the sender and the text, and posts the message to the game's
 * thread. Both sides must agree on the folder, the file name made from the channel's name, and the
 * JSON array of name and arguments.
 */
#include "stage/channel.h"

#include <fcntl.h>
#include <gio/gio.h>
#include <gio/gunixsocketaddress.h>
#include <glib/gstdio.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "stage/log.h"
#include "stage/mailbox.h"

// Each message is a connection of its own: its text up to the end, then one byte back that says it has arrived.

namespace stage {
namespace {

constexpr std::size_t largest = 1 << 20;  // bytes of one message
// Counts anew for each blocking call, so a long message may take more than 2 seconds in all.
constexpr int patience = 2;               // seconds without a sign from the other side

template <class Object>
struct Unref {
  void operator()(Object* object) const { g_object_unref(object); }
};
using Socket = std::unique_ptr<GSocket, Unref<GSocket>>;
using Address = std::unique_ptr<GSocketAddress, Unref<GSocketAddress>>;

// A folder that only the player can enter.
const std::string& folder() {
  static const std::string path = [] {
    const char* session = g_getenv("XDG_RUNTIME_DIR");
    const std::string made = std::string(session && *session ? session : g_get_user_cache_dir()) + "/valdrune4";
    g_mkdir_with_parents(made.c_str(), 0700);
    GStatBuf about;
    // lstat() doesn't follow links, so a link in the folder's place is refused even if it leads to
    // a folder of the player's. The outcome, even a failure, is kept until the program ends.
    const bool own = !g_lstat(made.c_str(), &about) && S_ISDIR(about.st_mode) && about.st_uid == getuid();
    if (own && !g_chmod(made.c_str(), 0700)) return made;
    log("no private folder for messages: ", made);
    return std::string();
  }();
  return path;
}

// The path of a channel's socket; empty if the name isn't allowed or there is no private folder.
std::string pathOf(const std::string& channel) {
  // Without '/' a name can't lead out of the folder, and without '.' it can't equal another
  // channel's ".lock" file.
  const bool good = !channel.empty() && std::all_of(channel.begin(), channel.end(), [](char c) {
    return g_ascii_isalnum(c) || c == '_' || c == '-' || c == '#' || c == ':';
  });
  return good && !folder().empty() ? folder() + "/" + channel : "";
}

Socket newSocket() {
  GSocket* socket = g_socket_new(G_SOCKET_FAMILY_UNIX, G_SOCKET_TYPE_STREAM, G_SOCKET_PROTOCOL_DEFAULT, nullptr);
  if (socket) g_socket_set_timeout(socket, patience);
  return Socket(socket);
}

Address addressOf(const std::string& path) { return Address(g_unix_socket_address_new(path.c_str())); }

bool sendNow(const std::string& path, std::string_view text) {
  const Socket socket = newSocket();
  if (!socket || !g_socket_connect(socket.get(), addressOf(path).get(), nullptr, nullptr)) return false;
  while (!text.empty()) {
    const gssize sent = g_socket_send(socket.get(), text.data(), text.size(), nullptr, nullptr);
    if (sent <= 0) return false;
    text.remove_prefix(std::size_t(sent));
  }
  // Ends the text: the receiver's next read gives 0 bytes. Without this, both sides would wait for
  // each other until the timeout.
  g_socket_shutdown(socket.get(), false, true, nullptr);
  char sign = 0;
  // A receiver that refuses the message closes the connection without a sign, which gives 0 here;
  // a timeout gives -1. Both count as not arrived.
  return g_socket_receive(socket.get(), &sign, 1, nullptr, nullptr) == 1;
}

struct Outgoing {
  std::string path, text;
  std::function<void(bool)> status;
  Ticket ticket;
};

struct Office {
  std::mutex lock;
  std::condition_variable work;
  std::deque<Outgoing> messages;
};

// Never destroyed, since the thread that sends lives until the very end.
Office& office() {
  static auto& made = *new Office;
  return made;
}

void sendAll() {
  for (;;) {
    std::unique_lock guard(office().lock);
    office().work.wait(guard, [] { return !office().messages.empty(); });
    const Outgoing message = std::move(office().messages.front());
    office().messages.pop_front();
    // Sending may take seconds; with the lock held, sendMessage() would have to wait that long
    // too.
    guard.unlock();
    const bool arrived = sendNow(message.path, message.text);
    answer(message.ticket, message.status ? Letter([=] { message.status(arrived); }) : Letter());
  }
}

}  // namespace

void sendMessage(const std::string& channel, const std::string& name, const Json& arguments,
                 std::function<void(bool)> status) {
  const std::string path = pathOf(channel);
  if (path.empty() || !g_file_test(path.c_str(), G_FILE_TEST_EXISTS)) {  // no program listens
    if (status) post([status = std::move(status)] { status(false); });
    return;
  }
  static std::once_flag started;
  std::call_once(started, [] { std::thread(sendAll).detach(); });
  // `arguments` must be an array, or the receiver drops the message and the status is false.
  Outgoing message{path, Json::array({name, arguments}).write(), std::move(status), expect()};
  std::lock_guard guard(office().lock);
  office().messages.push_back(std::move(message));
  office().work.notify_one();
}

struct Channel::Line {
  Received received;
  std::string path;
  bool open = false;  // read and changed on the game's thread only
  int claim = -1;     // a locked file beside the socket; the system frees the lock even after a crash
  Socket socket;
  std::unique_ptr<GCancellable, Unref<GCancellable>> over{g_cancellable_new()};
  std::thread thread;

  bool start();
  void listen(const std::shared_ptr<Line>& self);
  std::optional<Json> receive(GSocket* from);
};

// The lock comes first: it shows that no running program owns the channel, so the socket file can
// only be a leftover. Without it, a second program would remove the socket of the first. After a
// failure `claim` may still be open; close() takes care of it.
bool Channel::Line::start() {
  if (path.empty()) return false;
  claim = ::open((path + ".lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600);
  if (claim < 0 || flock(claim, LOCK_EX | LOCK_NB)) return false;
  g_unlink(path.c_str());  // left behind by a program that was killed
  socket = newSocket();
  GError* error = nullptr;
  if (socket && g_socket_bind(socket.get(), addressOf(path).get(), false, &error) &&
      g_socket_listen(socket.get(), &error)) {
    // Accepting has to wait without limit: a timeout would return null and end the loop in
    // listen().
    g_socket_set_timeout(socket.get(), 0);
    return true;
  }
  if (error) {
    log("can't listen for messages: ", error->message);
    g_error_free(error);
  }
  return false;
}

std::optional<Json> Channel::Line::receive(GSocket* from) {
  GCredentials* sender = g_socket_get_credentials(from, nullptr);
  const bool own = sender && g_credentials_get_unix_user(sender, nullptr) == getuid();
  g_clear_object(&sender);
  if (!own) return {};
  g_socket_set_timeout(from, patience);
  std::string text;
  char part[1 << 16];
  for (;;) {
    const gssize size = g_socket_receive(from, part, sizeof part, over.get(), nullptr);
    // Checked before the end is accepted, so a text of 1048577 bytes is refused even when
    // complete. `text` never holds more than 1048576 + 65536 bytes.
    if (size < 0 || text.size() > largest) return {};
    if (size == 0) return Json::parse(text);
    text.append(part, std::size_t(size));
  }
}

void Channel::Line::listen(const std::shared_ptr<Line>& self) {
  while (const Socket from{g_socket_accept(socket.get(), over.get(), nullptr)}) {
    auto message = receive(from.get());
    if (!message || !message->at(0).isText() || !message->at(1).isArray()) continue;
    // `self` keeps the Line alive until the letter has run, even if the Channel is gone by then. A
    // message still waiting when close() is called is dropped, although its sender gets the sign.
    post([self, message = std::move(*message)] {
      if (self->open) self->received(message.at(0).text(), message.at(1));
    });
    g_socket_send(from.get(), "+", 1, nullptr, nullptr);
  }
}

Channel::Channel(const std::string& name, Received received) : line(std::make_shared<Line>()) {
  line->received = std::move(received);
  line->path = pathOf(name);
  line->open = line->start();
  if (line->open) line->thread = std::thread([self = line] { self->listen(self); });
}

Channel::~Channel() { close(); }

bool Channel::isOpen() const { return line->open; }

void Channel::close() {
  // Cancelling wakes the thread from accepting or receiving, and only after the join may the
  // socket go. The file is removed while the lock is still held; later, it could already be the
  // socket of the channel's next owner. A second call does nothing.
  if (line->open) {
    line->open = false;
    g_cancellable_cancel(line->over.get());
    line->thread.join();
    g_unlink(line->path.c_str());
    line->socket.reset();
  }
  if (line->claim >= 0) {
    ::close(line->claim);
    line->claim = -1;
  }
}

}  // namespace stage
