#include "shell/links.h"

#include "shell/wrapper.h"
#include "stage/http.h"

void Links::openLink(const std::string& address) {
  if (Wrapper::connected) Wrapper::sendMessage("openLink", {address});
  else stage::openLink(address);
}
