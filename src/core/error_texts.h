// Texts about the last error, in addition to the message of its number. Each text belongs to one
// error number and isn't used for later errors.
#pragma once

#include <string>
#include <utility>

#include "base/error.h"

namespace vlt {

class ErrorTexts {
 public:
  // Sets the message of a library or the system, for MSG(-1) and ERR("OSerr"). Without an error
  // number, it is returned by MSG(-1) only.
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

  // Sets a text that replaces the message of this number until another error is raised.
  void NoteOwn(Error error, std::string text) {
    own_ = std::move(text);
    ownOf_ = static_cast<int>(error);
    isOwnSettled_ = false;
  }
  void ForgetOwn() { ownOf_ = kNone; }
  const std::string* Own(int error) const { return ownOf_ == error ? &own_ : nullptr; }

  // An error is raised: drops the texts of earlier errors.
  void Begin(int error) {
    if (libraryOf_ != error) library_.clear();
    if (ownOf_ != error || isOwnSettled_) ForgetOwn();
  }
  // The error has been handled. The program may still ask for its texts.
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
