// Named local messages between two programs of the same player on one machine, such as the game and a wrapper around
// it. A message has a name and a list of arguments. Other users of the machine are turned away.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "stage/json.h"

namespace stage {

// Sends to the program that listens on the channel, in order. `status` is called at the start of a later tick; if
// no program listens, in the very next one.
void sendMessage(const std::string& channel, const std::string& name, const Json& arguments = Json::array(),
                 std::function<void(bool delivered)> status = {});

// Listens on a channel until it is closed or destroyed. Only one program at a time can; isOpen() is false for any
// other. `received` is called at the start of a tick, never after close().
class Channel {
 public:
  using Received = std::function<void(const std::string& name, const Json& arguments)>;
  Channel(const std::string& name, Received received);
  ~Channel();
  Channel(const Channel&) = delete;
  Channel& operator=(const Channel&) = delete;

  bool isOpen() const;
  void close();

 private:
  struct Line;
  std::shared_ptr<Line> line;
};

}  // namespace stage
