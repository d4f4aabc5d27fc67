/*
 * Loads the table of poses once, on first use, and blends single moments of a pose from it. Rows
 * taken from rowsOf go with a time to momentOf, which blends two neighbours through mixed. The map
 * is never freed or changed once loaded, so the pointers and references handed out stay valid.
 */
#include "anim/poses.h"

#include <algorithm>
#include <map>

#include "data/reader.h"
#include "stage/easing.h"

namespace anim {
namespace {

const std::map<std::string, std::vector<Moment>, std::less<>>& poses() {
  static const auto* all = [] {
    auto* poses = new std::map<std::string, std::vector<Moment>, std::less<>>;
    static const data::Table table("figures/poses.tsv");
    for (auto& row : table) {
      auto value = [&](std::string_view column) { return row[column].number(); };
      int face = int(std::find(faces.begin(), faces.end(), row["face"].text) - faces.begin());
      if (face == int(faces.size())) {
        row["face"].wrong("no such face");
        face = 0;
      }
      (*poses)[std::string(row["pose"].text)].push_back(
          {value("at") / 100, value("forward"), value("up"), value("lean"), value("roll"), value("drop"), value("wide"),
           value("tall"), value("arm"), value("glow"), value("leg"), face});
    }
    return poses;
  }();
  return *all;
}

}  // namespace

const std::vector<Moment>* rowsOf(std::string_view pose) {
  auto known = poses().find(pose);
  return known == poses().end() ? nullptr : &known->second;
}

const std::vector<std::string>& poseNames() {
  static const auto* names = [] {
    auto* names = new std::vector<std::string>;
    for (auto& [name, rows] : poses()) names->push_back(name);
    return names;
  }();
  return *names;
}

// A face can't be blended like the numbers, so it switches once `share` passes 0.5.
Moment mixed(const Moment& a, const Moment& b, double share) {
  auto mix = [&](double Moment::*value) { return a.*value * (1 - share) + b.*value * share; };
  return {mix(&Moment::at),   mix(&Moment::forward), mix(&Moment::up),   mix(&Moment::lean),
          mix(&Moment::roll), mix(&Moment::drop),    mix(&Moment::wide), mix(&Moment::tall),
          mix(&Moment::arm),  mix(&Moment::glow),    mix(&Moment::leg),  share > 0.5 ? b.face : a.face};
}

// `at` from 1 to 2 plays the pose again with the legs exchanged.
Moment momentOf(const std::vector<Moment>& rows, double at) {
  double side = at > 1 ? -1 : 1;
  if (at > 1) at -= 1;
  // Stops at the first row at or after `at`; the rows must be in rising order and not empty. With
  // rows at 0, 0.4 and 1, a time of 0.55 falls between the last two, a quarter of the way before
  // easing.
  size_t next = 0;
  while (next + 1 < rows.size() && rows[next].at < at) ++next;
  const Moment &a = rows[next ? next - 1 : 0], &b = rows[next];
  // On or before the first row, a and b are the same row; 1 then avoids a division by zero.
  double k = b.at > a.at ? stage::ease((at - a.at) / (b.at - a.at)) : 1;
  Moment now = mixed(a, b, k);
  now.leg *= side;
  return now;
}

}  // namespace anim
