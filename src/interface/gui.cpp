#include "interface/gui.h"

#include <algorithm>
#include <cmath>

#include "data/medals.h"
#include "data/texts.h"
#include "state/progress.h"
#include "state/wrapper.h"

namespace GUI {

std::string formatTime(int seconds) {
  int minutes = (seconds == -1 ? SaveData::playTime : seconds) / 60;
  auto two = [](int number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  return two(minutes / 60) + ":" + two(minutes % 60);
}

std::string formatNumber(double number, int decimals) {
  const double unit = std::pow(10, decimals);
  std::string text = std::to_string(std::round(number * unit) / unit);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  if (auto point = text.find('.'); point != std::string::npos && language() > ENGLISH) text[point] = ',';
  return text == "-0" ? "0" : text;
}

std::string formatSum(double sum, int decimals) {
  std::string separator = ".";
  if (language() <= ENGLISH) separator = ",";
  if (language() == FRENCH) separator = "\u00a0";
  std::string text = formatNumber(sum, decimals);
  const int end = int(std::min(text.size(), text.find_first_of(".,")));  // of the whole number
  for (int at = end - 3; at > (sum < 0); at -= 3) text.insert(std::size_t(at), separator);
  return text;
}

Icon& createIcon(stage::Clip& owner, Thing data, Icon::OnClick onClick, const Icon::Settings& settings) {
  Icon& icon = owner.make<Icon>(std::move(data), std::move(onClick), settings);
  icon.moveTo(settings.x, settings.y);
  return icon;
}

void createIconMatrix(const std::vector<Icon*>& icons, int columns, double left, double top, double gap,
                      double rowGap) {
  for (int i = 0; i < int(icons.size()); ++i) {
    activeIcons.emplace_back(icons[i]);
    if (!icons[i]) continue;
    icons[i]->moveTo(left + (50 + gap) * (i % columns), top + (50 + gap + rowGap) * (i / columns));
  }
}

std::vector<Icon*> createWardrobe(stage::Clip& owner, Equip::Type type, const Icon::OnClick& choose,
                                  const std::function<bool(const Equip&)>& free, int tag) {
  std::vector<Icon*> icons;
  for (Equip* piece : Equips::listOf(type)) {
    if (!piece || !piece->owned) {
      icons.push_back(nullptr);
      continue;
    }
    Icon& icon = createIcon(owner, piece, choose, {.enabled = free(*piece), .mode = Icon::EQUIP, .param = tag});
    icon.showWearer();
    icons.push_back(&icon);
  }
  return icons;
}

std::vector<Icon*> createMedals(stage::Clip& owner) {
  std::vector<Icon*> icons;
  for (Medal* medal : Medals::MEDALS_DISPLAY) {
    Icon& icon = createIcon(owner, medal, {}, {.mode = Icon::MEDAL, .tooltipLayer = true});
    // The wrapper may keep a list of its own, so a press reports the medal again.
    if (medal->unlocked)
      icon.onChoose = [&icon, medal](const Thing&) {
        Wrapper::sendMessage("unlockMedal", {medal->id});
        icon.showTooltip();
      };
    icons.push_back(&icon);
  }
  return icons;
}

void removeIcons(int tag) {
  auto all = activeIcons;
  if (tag == 0) activeIcons.clear();
  for (auto& icon : all)
    if (icon && (tag == 0 || icon->param == tag)) icon->remove();
}

void showTooltip(stage::Clip& owner, double x, double y, Thing data, int kind, bool layer) {
  removeTooltip();
  stage::Clip* place = layer && owner.parent() ? owner.parent() : &owner;
  while (place->scaleX != 1 && place->parent()) place = place->parent();  // not in scaled clips: text keeps its size
  const stage::Point at = place->fromCanvas(owner.toCanvas({x, y}));
  Tooltip& tip = place->make<Tooltip>(std::move(data), kind);
  tip.moveTo(at.x, at.y);
  tooltip = tip;
}

void removeTooltip() {
  if (tooltip) tooltip->remove();
}

}  // namespace GUI
