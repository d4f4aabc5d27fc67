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
  enum Kind { STAND, MOVE, ENTER, LEAVE, JUMP, DRAGGED, FALL };
  // That of the block which a clip is in at this frame. Kept for good.
  static const Motion& of(const Timeline& timeline, int frame);

  Kind kind = STAND;
  std::string_view label;
  int first = 0, last = 0;
  int seenFrom = 0;  // ENTER: nobody is there before
  int lies = 0;      // FALL: asleep from then on
  // Some motions end beyond the stage, and an entrance follows: whoever charged runs on, whoever was hit hard is
  // thrown off it. Who blows himself up is gone.
  enum Exit { NONE, ONWARD, THROWN, BURST } exit = NONE;
  int outFrom = -1;
  double leaving(int frame) const;                      // how far it is on that way, 0 to 1
  bool charges = false;                                 // although its clip tells of no run
  bool aims = false;                                    // at arm's length, with a bow or a gun
  int casts = -1;                                       // the frame on which a spell or a shot leaves whoever acts
  bool shoots = false;                                  // with a bow or a gun, from where he stands
  bool gathers() const { return casts - first >= 10; }  // strength, until then
  static constexpr int flight = 4;                      // frames that a shot takes
  // Whether the ground shakes with the blow on this frame: nothing flies then.
  static bool stamps(const Timeline& timeline, int blow);
  int nextBlow(int frame) const;  // from this frame on; -1 if none comes
  Pose at(int frame) const;
  double progress(int frame) const { return last > first ? double(frame - first) / (last - first) : 0; }
  // Whether it goes to its target by itself, and where on its way it is then.
  struct Place {
    double gone = 0;           // 0 at home, 1 there
    int since = 0, until = 0;  // frames since it set out, and until it is there
    bool back = false, leaps = false;
  };
  bool goes() const { return !ways.empty(); }
  int steps = 0;  // that it takes there
  Place place(int frame) const;
  // Somebody heavy comes and leaves step by step, and the ground shakes under each. Between two it stands. As it falls,
  // the ground shakes once.
  std::vector<int> thuds;
  struct Stomp {
    int done;     // steps
    double part;  // of the next one
    int stood;    // frames since the last one
  };
  Stomp stomp(int frame) const;
  // How many ticks ago it set out to run, or landed; -1 if it was long ago. Dust rises there.
  int sinceStep(int frame) const;

 private:
  // From one to the next the figure goes through the pose, or from one pose into the other.
  struct Key {
    int frame;
    std::string_view pose;
    double at;
  };
  struct Way {  // to the target or back home
    int first, last;
    bool back, leap;  // in one long step
  };
  std::vector<Key> keys;
  std::vector<int> struck;  // the frames on which blows land
  std::vector<Way> ways;
  void key(int frame, std::string_view pose, double at);
  void through(std::string_view pose);
  void fall(const Timeline& timeline);
  void listen(const Timeline& timeline, int from);
  void fight(const Timeline& timeline, bool hero);
  void stretchLeaps(const std::vector<int>& blows, const std::vector<int>& shakes);
  void perform(const std::vector<int>& blows, std::string_view pose);
  bool endsWith(const Timeline& timeline, bool (*what)(const Step&)) const;
  bool comesAnew(const Timeline& timeline) const;
};

}  // namespace anim
