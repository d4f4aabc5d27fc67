// Works out from a clip's frames how its figure moves: wind-up, stroke, the way there and back, shots, spells. A clip
// tells only when it runs and when its blows land; a new one needs nothing else.
#pragma once
#include <string_view>
#include <vector>

#include "anim/figure.h"
#include "data/clips.h"

namespace anim {

class Motion {
 public:
  // The motion of the block that holds this frame. Worked out once, then cached.
  static const Motion& of(const Timeline& timeline, int frame);

  enum Kind { STAND, MOVE, ENTER, LEAVE, JUMP, DRAGGED, FALL } kind = STAND;
  std::string_view label;
  int first = 0, last = 0;
  double progress(int frame) const { return last > first ? double(frame - first) / (last - first) : 0; }
  Pose at(int frame) const;

  int visibleFrom = 0;  // ENTER: hidden before this frame
  int asleepFrom = 0;   // FALL, DRAGGED: asleep from this frame on

  // How a motion ends outside the stage. A charge runs on past the target, and a hard hit throws the figure off; after
  // both it enters again. BURST: it blows itself up and is gone.
  enum Exit { NONE, ONWARD, THROWN, BURST } exit = NONE;
  int outFrom = -1;                 // also for DRAGGED
  double leaving(int frame) const;  // progress of that exit, 0 to 1

  // Where the figure is on its way to the target and back.
  struct Place {
    double gone = 0;           // 0 at home, 1 at the target
    int since = 0, until = 0;  // frames since it set out, and until it is there
    bool back = false, leaps = false;
  };
  bool goes() const { return !ways.empty(); }
  Place place(int frame) const;
  int steps = 0;         // that the clip runs to the target
  bool charges = false;  // runs to the target although the clip has no run

  // Blows, shots and spells.
  int nextBlow(int frame) const;                            // from this frame on; -1 if none comes
  bool aims = false;                                        // shoots a bow or a gun right in front of the target
  bool shoots = false;                                      // a bow or a gun, from its own place
  int castFrame = -1;                                       // the frame on which a spell or shot sets out; -1: none
  bool gathers() const { return castFrame - first >= 10; }  // whether it gathers strength first
  static constexpr int flight = 4;                          // frames that a shot takes
  // Whether the clip shakes the ground with this blow: then no missile is drawn.
  static bool stamps(const Timeline& timeline, int blow);

  // The frames on which a heavy figure shakes the ground: with each step as it enters or leaves, and once as it falls.
  std::vector<int> thuds;
  struct Stomp {
    int done;     // steps taken
    double part;  // of the next step, 0 to 1
    int stood;    // frames since the last step
  };
  Stomp stomp(int frame) const;
  // Frames since the figure set out or arrived, for the dust that rises there; -1 when the dust has settled.
  int sinceStep(int frame) const;

 private:
  // Between two keys of one pose the figure plays it; between different poses it changes from one into the other.
  struct Key {
    int frame;
    std::string_view pose;
    double at;
  };
  struct Way {  // to the target or back home
    int first, last;
    bool back, leap;  // `leap`: in one long step
  };
  // What the clip tells of an attack, besides `ways` and `struck`.
  struct Attack {
    std::vector<int> shots, shakes;  // the frames on which an arrow is released, and on which the ground shakes
    bool effect = false;             // a spell or another effect is shown
    bool spell = false;              // the figure makes a caster's gestures
  };
  std::vector<Key> keys;
  std::vector<int> struck;  // the frames on which blows land
  std::vector<Way> ways;
  void key(int frame, std::string_view pose, double at);
  void workOut(const Timeline& timeline);
  void through(std::string_view pose);
  void revive();
  void enter(const Timeline& timeline);
  void fall(const Timeline& timeline);
  void findThuds(const Timeline& timeline, int after);
  void fight(const Timeline& timeline, bool hero);
  Attack readAttack(const Timeline& timeline, bool hero);
  void stretchLeaps(const std::vector<int>& blows, const std::vector<int>& shakes);
  void perform(const std::vector<int>& blows, std::string_view pose);
  bool endsWith(const Timeline& timeline, bool (*what)(const Step&)) const;
  bool comesAnew(const Timeline& timeline) const;
};

}  // namespace anim
