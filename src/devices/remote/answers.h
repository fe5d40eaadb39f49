// The end that answers: what another interpreter may ask of this one, and who carries it out. Rooms enter their
// requests at start-up; a request that nobody has entered is refused with Error::NotAvailable.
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

// System parameters that both ends must have alike: also the signs in numbers, what stands between fields, and what F10
// and closing a window mean.
inline constexpr std::string_view kSharedParameters[] = {"HP", "IW", "SW", "WZ", "DP", "TH",
                                                         "CU", "!D", "F4", "FT", "FS"};

struct AllowedFile {
  std::string path;  // real and in full: to be used as it stands (platform/held_folder.h)
  bool readOnly = false;
  bool recordsOnly = false;  // no bytes may be written that are none
};

// What may be done here for somebody else. Whose machine it is decides; "no" is Error::Access.
class Permissions {
 public:
  enum Use { kRead, kWrite, kMake, kErase };

  virtual ~Permissions() = default;
  // The name is made a path first, as any name of a program here, and the path is what is allowed. No PREFIX counts.
  AllowedFile File(Interpreter& in, std::string_view name, Use use);
  virtual std::string Program(Interpreter& in, std::string_view name) = 0;
  virtual void Prepare() { Fail(Error::Access); }      // keys and arrays for other requests
  virtual void RunAnything() { Fail(Error::Access); }  // commands, statements, objects
  virtual void ReadClipboard() { Fail(Error::Access); }
  virtual void OpenDocument(std::string_view /*name*/) { Fail(Error::Access); }
  // Without a question, which may not come up while something is drawn.
  virtual bool HasAllowed(const std::string& /*path*/) const { return false; }
  virtual void Choose(std::string_view /*path*/) {}  // the person here has chosen it in a dialog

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
  std::string data;  // of a refusal: what people read of it, for TakeReasons at the other end
};
RemoteAnswer AnswerFrame(Interpreter& in, Permissions& permissions, const Frame& frame);
void TakeReasons(Interpreter& in, Error refusal, std::string_view reasons);

// A file that is used here by a control or for a sound: as it is named, unless somebody else asks for it.
struct FileHere {
  std::string path;
  Links links = Links::kFollowed;
};
FileHere FileUsedHere(Interpreter& in, std::string_view name, Permissions::Use use);

// "*": 32 bytes, those of POINTER_STATUS with the level of the one that answers.
inline constexpr size_t kDescriptionSize = 32, kLevelInDescription = 21;

// Runs a statement as a line of no program. What goes wrong in it is raised here, and shown nowhere.
void RunStatement(Interpreter& in, std::string_view text);

void UnlockChannel(Channel& channel);  // its record, and its whole file

void RegisterAnswers(Interpreter& in);
void RegisterFileAnswers(Interpreter& in);
void RegisterStatementAnswers(Interpreter& in);

}  // namespace vlt
