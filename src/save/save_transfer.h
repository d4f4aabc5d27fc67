// Two copies of the game on one machine can hand a play-through from one to the other. The copy that was started first
// sends, the second one receives; a third one has no part in it. What arrives becomes the autosave there, and its
// medals are added.
//
// Only a copy that runs at the first portal takes anything (Links::onFarl), and nothing in this edition sends:
// sendGameFile() is for whoever offers it.
#pragma once
#include <functional>
#include <memory>
#include <string>

namespace stage {
class Channel;
}

class FarloweSaveTransfer {
 public:
  // `received` gets what the other copy sends, once it is readable again.
  explicit FarloweSaveTransfer(std::function<void(const std::string& text)> received);
  ~FarloweSaveTransfer();
  // Nothing happens before the other copy is there, or if the text can't be enciphered.
  void sendMessage(const std::string& text);
  bool isReadyToTransfer = false, isSender = true;

 private:
  std::string channelA = "_channelA", channelB = "_channelB";  // where this copy listens, and the other one
  std::unique_ptr<stage::Channel> receiver;
};

namespace SaveData {

void openTransfer();
void closeTransfer();
inline std::unique_ptr<FarloweSaveTransfer> farlSaveTransfer;

// The game that is being played, with the medals.
void sendGameFile();
// The first good one of an evening counts.
void receiveMessage(const std::string& text);

}  // namespace SaveData
