// The transfer of a save from one running copy of the game to another: enciphered, over a local channel, into the
// autosave.
#include <gtest/gtest.h>

#include "another_process.h"
#include "complaints.h"
#include "pilot/pilot.h"
#include "save/save_data.h"
#include "save/save_transfer.h"
#include "save/text_cipher.h"
#include "services/links.h"
#include "shell/main.h"
#include "stage/chance.h"
#include "stage/json.h"
#include "stage/store.h"
#include "state/medals.h"

using stage::Json;

namespace {

std::string doubled(const std::string& text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

// Leaves its traces in the global state as well as in the returned record: money 4321, which the
// tests look for at misc[2], and the medal quest1.
Json playedGame() {
  pilot::Pilot player;
  EXPECT_TRUE(player.run("start\nnewgame\nread")) << player.error;
  SaveData::money = 4321;
  Medals::unlock("quest1");
  return SaveData::exportRecord();
}

}  // namespace

// The expected texts were computed with another program, so that both directions can't share a mistake.
TEST(TextCipher, IsTheOneThatOtherCopiesRead) {
  const struct {
    unsigned seed;
    std::string text, key, cipher;
  } cases[] = {
      {1, "", "wobzit",
       "1G1B0L0I0F0F.o0E.d0e0y05.r0a0c03.w0X.V.f100i.v.m15.U0~.y0d0Q0j0K140e0-150z1F0O.q0Z0H0j.n09020f._.a._0F.~170m0Z0"
       "U0i0X0X.x14.V0m0a121Ed41d8cd98f00b204e9800998ecf8427e"},
      {2, "{\"money\":200}", "wobzit",
       "0h0e.a0b1.0i.x0L.Y.c10050C0S.x.e.l.k.Y0H151A0R.Y1A.n0U.U0j.p0i0M0E0i.Z1C0j120-.u.V0J0L0Z0K.r0.02010Q0909170k.m."
       "d1H0O0q.s0r0X0M0U0c0G584506407f1059e9146e5c7e9e3775d812.d0U0l1A0l1.06.b.Z0E031E"},
      {3, "Größe \"4½\"\\\n\t¿Qué?", "wobzit",
       "0G190U0f0U0~0R0I0c.Y0h.R0m0U0c0_.x0T0_0T170i.y0O1C0N0n0P0c0L0q0L160J.S0m1-0C.n0Y.z.z0q01060A.q0J0-0O.y0K0Y0Z0Y."
       "U0k0K0g0H0l0-1A0M180ha136b8c074fc77e23d9ddaff2229abd5.r1M3S2W0W.~0B0L2f.E0_-q012W1.1W2j0h"},
      {4, "\u0001\u007fÿΩяא฿က\u1085", "wobzit",
       "0p170b0u0d0n0P05.w0d0M.v0M0N.f06.U.~03080I1E.a0I10040d.t13.q12.Y0U0d.k0r1G0y.a03.~.b180f0h.h.w05.~.v.f.w0h0I0F."
       "x0s.q1.0K0b._1E.b0~0O5def97428ff170fc44e0ddce891ee46e.K1X3iDZFrLrrvyQ~A"},
      {5, doubled("zZ", 34), "史莱姆",
       "0K070Z.s.u0P0Y1B.p0l0I0c0W0C0a0b.V090Y.Z0d1F0j0F1D.R0L010P.r0J0L07.w.v060I.v0a1P0T0a.p0U0V.s1D.R.z.w.l0V0i0o0Z0"
       "T0W05.c.b04."
       "r02160g0V6258048a3d99a6ca68c2f20de4c0fe941L0j1c0R0v111Y120w0c1Q161W0r0y1C0Y0f1f0B1g15100u1Z021Q0e1T0"
       "O1R09180W0z0h1J0Y1a1G1_0S0x0~1V0V1a011.0Q0t171l0e0s150r0j0h0C180O1A0x1h141L0j"}};
  for (auto& one : cases) {
    // Enciphering draws on chance, so the expected text comes out only if the generator starts
    // from the case's seed. Deciphering takes nothing but the key.
    stage::looks.seed(one.seed);
    EXPECT_EQ(Encrypter::encrypt(one.text, one.key), one.cipher) << one.text;
    EXPECT_EQ(Encrypter::decrypt(one.cipher, one.key), one.text);
    EXPECT_FALSE(Encrypter::decrypt(one.cipher, "another")) << one.text;
    for (std::size_t at = 0; at < one.cipher.size(); at += 7) {
      std::string altered = one.cipher;
      altered[at] = altered[at] == '0' ? '1' : '0';
      // Below position 132 an altered character may go unnoticed and still yield the text; from
      // there on it may not. In steps of 7, 126 is the last position let off and 133 the first
      // held to it.
      EXPECT_FALSE(Encrypter::decrypt(altered, one.key) == one.text && at >= 132) << one.text << " at " << at;
      EXPECT_FALSE(Encrypter::decrypt(one.cipher.substr(0, at), one.key)) << one.text << " up to " << at;
      // A byte that can't occur in UTF-8 must be refused at every position, the early ones
      // included.
      altered[at] = '\xff';
      EXPECT_FALSE(Encrypter::decrypt(altered, one.key)) << one.text << " at " << at;
    }
  }
  // One past the last character of case 4, U+1085, which still passes.
  EXPECT_FALSE(Encrypter::encrypt("\u1086"));
  // These letters are accepted in a key, as in case 5, but not in the text.
  EXPECT_FALSE(Encrypter::encrypt("史莱姆"));
  EXPECT_FALSE(Encrypter::encrypt("\xff"));
}

TEST(Transfer, OnlyAGoodSaveReplacesTheAutosave) {
  const Json good = playedGame();
  // A copy of the good record with one entry replaced, so that each refusal has a single cause.
  auto with = [&](const char* key, Json value) {
    Json other = good;
    return other.set(key, std::move(value)).write();
  };
  // This autosave has no misc, so money() reads 0 until a transfer has replaced it, and area 7
  // shows that it's still the old one.
  SaveData::keepGame("autosave", Json::object({{"area", 7}}));
  auto money = [] { return SaveData::savedGame("autosave")["misc"].at(2).whole(); };
  SaveData::receiveMessage(good.write());
  EXPECT_EQ(money(), 0);  // the desktop edition accepts no transfer
  // A global switch that later tests would inherit, hence the reset at the end.
  Links::onFarl = true;
  Complaints complaints;
  for (auto& bad : {std::string(), std::string("7"), good.write().substr(0, 9000), with("party", Json::array({1, 1})),
                    with("medals", "all"), with("misc", Json::array({1, 1, -5, 1})), with("spellLevels", nullptr)})
    SaveData::receiveMessage(bad);
  complaints.expect(std::vector<std::string>(7, "another copy of the game has sent a save that can't be used"));
  EXPECT_EQ(SaveData::savedGame("autosave")["area"].whole(), 7);
  // The receiver now has overkill but not quest1, which the sender's record brings. Both must be
  // unlocked afterwards: medals are joined, not replaced.
  Medals::resetMedals();
  Medals::unlock("overkill");  // the sender hasn't won this one
  SaveData::receiveMessage(good.write());
  EXPECT_EQ(money(), 4321);
  EXPECT_TRUE(SaveData::savedGame("autosave").has("sessions")) << "half-pushed blocks would start anew";
  EXPECT_TRUE(Medals::find("quest1")->unlocked);
  EXPECT_TRUE(Medals::find("overkill")->unlocked);
  // Another good save with a different amount, which must be ignored. The seven refused ones above
  // didn't use up the single chance.
  SaveData::money = 5;
  SaveData::receiveMessage(SaveData::exportRecord().write());
  EXPECT_EQ(money(), 4321);  // only once in a run
  Links::onFarl = false;
}

TEST(Transfer, GoesFromOneCopyToAnother) {
  playedGame();
  auto& transfer = *SaveData::farlSaveTransfer;
  EXPECT_TRUE(transfer.isSender && !transfer.isReadyToTransfer);
  AnotherProcess other("receive a game");
  // Ready only after the other copy has started; a save sent earlier would have no receiver.
  ASSERT_TRUE(tickUntil([&] { return transfer.isReadyToTransfer; }));
  SaveData::sendGameFile();
  EXPECT_TRUE(other.endedWell());
}

const Part receive("receive a game", [] {
  // The receiver stores in a folder of its own, chosen before the game starts, so that the
  // autosave it reads later can't be the sender's.
  const std::string folder = stage::storeFolder() + "/other";
  stage::storeFolder(folder);
  Links::onFarl = true;
  Main::play();  // the save arrives while the choice of a language is open
  const bool second = !SaveData::farlSaveTransfer->isSender && SaveData::farlSaveTransfer->isReadyToTransfer;
  return second && tickUntil([] { return SaveData::savedGame("autosave")["misc"].at(2).whole() == 4321; }) &&
         SaveData::isTrustworthy(SaveData::savedGame("autosave"));
});
