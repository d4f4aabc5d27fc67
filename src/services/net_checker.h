// Checks for a network: requests the headers of one page at intervals and tells observers each result.
#pragma once
#include <functional>

class INetObserver {
 public:
  virtual ~INetObserver() = default;
  virtual void updateNetAvailable(bool available) = 0;
};

namespace NetChecker {

inline std::function<void(bool available)> onStatusChanged;

void monitorNetwork();  // starts, or starts over
void stopMonitor();
bool networkAvailable();  // by the last result
int interval();           // milliseconds
void interval(int milliseconds);
void attach(INetObserver& observer);
void detach(INetObserver& observer);

}  // namespace NetChecker
