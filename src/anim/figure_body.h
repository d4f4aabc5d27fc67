// What a figure is made of: joints that move, and the pictures on them. It is built once for all figures that look
// alike.
#pragma once
#include <map>
#include <mutex>

#include "anim/figure.h"
#include "anim/idle.h"
#include "anim/poses.h"
#include "anim/wardrobe.h"

namespace anim {

// figures/people/people.tsv
const Index& people();

struct Figure::Joint {
  static constexpr int figure = -1, ground = -2;
  int on = figure;
  stage::Point pivot;
  Idle idle;
  double wind = 0, blow = 0;  // degrees at the wind-up and at the blow
  double step = 0, lift = 0;  // degrees and height in a step
  double raised = 0;          // degrees, for an arm that holds something
  double wide = 1, tall = 1;  // keeps a head from growing with the body
};

struct Figure::Body {
  struct Part {
    int joint;
    std::uint8_t faces;  // a bit for each face with which it is seen
    stage::Picture picture;
    std::string svg;
    bool shadow;
    bool isSeen(int face) const { return faces >> face & 1; }
  };
  std::vector<Joint> joints;  // each after the one that it sits on
  std::vector<Part> parts;    // from back to front
  std::map<std::string, stage::Point, std::less<>> anchors{
      {"point1", {0, 0}}, {"point2", {0, -50}}, {"point3", {0, -60}}, {"point4", {0, -110}}};
  std::map<std::string, std::string, std::less<>> ownPoses;  // by pose: what this body does instead (a slime hops)
  double facing = -1, wide = 1, tall = 1, mirrored = 1;
  bool burrows = false, sprouts = false;
  stage::Point ahead;        // the direction of a step forward
  int head = Joint::figure;  // the joint that it sits on
  Figure rider;              // drawn at the machine's size: the same place and pose put it on the seat
  bool found = false;
  mutable std::once_flag measured;
  mutable stage::Box box;

  Moment moment(const Pose& pose) const;
  // How much of its idle motions is left while it poses, 0 to 1.
  double idling(const Pose& pose) const;
  // Where each joint is; the last two are the whole figure and the ground.
  std::vector<stage::Matrix> places(const Moment& now, double frame, double idling) const;
  const stage::Matrix& placeOf(int joint, const std::vector<stage::Matrix>& places) const {
    return places[joint >= 0 ? std::size_t(joint) : joints.size() + (joint == Joint::ground ? 1 : 0)];
  }

 private:
  const std::vector<Moment>* rows(std::string_view pose) const;
};

}  // namespace anim
