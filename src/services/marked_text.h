// Text with the few tags that services use: <br>, <font color="#7de8e0">, <u> and <a href="where">. All other tags are
// left out, and &lt; is a <.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/clip.h"
#include "stage/text.h"

class MarkedText : public stage::Clip {
 public:
  MarkedText(std::string_view marked, const stage::TextStyle& style);
  // Called with the href of a link when the player clicks on it.
  std::function<void(const std::string& where)> onLink;
  const std::string& plain() const { return text; }
  stage::Box box() const { return stage::measureText(text, style); }
  void draw(stage::Canvas& canvas) const override;

 private:
  struct Link {
    std::size_t from = 0, to = 0;
    std::string where;
    stage::Clip* area = nullptr;
  };
  void read(std::string_view marked);
  void addAreas(Link& link);

  std::string text;
  stage::TextStyle style;
  std::vector<stage::TextPart> colours;
  std::vector<std::pair<std::size_t, std::size_t>> underlined;
  std::vector<Link> links;
};
