// Is there a network? One page is asked for its head now and then, and whoever wants to know hears each answer.
#pragma once
#include <functional>

class INetObserver {
 public:
  virtual ~INetObserver() = default;
  virtual void updateNetAvailable(bool available) = 0;
};

namespace NetChecker {

inline std::function<void(bool available)> onStatusChanged;

void monitorNetwork();  // from now on, anew
void stopMonitor();
bool networkAvailable();  // as far as is known
int interval();           // milliseconds
void interval(int milliseconds);
void attach(INetObserver& observer);
void detach(INetObserver& observer);

}  // namespace NetChecker
