#include "services/links.h"

#include "data/texts.h"
#include "interface/notice.h"
#include "services/settings.h"
#include "stage/http.h"
#include "state/options.h"
#include "state/wrapper.h"

static const std::string& addressOf(std::string_view page) { return Settings::value("link." + std::string(page)); }

void Links::open(std::string_view page) { openLink(addressOf(page)); }
bool Links::has(std::string_view page) { return !addressOf(page).empty(); }

void Links::openLink(const std::string& address) {
  if (address.empty()) notice(text("title.linkSleeps"));
  else if (Wrapper::connected && Options::applicationFeatures && stage::isWebPage(address))
    Wrapper::sendMessage("openLink", {address});
  else stage::openLink(address, [] { notice(text("title.noBrowser")); });
}
