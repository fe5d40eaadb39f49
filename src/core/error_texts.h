// What is said of the last error besides the message of its number. Each text belongs to one number,
// and counts for no later error.
#pragma once

#include <string>
#include <utility>

#include "base/error.h"

namespace vlt {

class ErrorTexts {
 public:
  // The words of a library or of the system, for MSG(-1) and ERR("OSerr"). Without an error a program
  // gets them by MSG(-1) alone.
  void NoteLibrary(std::string text) {
    library_ = std::move(text);
    libraryOf_ = kNone;
  }
  void NoteLibrary(Error error, std::string text) {
    library_ = std::move(text);
    libraryOf_ = static_cast<int>(error);
  }
  const std::string& Library() const { return library_; }
  bool HasLibrary(int error) const { return libraryOf_ == error; }

  // Stands for the message of its number, until another error comes.
  void NoteOwn(Error error, std::string text) {
    own_ = std::move(text);
    ownOf_ = static_cast<int>(error);
    isOwnSettled_ = false;
  }
  void ForgetOwn() { ownOf_ = kNone; }
  const std::string* Own(int error) const { return ownOf_ == error ? &own_ : nullptr; }

  // An error is raised: what was said of others goes.
  void Begin(int error) {
    if (libraryOf_ != error) library_.clear();
    if (ownOf_ != error || isOwnSettled_) ForgetOwn();
  }
  // It has been dealt with. The program may still ask for its texts.
  void Settle() {
    libraryOf_ = kNone;
    isOwnSettled_ = true;
  }

 private:
  static constexpr int kNone = -1;

  std::string library_, own_;
  int libraryOf_ = kNone, ownOf_ = kNone;
  bool isOwnSettled_ = false;
};

}  // namespace vlt
