// Hands a play-through from one running copy of the game to another on the same machine. The copy that was started
// first sends, the second one receives; a third one takes no part. What arrives becomes the autosave there, and its
// medals are added.
//
// Only a copy with Links::onFarl accepts anything, and nothing in this edition calls sendGameFile().
#pragma once
#include <functional>
#include <memory>
#include <string>

namespace stage {
class Channel;
}

class FarloweSaveTransfer {
 public:
  // `received` gets each text from the other copy, deciphered.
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
// Takes the first trustworthy save after openTransfer(), and ignores all others.
void receiveMessage(const std::string& text);

}  // namespace SaveData
