// Named local messages between two programs of the same player on one machine, such as the game and a wrapper around
// it. A message has a name and a list of arguments. Other users of the machine are turned away.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "stage/json.h"

namespace stage {

// Sends to whoever listens on the channel; messages arrive in the order they were sent. status tells at the start of a
// later tick whether it was delivered: of a message to nobody already in the next one.
void sendMessage(const std::string& channel, const std::string& name, const Json& arguments = Json::array(),
                 std::function<void(bool delivered)> status = {});

// Listens on a channel as long as it lives or until close(). Only one program can: then isOpen() is true.
// Messages come at the start of a tick; none comes after close().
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
