// The answering end of a link: the requests that another interpreter may send to this one, and
// their handlers. Modules register their requests at start-up. An unknown request is refused with
// Error::NotAvailable.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "devices/remote/fields.h"
#include "devices/remote/frame.h"
#include "platform/file.h"

namespace vlt {

class Channel;

// System parameters that must be equal at both ends: among others, the characters used in numbers,
// the field separator, and what F10 and closing a window mean.
inline constexpr std::string_view kSharedParameters[] = {"HP", "IW", "SW", "WZ", "DP", "TH",
                                                         "CU", "!D", "F4", "FT", "FS"};

struct AllowedFile {
  std::string path;  // real and complete: to be used unchanged (platform/folder_handle.h)
  bool readOnly = false;
  bool recordsOnly = false;  // only whole records may be written, no arbitrary bytes
};

// Decides what another interpreter may do on this machine. A refusal throws Error::Access.
class Permissions {
 public:
  enum Use { kRead, kWrite, kMake, kErase };

  virtual ~Permissions() = default;
  // Resolves the name to a path first, like any name that a program uses here, and decides about
  // that path. PREFIX doesn't apply.
  AllowedFile File(Interpreter& in, std::string_view name, Use use);
  virtual std::string Program(Interpreter& in, std::string_view name) = 0;
  // For other requests: definitions of keys and arrays.
  virtual void Prepare() { Fail(Error::Access); }
  virtual void RunAnything() { Fail(Error::Access); }  // commands, statements, objects
  virtual void ReadClipboard() { Fail(Error::Access); }
  virtual void OpenDocument(std::string_view /*name*/) { Fail(Error::Access); }
  // Decides without asking the user, because no question may appear while something is drawn.
  virtual bool HasAllowed(const std::string& /*path*/) const { return false; }
  virtual void Choose(std::string_view /*path*/) {}  // the user here has chosen it in a dialog

 protected:
  virtual AllowedFile Allow(const std::string& path, Use use) = 0;
};

struct RemoteCall {
  Interpreter& in;
  Permissions& permissions;
  char code;
  FieldReader fields;
  std::string answer;
};
using RemoteHandler = void (*)(RemoteCall& call);

inline constexpr char kAnyCode = '\0';
void SetAnswer(Interpreter& in, char command, char code, RemoteHandler handler);

struct RemoteAnswer {
  std::optional<Error> refusal;
  std::string data;  // of a refusal: the explanation for people, for TakeReasons at the other end
};
RemoteAnswer AnswerFrame(Interpreter& in, Permissions& permissions, const Frame& frame);
void TakeReasons(Interpreter& in, Error refusal, std::string_view reasons);

// A file that a control or a sound uses here. FileUsedHere returns the name unchanged, unless another
// interpreter has requested it: then it returns the permitted path, or throws Error::Access.
struct FileHere {
  std::string path;
  Links links = Links::kFollowed;
};
FileHere FileUsedHere(Interpreter& in, std::string_view name, Permissions::Use use);

// The answer to "*": 32 bytes, those of POINTER_STATUS with the level of the answering interpreter.
inline constexpr size_t kDescriptionSize = 32, kLevelInDescription = 21;

// Runs a statement that is no line of a program. Throws its errors, which are displayed nowhere.
void RunStatement(Interpreter& in, std::string_view text);

void UnlockChannel(Channel& channel);  // unlocks its record, and the whole file

void RegisterAnswers(Interpreter& in);
void RegisterFileAnswers(Interpreter& in);
void RegisterStatementAnswers(Interpreter& in);

}  // namespace vlt
