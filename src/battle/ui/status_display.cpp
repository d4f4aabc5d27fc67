/*
 * Lays out a combatant's chips from scratch on each update. update() hides all of them, then
 * icon() finds or makes the chip for each status or stat change in force and position() puts it in
 * its row. A chip's frame says what it shows, so drawing and tooltip both work from that number.
 * Last of all the display's own y is set, because it depends on the height of what became visible.
 */
#include "battle/ui/status_display.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "battle/target.h"
#include "battle/target_mc.h"
#include "interface/gui.h"
#include "stage/stage.h"

namespace {

struct Shown {
  Status::Id id;
  const char* name;
};
// In the order in which they stand.
constexpr Shown statuses[] = {
    {Status::CHARGE, "charge"}, {Status::DEFEND, "defend"}, {Status::REGEN, "regen"},     {Status::MORALE, "morale"},
    {Status::BRAVE, "brave"},   {Status::BLESS, "bless"},   {Status::SLIME, "slime"},     {Status::STAGGER, "stagger"},
    {Status::STUN, "stun"},     {Status::SYPHON, "syphon"}, {Status::BERSERK, "berserk"}, {Status::TIRED, "tired"},
    {Status::WEAKEN, "weaken"}, {Status::CURSE, "curse"},   {Status::WET, "wet"},         {Status::FREEZE, "freeze"},
    {Status::BURN, "burn"},     {Status::VENOM, "venom"},   {Status::DOOM, "doom"}};
constexpr Stats::Id buffs[] = {
    Stats::HP, Stats::ATTACK, Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE, Stats::ACCURACY, Stats::EVADE};

// Seven stats rise on frames 22 to 28 and fall on 29 to 35, so `falls` is `rises` plus the number
// of stats.
constexpr int neutral = 36, rises = 22, falls = 29;
constexpr double statusRow = -12, buffRow = -44, apart = 32;
constexpr double chip = 22, size = 0.7;  // of a chip as it is drawn, and of the whole display
constexpr double margin = 3;             // between it and the edge of the picture
constexpr double lift = 7;               // over hats

// Rises and falls share one run of numbers: frame 30 is entry 8, the second fall. A status is
// found by searching for the id whose icon is this frame, and a frame that fits nothing gives an
// empty note.
Note noteOf(int frame) {
  if (frame >= rises && frame < neutral) return {Buff::getString(frame - rises), Buff::getDescription(frame - rises)};
  for (int id = 0; id < Status::COUNT; ++id)
    if (Status::icon(Status::Id(id)) == frame)
      return {Status::getString(Status::Id(id)), Status::getDescription(Status::Id(id))};
  return {};
}

}  // namespace

std::string_view markOf(Status::Id id) {
  if (id == Status::REGEN) return "regen";
  if (id == Status::AUTOLIFE) return "autolife";
  return value(id);
}

StatusDisplay::Icon::Icon(std::string name) : Clip(std::move(name)) {
  frames = neutral;
  stop();
  // Together with the display's 0.7 this comes to about 1.02, so a chip appears at nearly its own
  // size and neighbours 32 apart just touch.
  scaleX = scaleY = apart / chip;
  hitBox = {-chip / 2, -chip / 2 - lift, chip, chip};
  onLeave = [] { GUI::removeTooltip(); };
}

void StatusDisplay::Icon::showTooltip() {
  // Needs the display as parent: the chip's place is scaled and shifted by it to get a point on
  // the stage. The tooltip opens to the right in the left part of the stage, otherwise to the
  // left.
  const stage::Clip& display = *parent();
  const double left = x * display.scaleX + display.x, top = y * display.scaleY + display.y;
  GUI::showTooltip(stage::root(), left, top, noteOf(frame()),
                   left < 320 ? Tooltip::STATUS_RIGHT : Tooltip::STATUS_LEFT);
}

