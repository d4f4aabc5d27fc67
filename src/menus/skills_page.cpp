// Where heroes spend their ability points. The first page has a hero's own skills; the others have those that several
// heroes can learn, but only one at a time can hold. Forgetting one of these gives all its points back.
#include <algorithm>

#include "anim/icon_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/spells.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "menus/pages.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "state/options.h"
#include "world/splash.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

namespace {

constexpr int FULL = 21;  // bonus skills that one hero can hold
constexpr int FIRST_PAGE = 36;

// The hero's face beside a skill: a row of figures/people/moods.tsv.
enum Mood {
  CALM = 1,
  CONTENT = 2,
  LEARNT = 3,
  RAISED = 4,
  FORGOTTEN = 8,
  TOO_DEAR = 9,
  PUZZLED = 15,
  TAKEN = 19,
  EAGER = 22
};

class SkillsPage : public HeroPage {
 public:
  explicit SkillsPage(MapMenu& menu) : HeroPage(menu, 261) { back->x = 494; }

 private:
  Spell* selectedSkill = nullptr;
  int mood = CALM;
  stage::Clip* details = nullptr;

  void show() override {
    selectedSkill = nullptr;
    mood = CALM;
    showSkills(menu.bonusSkill ? 2 : 1);
  }
  void showSkills(int page);
  void showGrid(int page);
  void selectSkill(Spell& skill);
  void showDescription(stage::Clip& place, const Spell& skill);
  void showStats(stage::Clip& place, Spell& skill);
  void showNeeds(stage::Clip& place, const Spell& skill);
  void learnSkill();
  void forgetSkill();
  std::vector<Spell*> skillsOf(int page) const;
  bool isFull(const Spell& skill) const;  // a new bonus skill, and the hero can hold no more
};

bool isBest(const Spell& skill) { return skill.level >= skill.levels(); }

std::vector<Spell*> SkillsPage::skillsOf(int page) const {
  if (page == 1) {
    std::vector<Spell*> own{hero().skillsLimit[0]};
    own.insert(own.end(), hero().skillsMain.begin(), hero().skillsMain.end());
    for (std::size_t i = 1; i < 3 && i < hero().skillsLimit.size(); ++i) own.push_back(hero().skillsLimit[i]);
    return own;
  }
  auto all = Spells::getBonusSkills(hero());
  const auto cut = all.begin() + std::min<std::ptrdiff_t>(FIRST_PAGE, std::ptrdiff_t(all.size()));
  if (page == 3) return {cut, all.end()};
  return Spells::learnAllSkills ? std::vector<Spell*>(all.begin(), cut) : all;
}

void SkillsPage::showSkills(int page) {
  clear();
  Spells::heroActs = true;  // so that skills are read at the hero's level
  menu.prevSkillpage = page;
  menu.bonusSkill = page > 1;
  if (page > 1) MapMenu::completeTip(7);
  panel({9, 19, 254, 372});
  panel({270, 19, 422, 372}, text("skills.main"));

  auto tab = [&](const char* name, double x, double width, const std::string& caption, bool here, int to) {
    button(name, {x, 36, width, 31}, caption, here ? "gold" : "blue", [this, to] {
      selectedSkill = nullptr;
      showSkills(to);
    });
  };
  tab("p1", 286, 128, text("skills.main"), page == 1, 1);
  tab("p2", 418, 168, text("skills.bonus"), page > 1, 2);
  if (Spells::learnAllSkills && page > 1) {  // turns to the other page of bonus skills
    const int other = page == 2 ? 3 : 2;
    tab("pageb", 590, 86, text("skills.page", {std::to_string(other - 1)}), false, other);
  }

  showGrid(page);

  // The hero's ability points.
  content->make<Drawn>([this](Canvas& canvas) {
    kit::draw(canvas, "well", {564, BUTTON_Y + 1, 116, 31});
    kit::writeIn(canvas, {571, BUTTON_Y + 3, 36, 27}, text("word.ap"), kit::caption(13));
    auto style = kit::heading(17);
    style.outlineWidth = 0;
    style.align = stage::TextStyle::right;
    kit::writeIn(canvas, {610, BUTTON_Y + 3, 62, 27}, GUI::formatSum(hero().AP), style);
  });
  details = &content->make<Clip>("details");
  details->make<Drawn>([this](Canvas& canvas) {
    kit::draw(canvas, "portrait", {22, 34, 66, 66});
    canvas.pushClip({0, 0, 110, 99});  // keeps long hair out of the text
    canvas.push(Matrix::at(26, 36));
    dressedHero(hero().playerNo).mood(mood).drawPortrait(canvas, 58, heroTicks());
    canvas.pop();
    canvas.pop();
    if (selectedSkill) return;
    auto style = kit::heading(20);
    style.colour = kit::text;
    kit::write(canvas, 98, 36, nameOf(&hero()), style);
    style = kit::body(14);
    style.colour = kit::gold;
    kit::write(canvas, 99, 64, text("word.level") + " " + std::to_string(whole(hero().level)), style);
    style = kit::body(15);
    style.align = stage::TextStyle::centre;
    kit::writeIn(canvas, {28, 140, 216, 90}, text("skills.pick"), style);
  });
  if (selectedSkill) selectSkill(*selectedSkill);
  if (Options::showTips && MapMenu::tipStartFlag[7] && !MapMenu::tipCompleteFlag[7]) {
    auto& tip = content->make<kit::Tip>("", text("tip.7"), 210);
    tip.moveTo(502, 40);
  }
}

void SkillsPage::showGrid(int page) {
  std::vector<Icon*> icons;
  auto all = skillsOf(page);
  const auto shown = std::count_if(all.begin(), all.end(), [](Spell* skill) { return skill && skill->owned; });
  auto& grid = content->make<Clip>("skills");
  const double size = shown > 35 ? 0.84 : 1;  // six rows are a little smaller
  const double gap = shown > 28 ? 1 : 6;
  grid.moveTo(270 + (422 - (344 + 7 * gap) * size) / 2, shown > 28 ? 73 : 80);
  grid.scaleX = grid.scaleY = size;
  for (Spell* skill : all) {
    if (!skill || !skill->owned) continue;
    const int holder = Spells::inUse(hero(), *skill) ? Spells::inUseBy(*skill) : 0;
    const bool best = isBest(*skill);
    const bool bright = !holder && (best || skill->AP[std::size_t(skill->level)] <= hero().AP);
    if (holder) Icon::text = " ";
    else if (!skill->level) Icon::text = "+";
    else if (best) Icon::text = text("word.max");
    else Icon::text = text("word.levelShort") + std::to_string(skill->level);
    Icon& icon = GUI::createIcon(grid, skill, [this](const Thing& thing) { selectSkill(*std::get<Spell*>(thing)); },
                                 {.enabled = bright,
                                  .param = Icon::ON_SKILL_PAGE,
                                  .tooltip = icons.size() % 7 > 3 ? Tooltip::NAME_LEFT : Tooltip::NAME_RIGHT});
    if (holder) icon.player = holder;
    if (!skill->level && !holder && !Spells::canLearnSkill(hero(), *skill, page > 1)) icon.tint.alpha = 0.5f;
    icons.push_back(&icon);
  }
  Icon::text.clear();
  GUI::createIconMatrix(icons, 7, 0, 0, gap);
}

// A symbol, a number, and what it would gain.
void drawValue(Canvas& canvas, const Box& box, std::string_view mark, const std::string& value) {
  kit::draw(canvas, "well", box);
  if (!mark.empty()) canvas.picture(anim::mark(mark), Matrix::at(box.x + 3, box.y + 3, 0.4, 0.4));
  auto style = kit::body(14);
  const auto plus = value.find('+', 1);
  const double room = box.width - 30, width = stage::measureText(value, style).width;
  if (width > room) style.size *= room / width;
  const std::string now = value.substr(0, plus);
  kit::write(canvas, box.x + 26, box.y + box.height / 2 - style.size * 0.65, now, style);
  if (plus == std::string::npos) return;
  const double after = stage::measureText(now, style).width;
  style.colour = kit::good;
  kit::write(canvas, box.x + 26 + after, box.y + box.height / 2 - style.size * 0.65, value.substr(plus), style);
}

bool SkillsPage::isFull(const Spell& skill) const {
  return menu.bonusSkill && !skill.level && !skill.limitType() && Spells::countBonusSkills(hero()) >= FULL;
}

void SkillsPage::selectSkill(Spell& skill) {
  Player& hero = this->hero();
  const bool bonus = menu.bonusSkill, held = Spells::inUse(hero, skill), best = isBest(skill);
  const bool ready = Spells::canLearnSkill(hero, skill, bonus);
  const bool canLearn = !best && ready && !held && !isFull(skill) && skill.AP[std::size_t(skill.level)] <= hero.AP;
  if (selectedSkill != &skill) {
    if (canLearn) mood = skill.level ? CONTENT : EAGER;
    else if (held) mood = TAKEN;
    else if (best) mood = CALM;
    else mood = ready ? TOO_DEAR : PUZZLED;
  }
  selectedSkill = &skill;
  markChosen(content->find("skills." + std::string(skill.key)));
  GUI::removeIcons(Icon::FOR_SHOW);
  if (auto* old = details->find("skill")) old->remove();
  auto& place = details->make<Clip>("skill");
  showDescription(place, skill);
  showStats(place, skill);
  showNeeds(place, skill);

  auto add = [&](const char* name, double x, double width, const std::string& caption, const char* tone,
                 auto use) -> kit::Button& {
    auto& button = place.make<kit::Button>(width, 34, caption, tone);
    button.name = name;
    button.moveTo(x, BUTTON_Y);
    button.onPress = use;
    return button;
  };
  if (canLearn) {
    const std::string& caption = text(skill.level ? "skills.raise" : "skills.learn");
    add("learn", 20, 126, caption, "gold", [this] { learnSkill(); }).icon = anim::icon(skill.icon);
  }
  if (held) {
    const std::string holder = nameOf(Players::PLAYERS[std::size_t(Spells::inUseBy(skill) - 1)]);
    place.make<Drawn>([words = text("skills.heldBy", {holder})](Canvas& canvas) {
      auto style = kit::body(15);
      style.colour = kit::gold;
      style.align = stage::TextStyle::centre;
      kit::writeIn(canvas, {24, BUTTON_Y, 226, 30}, words, style);
    });
  } else if (bonus && skill.level) {
    add("forget", 150, 102, text("skills.forget"), "violet", [this] { forgetSkill(); });
  }
}

void SkillsPage::showDescription(Clip& place, const Spell& skill) {
  std::string title = skill.name[std::size_t(language())], rank, caption;  // caption: of the numbers below
  if (isBest(skill)) {
    caption = text("skills.best");
  } else if (!skill.level) {
    rank = text("menu.newSkill");
    caption = text("menu.baseStats");
  } else {
    rank = text("word.level") + "\u00a0" + std::to_string(skill.level);
    caption = text("skills.next");
  }
  constexpr double wide = 156;
  auto style = kit::heading(18);
  style.colour = kit::text;
  style.lineHeight = 1.15;
  if (!rank.empty()) {
    // No line ends with the dash.
    const std::string line = title + " - " + rank;
    title = stage::measureText(line, style).width <= wide ? line : title + "\n" + rank;
  }
  place.make<Drawn>([=, &skill, bonus = menu.bonusSkill](Canvas& canvas) {
    kit::writeIn(canvas, {97, 33, wide, bonus ? 40.0 : 66}, title, style);
    // The heroes who can learn it.
    for (int number = 1; bonus && number <= 4; ++number) {
      const bool can = Spells::learnAllSkills || skill.playableBy(number);
      canvas.push(Matrix::at(63 + 35 * number, 73), {can ? 1.f : 0.25f});
      drawHead(canvas, number, 0, 0, 27);
      canvas.pop();
    }
    kit::writeIn(canvas, {24, 104, 226, 54}, skill.description[std::size_t(language())], kit::body(13));
    kit::writeIn(canvas, {24, 161, 226, 17}, caption, kit::caption(12));
  });
}

// The skill's numbers at the level that can be learnt next, and what that costs.
void SkillsPage::showStats(Clip& place, Spell& skill) {
  const Player& hero = this->hero();
  const bool best = isBest(skill);
  const SpellStats next = skill.getStats(100, best ? skill.level : skill.level + 1);
  const SpellStats now = skill.getStats(100, std::max(1, skill.level));

  std::string_view type;
  if (skill.type == Stats::ATTACK) type = "attack";
  else if (skill.type == Stats::MAGIC_ATTACK) type = "magicAttack";
  else if (next.damage != 0) type = "HP";
  std::string power = std::to_string(whole(next.damage));
  if (!best && skill.level && next.damage != 0)
    power = std::to_string(whole(now.damage)) + "+" + std::to_string(whole(next.damage) - whole(now.damage));
  if (skill.type == Stats::NONE && power == "0") power = "-";

  Element::Id element = skill.element;
  int share = skill.elementDegree;
  if (element == Element::WEAPON) {
    element = hero.weapon->element;
    share = share * hero.weapon->elementDegree / 100;
  }
  std::string_view mark;
  std::string degree = "-";
  if (element != Element::NONE) {
    mark = element == Element::HEALING ? "regen" : value(element);
    degree = std::to_string(share) + "%";
  }

  std::string points;  // those that the hero has, and the price
  stage::Colour colour = kit::good;
  if (!best && !isFull(skill)) {
    const int price = skill.AP[std::size_t(skill.level)];
    points = GUI::formatSum(hero.AP) + "/" + GUI::formatSum(price);
    if (price > hero.AP) colour = kit::bad;
  }
  place.make<Drawn>([=](Canvas& canvas) {
    drawValue(canvas, {22, 180, 112, 27}, type, power);
    drawValue(canvas, {138, 180, 112, 27}, mark, degree);
    drawValue(canvas, {22, 210, 112, 27}, "MP", std::to_string(whole(next.MP)));
    kit::draw(canvas, "well", {138, 210, 112, 27});
    if (points.empty()) return;
    kit::writeIn(canvas, {143, 211, 30, 24}, text("word.ap"), kit::caption(12));
    auto style = kit::body(13.5);
    style.align = stage::TextStyle::right;
    style.colour = colour;
    if (double width = stage::measureText(points, style).width; width > 69) style.size *= 69 / width;
    kit::write(canvas, 245, 223.5 - style.size * 0.65, points, style);
  });
}

// The skills that this one depends on, or that the hero holds as many as he can.
void SkillsPage::showNeeds(Clip& place, const Spell& skill) {
  const auto needed = skill.getDependencies();
  if (isFull(skill)) {
    place.make<Drawn>([](Canvas& canvas) {
      kit::writeIn(canvas, {24, 240, 226, 20}, text("skills.full"), kit::caption(12));
    });
  } else if (!needed.empty()) {
    std::string caption = text("skills.needs");
    if (const std::string& skills = text("menu.skillsS"); !skills.empty()) caption += " " + skills;
    if (needed.size() > 1) caption += " " + text(menu.bonusSkill ? "skills.needsOne" : "skills.needsAll");
    place.make<Drawn>([=](Canvas& canvas) { kit::writeIn(canvas, {24, 241, 226, 17}, caption, kit::caption(12)); });
  }
  auto& row = place.make<Clip>("needs");
  row.moveTo(22, 260);
  row.scaleX = row.scaleY = 0.8;
  std::vector<Icon*> icons;
  Icon::text = " ";
  for (Spell* one : needed) {
    const bool known = Spells::hasSpell(hero(), *one);
    icons.push_back(
        &GUI::createIcon(row, one, {}, {.enabled = known, .param = Icon::FOR_SHOW, .tooltip = Tooltip::NAME_RIGHT}));
  }
  Icon::text.clear();
  GUI::createIconMatrix(icons, 4, 0, 0, 2);
}

void SkillsPage::learnSkill() {
  Player& hero = this->hero();
  Spell& skill = *selectedSkill;
  const int price = skill.level < int(skill.AP.size()) ? skill.AP[std::size_t(skill.level)] : hero.AP + 1;
  if (price <= hero.AP && Spells::canLearnSkill(hero, skill, menu.bonusSkill) && !Spells::inUse(hero, skill)) {
    hero.AP -= price;
    ++skill.level;
    MapMenu::completeTip(0);
    menu.splash->go(skill.level == 1 ? "newskill" : "skillup");
    mood = skill.level == 1 ? LEARNT : RAISED;
    if (skill.level == 1) {
      stage::ignoreDoubleClick(20);  // the same button now raises the skill, at another price
      Medals::unlock("skilllearnt");
    }
    if (menu.bonusSkill) Spells::learnBonusSpell(hero, skill);
  }
  showSkills(menu.prevSkillpage);
}

void SkillsPage::forgetSkill() {
  stage::ignoreDoubleClick();
  Spells::forgetBonusSpell(hero(), *selectedSkill);
  menu.splash->go("skilldown");
  mood = FORGOTTEN;
  showSkills(menu.prevSkillpage);
}

}  // namespace

void addSkillsPage() {
  MapMenu::page("skills", [](MapMenu& menu, stage::Clip& place) { place.make<SkillsPage>(menu); });
}
