// The numbers that set the pace of the whole game. They were found by playing: build/balance shows what a change does.
#pragma once

namespace Constants {

// Heroes, per level. Keep hpGrowth at 1.15 or more: the damage that fills the limit gauge grows by 1.15, and limit
// breaks would otherwise become rare at high levels.
inline double expGrowth = 1.25, hpGrowth = 1.15, mpGrowth = 1.08, mpGrowth2 = 1.03, attackGrowth = 1.12,
              defenceGrowth = 1.05, evadeGrowth = 1.05;
// Summons take the place of a hero's own attack, so they grow with it.
inline double defaultSummonPower = 6, summonGrowth = 1.12, spmStarting = 20, spmGrowth = 4;
inline double ACC_MOD = 1, EVA_MOD = 1, accMul = 1;

// Foes, for each level; the Sub values damp what comes after level 32. evadeGrowthFoe must equal evadeGrowth, or hit
// chances drift.
inline double hpGrowthFoe = 1.155, hpSubFoe = 1.02, attackGrowthFoe = 1.23, evadeGrowthFoe = 1.05, evadeSubFoe = 1.02,
              goldGrowth = 1.08, expGrowth2 = 1.12, apGrowth = 1.09;

constexpr int STARTING_MONEY = 200;
constexpr int MAP_X = 1, MAP_Y = 6;        // the screen where a new game begins: column and row in the world
constexpr int PLAYER_X = 3, PLAYER_Y = 5;  // where Vuza wakes up, in tiles
constexpr double SELL_RATE = 0.5;

}  // namespace Constants