void StatusDisplay::Icon::draw(stage::Canvas& canvas) const {
  auto change = anim::Change::none;
  if (frame() >= rises) change = anim::Change::rises;
  // Has to come second, because the frames of falls also pass the test for rises.
  if (frame() >= falls) change = anim::Change::falls;
  canvas.push(stage::Matrix::at(-chip / 2, -chip / 2 - lift));
  anim::drawChip(canvas, mark, change, box);
  canvas.pop();
}

StatusDisplay::StatusDisplay(stage::Point head) : Clip("statusDisplay"), head(head) {
  moveTo(head.x, head.y);
  scaleX = scaleY = size;
}

double StatusDisplay::highest() { return margin - stage::areaY + (lift * apart / chip + apart / 2 - buffRow) * size; }

void StatusDisplay::hideAll() {
  for (auto& child : children()) child->visible = false;
}

// The distance from the display's y up to the top of its highest visible chip. With a chip in the
// upper row it is 7 + 11 + 44 * 0.7 = 48.8, with only the lower row 26.4, with nothing visible 0.
double StatusDisplay::height() const {
  double top = 0;
  for (auto& child : children())
    if (child->visible) top = std::max(top, lift + chip / 2 - child->y * scaleY);
  return top;
}

// Looks chips up by name, so a name must belong to one status or stat only. The cast relies on the
// display having no children but icons.
StatusDisplay::Icon& StatusDisplay::icon(std::string_view name, std::string_view mark, int frame, int number) {
  Icon* found = nullptr;
  for (auto& child : children())
    if (child->name == name) found = static_cast<Icon*>(child.get());
  if (!found) found = &make<Icon>(std::string(name));
  found->visible = true;
  found->mark = mark;
  found->box = std::to_string(number);
  found->go(frame, false);
  return *found;
}

void StatusDisplay::position(Icon& icon, double row) {
  // Centres the row on x 4 whatever its length: three chips stand at -28, 4 and 36. `p` must hold
  // the count and `pp` must be 0 before the first call for a row.
  icon.moveTo(20 + pp * apart - p * apart / 2, row);
  ++pp;
}

void StatusDisplay::update(const Target& of) {
  // While the figure is busy the chips keep showing the old state, so update() has to be called
  // again afterwards.
  if (!of.graphic || of.graphic->busy || !visible) return;
  hideAll();
  p = int(std::count_if(std::begin(statuses), std::end(statuses), [&](auto& one) { return of.status[one.id] != 0; }));
  pp = 0;
  for (auto& [id, name] : statuses)
    if (int turns = of.status[id]) position(icon(name, markOf(id), Status::icon(id), turns), statusRow);
  // Without statuses the stat changes move down to the head. Higher up they would seem to belong to a combatant behind.
  const double lower = p ? 0 : statusRow - buffRow;
  // AUTOLIFE has a place of its own, beside the head.
  if (int lives = of.status[Status::AUTOLIFE]) {
    Icon& heart = icon("autolife", "autolife", Status::icon(Status::AUTOLIFE), lives);
    heart.moveTo(-48, 22 - lower);
  }
  // Stats are kept in percent, with 100 as unchanged: 125 shows a rise of 25, and 80 a fall of 20.
  auto change = [&](Stats::Id id) { return int(of.buffs[id]) - 100; };
  p = int(std::count_if(std::begin(buffs), std::end(buffs), [&](Stats::Id id) { return change(id) != 0; }));
  pp = 0;
  for (Stats::Id id : buffs)
    if (int by = change(id))
      position(icon(value(id), value(id), Buff::index(id) + (by > 0 ? rises : falls), std::abs(by)), buffRow);
  // The display moves down by 22.4 when there are no statuses, which is why AUTOLIFE's chip was
  // raised by the same `lower` and stays beside the head. The second value keeps the top chip 3
  // inside the canvas for a high head.
  y = std::max(head.y + lower * size, margin - stage::areaY + height());
}
