/*
 * Collects functions from other threads in one locked map and runs them on the thread that calls
 * deliver(). The map is sorted by due tick, then by ticket, and posts and expected replies draw
 * tickets from the same counter. A reply keeps the ticket from expect(), so its place within a
 * tick doesn't depend on which thread finished first.
 */
#include "stage/mailbox.h"

#include <chrono>
#include <condition_variable>
#include <exception>
#include <map>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

#include "stage/log.h"

namespace stage {
namespace {

struct Mailbox {
  std::mutex lock;
  std::condition_variable answered;
  std::map<std::pair<std::int64_t, Ticket>, Letter> letters;  // by due tick, then by ticket
  std::set<Ticket> expected;
  Ticket next = 1, forgotten = 0;  // answers to tickets below `forgotten` are dropped
  std::int64_t tick = 0;
};

// Never destroyed, since other threads may post until the very end.
Mailbox& box() {
  static auto& mailbox = *new Mailbox;
  return mailbox;
}

}  // namespace

void post(Letter letter, int ticksLater) {
  std::lock_guard guard(box().lock);
  // Posted during tick 7 with ticksLater 2, a letter is due in tick 10.
  box().letters[{box().tick + 1 + ticksLater, box().next++}] = std::move(letter);
}

void deliver() {
  std::vector<Letter> due;
  {
    std::lock_guard guard(box().lock);
    ++box().tick;
    // The first letter that is not yet due. Due ones are moved out under the lock but run without
    // it, so handlers can post.
    const auto end = box().letters.lower_bound({box().tick + 1, 0});
    for (auto letter = box().letters.begin(); letter != end; letter = box().letters.erase(letter))
      due.push_back(std::move(letter->second));
  }
  for (Letter& letter : due) {
    try {
      letter();
    } catch (const std::exception& error) {
      log("a handler failed: ", error.what());
    }
  }
}

std::int64_t ticksBegun() {
  std::lock_guard guard(box().lock);
  return box().tick;
}

Ticket expect() {
  std::lock_guard guard(box().lock);
  const Ticket ticket = box().next++;
  box().expected.insert(ticket);
  return ticket;
}

void answer(Ticket ticket, Letter letter) {
  std::lock_guard guard(box().lock);
  box().expected.erase(ticket);
  // An empty letter only ends the waiting.
  if (letter && ticket >= box().forgotten) box().letters[{box().tick + 1, ticket}] = std::move(letter);
  box().answered.notify_all();
}

int outstanding() {
  std::lock_guard guard(box().lock);
  return int(box().expected.size());
}

void awaitReplies(double seconds) {
  std::unique_lock guard(box().lock);
  const auto none = [] { return box().expected.empty(); };
  // After a timeout the open tickets are no longer counted, but answer() still accepts them.
  if (!box().answered.wait_for(guard, std::chrono::duration<double>(seconds), none)) box().expected.clear();
}

void forgetLetters() {
  std::lock_guard guard(box().lock);
  box().letters.clear();
  box().expected.clear();
  box().forgotten = box().next;
}

}  // namespace stage
