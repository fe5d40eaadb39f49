// The client that displays this interpreter's terminal. Requests are sent to it over a line. On the
// same line it sends its answers and, between them, what the user types:
//
//   00 80 high low   an event: the number that ends an input. FA C4 is Ctrl+C
//   00 FD 00         the client is still there
//   00 FD 03         the client is stopped, and sends nothing until it continues
//   00 FD 02         the user there has a request for the debugger
//   00 FD 04 length  the contents of controls, in so many bytes (controls/read_values.h): only for programs that have
//                    said that they know it. The length has 4 bytes
//   00 FD 05 length  the explanation of the refusal that follows (TakeReasons, answers.h), on the same terms
//   00 kind code     a special key, a mouse button or a wheel
//   anything else    a character
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "devices/remote/frame.h"
#include "devices/remote/link.h"
#include "devices/remote/pictures.h"
#include "platform/console.h"
#include "platform/wait.h"

namespace vlt {

class ClientLink : public RemoteLink {
 public:
  ClientLink(WaitPoint& wait, std::unique_ptr<TerminalLine> line);
  ~ClientLink() override;

  // Asks the client to describe itself: 32 bytes, those of POINTER_STATUS. The first time, both
  // ends also exchange their abilities.
  std::string Describe();

  // Buffered until Flush or the next request.
  void Print(std::string_view text) { printed_ += text; }
  void Note(char command, char code, const FieldWriter& fields);  // without an answer
  void Flush();
  // True if so much data is on its way that the program should wait for the client.
  bool IsFarAhead() const { return unanswered_ > kMostUnanswered; }
  // Ignores everything that is typed there from now on. To be called before a last Flush and
  // HangUp.
  void StopListening() { onKeys = nullptr, typedAhead = nullptr, onGone = nullptr; }
  // Closes the line after everything that was sent before has arrived. Requests that still wait for
  // an answer fail.
  void HangUp();
  bool IsAsked() const { return asking_ > 0; }  // a request waits for its answer
  bool IsGone() const { return isHungUp_ || isSilent_ || line_->IsGone(); }
  bool TakesPictures() const { return takesPictures_; }
  // True for an untrusted client: it has connected to a port, where nobody has logged in.
  bool IsUntrusted() const { return !line_->Address().empty(); }
  bool TellsValues() const { return tellsValues_; }
  void AskForKey();  // asks once until a key has come
  // Returns how many bytes of requests and texts were sent since both ends exchanged their
  // abilities.
  int64_t position() const { return position_ + static_cast<int64_t>(printed_.size()); }

  // Abilities: the client's are in the last four bytes of its answer to " ", the program's in the
  // last four bytes of that request. A program with kAsksForKeys asks whenever it wants a key, even
  // if it only checks whether there is one.
  static constexpr uint32_t kPacks = 1, kTakesPictures = 1 << 30, kKnowsValues = 1 << 29,
                            kKnowsReasons = 1 << 28, kAsksForKeys = 1 << 27;

  // Messages that the client sends by itself, see above.
  static constexpr std::string_view kInterrupt{"\0\x80\xFA\xC4", 4}, kStillThere{"\0\xFD\0", 3},
      kDebuggerNews{"\0\xFD\2", 3}, kStopped{"\0\xFD\3", 3}, kValues{"\0\xFD\4", 3},
      kReasons{"\0\xFD\5", 3};

  SentPictures pictures;
  // Callback of the code that knows the program's names.
  std::function<PictureSent(std::string_view name)> sendPicture;

  std::function<void(std::string_view bytes)> onKeys;
  std::function<size_t()> typedAhead;  // returns how many of these bytes nobody has read yet
  std::function<void()> onDebugger;
  std::function<void(std::string_view told)> onValues;
  std::function<void(char command, char code, std::string_view payload)> onRequest;  // was sent
  std::function<void(Error refusal, std::string_view reasons)> onRefused;
  std::function<void()> onGone;  // called once, whatever the program waits for
  // Limit for one answer and for unread keys. A client that sends more counts as gone.
  size_t most = size_t{32} << 20;

 protected:
  std::string Exchange(char command, char code, std::string_view payload, bool isAnswered) override;

 private:
  static constexpr int64_t kMostUnanswered = 64 * 1024;
  // A request that waits for its answer. Waits may be nested; answers come in the order of the
  // frames.
  struct Awaited {
    std::string frame;
    int tries = 1;
    std::optional<Answered> answer;
  };

  std::string Frame(char command, char code, std::string_view payload, bool isAnswered) const;
  void EndText();
  void Count(char command, char code, std::string_view payload);
  void Listen();
  void RestFromKeys();
  void Receive();
  size_t TakeKeys(std::string_view bytes);
  size_t TakeLongNews(std::string_view bytes);
  size_t TakeAnswer(std::string_view bytes);
  std::shared_ptr<Awaited> Send(char command, char code, std::string_view payload, bool isAnswered);
  void SayGoodbye();
  void LookAfterClient();
  void TellIfGone();

  WaitPoint& wait_;
  std::unique_ptr<TerminalLine> line_;
  int watch_ = 0, rest_ = 0, heartbeat_ = 0;
  std::string printed_, toSend_, received_;
  std::string reasons_;  // explain the next refusal
  std::deque<std::shared_ptr<Awaited>> awaited_;
  int asking_ = 0;  // number of waits for one of them
  int64_t unanswered_ = 0, position_ = 0;
  int kind_ = 0;  // 1 and 2: clients to which the code "$" is "&"
  bool packs_ = false, takesPictures_ = false, tellsValues_ = false;
  bool isSilent_ = false, isStopped_ = false, isHungUp_ = false, isKeyAsked_ = false;
  int64_t heard_ = 0;
};

}  // namespace vlt
