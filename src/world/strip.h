// The strip below the field: how the party is, and the buttons that open the pages.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class Strip : public stage::Clip {
 public:
  // `open` gets the name of the page whose button is pressed.
  explicit Strip(const std::function<void(const std::string& page)>& open);
  void refresh();                       // call it when the party has changed
  void light(const std::string& page);  // lights the button of the open page; "": none
};
