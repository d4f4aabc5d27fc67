/*
 * Keeps one repeating timer and at most one HEAD request in flight. Each tick asks unless an
 * answer is still pending. The reply frees the probe, stores the result and passes it first to the
 * attached observers, then to onStatusChanged.
 */
#include "services/net_checker.h"

#include <algorithm>
#include <vector>

#include "services/overlay.h"
#include "services/settings.h"
#include "stage/http.h"
#include "stage/stage.h"

namespace {

int gap = 10000, timer = 0;
stage::HttpCall probe = 0;
bool available = false;
std::vector<INetObserver*> observerList;

void hear(const stage::HttpReply& reply) {
  probe = 0;
  available = reply.good();
  VerifyPanels::consoleLog(available ? "网络已连接" : "没有检测到网络");
  const auto told = observerList;  // observers may detach meanwhile
  for (INetObserver* observer : told)
    if (std::find(observerList.begin(), observerList.end(), observer) != observerList.end())
      observer->updateNetAvailable(available);
  // The hook runs from a copy, so it may replace or clear itself.
  if (auto run = NetChecker::onStatusChanged) run(available);
}

void ask() {
  if (!probe) probe = stage::askHttp({.url = Settings::value("probe"), .method = "HEAD"}, hear);
}

}  // namespace

void NetChecker::monitorNetwork() {
  stopMonitor();
  timer = stage::every(gap, ask);
  ask();
}

void NetChecker::stopMonitor() {
  stage::stopTimer(timer);
  stage::cancelHttp(probe);
  timer = 0;
  probe = 0;
}

bool NetChecker::networkAvailable() { return available; }
int NetChecker::interval() { return gap; }

void NetChecker::interval(int milliseconds) {
  // The exchange stores the new gap and yields the old one. Only a real change restarts a running
  // timer, which also asks at once.
  if (milliseconds == std::exchange(gap, milliseconds)) return;
  if (timer) monitorNetwork();
}

void NetChecker::attach(INetObserver& observer) {
  if (std::find(observerList.begin(), observerList.end(), &observer) == observerList.end())
    observerList.push_back(&observer);
}
void NetChecker::detach(INetObserver& observer) { std::erase(observerList, &observer); }
