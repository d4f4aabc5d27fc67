// How everything that takes time comes back to the game. Other threads post what is to be done, and at the start of a
// tick the game's own thread does it, one after the other, so that no handler ever runs into another one.
#pragma once
#include <cstdint>
#include <functional>

namespace stage {

using Letter = std::function<void()>;

// From any thread: done at the start of the next tick, or so many ticks after that.
void post(Letter letter, int ticksLater = 0);

// The tick begins with deliver(). Letters posted meanwhile wait for the next one; an exception in one is logged.
void deliver();
// How many ticks have begun.
std::int64_t ticksBegun();

// Replies that are on their way: expect() when asking, answer() from any thread when it is there. They are delivered in
// the order in which they were asked for.
using Ticket = std::uint64_t;
Ticket expect();
void answer(Ticket ticket, Letter letter);
int outstanding();

// Without a window a tick waits for them, so that a seeded run always goes the same way: awaitReplies(1), then
// deliver(). What hasn't come by then is late: it is still delivered one day, but no tick waits for it again.
void awaitReplies(double seconds);

// Drops all that was posted or asked for, so that one test leaves nothing to the next.
void forgetLetters();

}  // namespace stage
