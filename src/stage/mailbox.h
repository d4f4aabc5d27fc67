// How other threads hand results to the game. They post functions, which the game's thread runs one after the other at
// the start of a tick, so that no handler ever interrupts another.
#pragma once
#include <cstdint>
#include <functional>

namespace stage {

using Letter = std::function<void()>;

// From any thread: done at the start of the next tick, or so many ticks after that.
void post(Letter letter, int ticksLater = 0);

// Called in every tick: runs the letters that are due. New ones wait for the next tick; exceptions are logged.
void deliver();
// How many ticks have begun.
std::int64_t ticksBegun();

// For replies from other threads: expect() when asking, answer() from any thread when the reply is there. Those of the
// same tick are delivered in the order in which they were asked for.
using Ticket = std::uint64_t;
Ticket expect();
void answer(Ticket ticket, Letter letter);
int outstanding();

// Waits until no reply is expected any more, or so many seconds. Runs without a window do so in every tick, so that a
// seeded run always goes the same way. Later replies are still delivered, but not waited for again.
void awaitReplies(double seconds);

// Drops all that was posted or asked for, so that one test leaves nothing to the next.
void forgetLetters();

}  // namespace stage
