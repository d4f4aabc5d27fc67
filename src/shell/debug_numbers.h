// Numbers over the battle for developers: frames a second, megabytes, busy clips. Shown while Debug::showNumbers is on.
#pragma once

namespace Debug {

void display(int busyClips);  // once a tick
void debug();                 // lists the children of the battle stage below the numbers

}  // namespace Debug
