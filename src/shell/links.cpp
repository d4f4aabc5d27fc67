#include "shell/links.h"

#include "data/texts.h"
#include "interface/panels.h"
#include "stage/http.h"
#include "stage/stage.h"
#include "state/wrapper.h"

namespace {

void tellThatItSleeps() {
  if (auto* old = stage::root().find("linkNotice")) old->remove();
  auto& notice = stage::root().make<kit::Panel>(stage::Box{200, 215, 300, 60});
  notice.name = "linkNotice";
  notice.touchable = false;
  auto style = kit::body(16);
  style.align = stage::TextStyle::centre;
  auto& words = notice.make<kit::Label>(text("title.linkSleeps"), style);
  words.x = 150;
  words.y = 19;
  stage::after(2500, [shown = stage::Link<stage::Clip>(notice)] {
    if (shown) shown->remove();
  });
}

}  // namespace

void Links::openLink(const std::string& address) {
  if (address.empty()) tellThatItSleeps();
  else if (Wrapper::connected) Wrapper::sendMessage("openLink", {address});
  else stage::openLink(address);
}
