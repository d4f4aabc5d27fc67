// The box in which people talk on the map, page by page: scenes with their pictures, townsfolk and their errands,
// signs.
#pragma once
#include <deque>
#include <string>
#include <vector>

#include "anim/figure.h"
#include "stage/clip.h"
#include "world/dialogue.h"

class MapMenu;
struct NPC;

class MapText : public stage::Clip {
 public:
  explicit MapText(MapMenu& menu);
  void show(const std::string& key, int emotion, const std::string& value = {}, bool above = false);  // one page
  void scene(const std::vector<Page>& all);
  void talk(NPC& npc);
  void moreText();
  void attention();  // shakes the box if the player opens a page during a scene
  bool showsPicture() const { return picture; }

  bool more = false;           // another page follows
  bool fillsTop() const;       // whether a picture or the box itself covers the top of the field
  std::string words, speaker;  // what is said, and by whom
  void draw(stage::Canvas& canvas) const override;

 private:
  void showSpeaker(int emotion);
  void nextPage();
  void NpcTalk();
  MapMenu& menu;
  NPC* NpcData = nullptr;
  std::vector<Page> pages;  // what is being said
  std::size_t page = 0;
  bool inScene = false;
  std::deque<std::vector<Page>> waiting;

  anim::Figure portrait;
  bool faced = false, whole = false;  // the speaker is shown; as a whole figure instead of a head
  int picture = 0;
  long since = 0;
  long shaken = -100;
};
