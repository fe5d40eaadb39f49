/*
 * Lets programs open, create, walk, read and change XML documents through a shared library that is
 * loaded with the first document. A document is a handle plus a few settings, kept from one call
 * to the next; the tree itself belongs to the library, which knows it by the same handle. Reading
 * a member looks up a command in a table, evaluates its operands, finds the document again and
 * runs the command's function. Misuse, such as a wrong number of operands, raises an error; faults
 * of the XML work give 0 or less, or an empty string, and leave a text for the program. Except for
 * closing, commands need a successful OPEN or CREATE first.
 */
#include "builtins/objects/xml_documents.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <new>

#include "base/encoding.h"
#include "base/text.h"
#include "core/file_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/folder.h"
#include "platform/library.h"
#include "platform/os_error.h"
#include "platform/wait.h"
#include "platform/whole_file.h"

namespace vlt {

// The library
// ------------------------------------------------------------------------------------------------

// Functions of the library, defined in src/vltxml/api.cc. All but the last return a status, 0 for
// success.
class XmlLibrary {
 public:
  // The functions are looked up first and initialize() is called last. If one is missing, the
  // constructor fails before that call, and the destructor, with its terminate(), doesn't run.
  XmlLibrary(Interpreter& in) {
    const int64_t library = libraries_.Load(OwnLibrary("libvltxml.so"));
    // The type to cast to is deduced from the member, so the member's declaration is the sole
    // description of the function's signature here. Nothing checks it against the library: change
    // both together.
    const auto find = [&]<typename Entry>(Entry& entry, const char* function) {
      entry = reinterpret_cast<Entry>(libraries_.Find(library, function));
      if (!entry) RaiseError(in, Error::SystemCall, "Unable to load/locate Varlenta XML library");
    };
    find(initialize, "InitializeXML");
    find(terminate, "TerminateXML");
    find(openFile, "OpenXMLFile");
    find(openText, "OpenXMLText");
    find(fetch, "FetchXML");
    find(close, "Close");
    find(move, "SetCurrentElement");
    find(element, "GetCurrentElement");
    find(child, "ReadSubElementByName");
    find(attribute, "ReadElementAttribute");
    find(build, "CreateElement");
    find(addChild, "AddChildElement");
    find(addAttribute, "AddAttribute");
    find(commit, "Write");
    find(message, "GetErrorMessage");
    initialize();
  }
  // The body runs before the member `libraries_` is destroyed, so terminate() is called while that
  // member still exists.
  ~XmlLibrary() { terminate(); }

  using Text = const char*;
  using Open = int32_t (*)(int32_t, Text, uint32_t, int32_t type);
  using Find = int32_t (*)(int32_t, Text, uint32_t, char**, uint32_t);
  using Build = int32_t (*)(int32_t, Text, uint32_t, Text, uint32_t);

  int32_t (*initialize)();
  void (*terminate)();
  Open openFile, openText;
  // The flag is atomic because the fetch runs in the background while another part of the program
  // may set it.
  void (*fetch)(Text, uint32_t, const std::atomic<bool>* isCancelled);
  int32_t (*close)(int32_t);
  int32_t (*move)(int32_t, Text, uint32_t, Text, uint32_t, int32_t type, int32_t mode,
                  int32_t criterion);
  int32_t (*element)(int32_t, char** name, uint32_t, char** value, uint32_t);
  Find child, attribute;
  Build build, addChild, addAttribute;
  int32_t (*commit)(int32_t);
  int32_t (*message)(char*, uint32_t);

 private:
  Libraries libraries_;
};

// Methods of a document
// ------------------------------------------------------------------------------------------------

namespace {

// Follows directly on the handles of ordinary objects, which end at 100000 + 100000 = 200000, so a
// handle can't mean both an object and a document.
constexpr int32_t kFirstHandle = 200001;

constexpr const char* kNotFound = "Unable to find the XML element";
constexpr const char* kInvalid = "Invalid input";
constexpr const char* kNoSax = "Varlenta does not support SAX interface";

// What a command's function gets to work with, for the length of one call. `document` refers to an
// entry of the table of documents, so nothing may drop that entry while the function runs.
// Operands that weren't given keep their default values; ReadOperands has already made sure that
// the number fits the command.
struct Call {
  Interpreter& in;
  const XmlLibrary& library;
  const int32_t handle;
  XmlDocument& document;
  const std::array<Value, 5>& arguments;

  std::string_view Text(int i) const { return arguments[i].text; }
  // Throws Error::Range if the number isn't whole.
  int32_t Number(int i) const {
    // Clamped before it is narrowed, so that a number out of range can't turn into a valid one:
    // 4294967297 would be cut to 1, but becomes 2147483647 here. Negative numbers become -1, which
    // the range checks of the callers refuse.
    return static_cast<int32_t>(std::clamp<int64_t>(ToInt64(arguments[i].number), -1, INT32_MAX));
  }
};

// Notes the text and returns the number for the program, so that callers can write `return
// Failed(...)`. Commands that give strings ignore this number and return an empty string instead.
Value Failed(const Call& call, std::string_view text, int result = 0) {
  call.in.errors.texts.NoteLibrary(WithCallNumbers(call.in, text));
  return result;
}

// The library returns the length of its message, and the buffer is cut to it.
std::string MessageOf(const XmlLibrary& library) {
  std::string text(4096, '\0');
  text.resize(library.message(text.data(), static_cast<uint32_t>(text.size())));
  return text;
}

// Converts a status of the library to the value for programs: 1 for success, else 0 or less, with a
// text for MSG(-1).
Value ResultOf(const Call& call, int32_t status) {
  // Statuses 101 to 103 keep their difference for the program: 103 becomes 100 - 103 = -3. The
  // other failures become 0 and can be told apart by their texts alone.
  switch (status) {
    case 0:
      return 1;
    case 101:
    case 102:
    case 103:
      return Failed(call, MessageOf(call.library), 100 - status);
    case 104:
      return Failed(call, "An XML document is already open");
    case 105:
      return Failed(call, "No XML document has been opened");
    case 106:
    case 108:
    case 109:
    case 113:
      return Failed(call, kNotFound);
    case 110:
      return Failed(call, "Unable to find the XML attribute");
    case 112:
      return Failed(call, MessageOf(call.library));
    default:
      return Failed(call, "Status " + std::to_string(status) + " of the XML library");
  }
}

// Reads a string of unknown length: an element may contain a whole file, so if the buffer is too
// small, it is enlarged.
template <typename Read>
Value ReadText(const Call& call, Read read) {
  // The sizes are 1024, 8192, 65536 and so on, up to 268435456 (kLast / 8). If even that is too
  // small, the loop ends and status 301 is reported like other failures.
  constexpr uint32_t kFirst = 1024, kLast = 1u << 31;
  for (uint32_t size = kFirst;; size *= 8) {
    char* buffer = call.in.scratch.Allocate(size);
    const int32_t status = read(&buffer, size);
    // The length comes from the terminating zero byte. The address of `buffer` was passed, so if
    // the library has changed the pointer, the new one is read.
    if (status == 0) return std::string_view(buffer);
    if (status == 301 && size < kLast / 8) continue;
    // Called for the text that it notes; its number is dropped because this command gives a
    // string.
    ResultOf(call, status);
    return std::string_view();
  }
}

// Shared by the commands that look up a string by name. The template argument selects the
// library's function; an empty name is refused without asking the library.
template <XmlLibrary::Find XmlLibrary::*kFind>
Value Find(Call& call) {
  const std::string_view name = call.Text(0);
  if (name.empty()) {
    Failed(call, kInvalid);
    return std::string_view();
  }
  return ReadText(call, [&](char** buffer, uint32_t size) {
    return (call.library.*kFind)(call.handle, name.data(), name.size(), buffer, size);
  });
}

template <XmlLibrary::Build XmlLibrary::*kBuild>
Value Build(Call& call) {
  const std::string_view name = call.Text(0), value = call.Text(1);
  return ResultOf(call, (call.library.*kBuild)(call.handle, name.data(), name.size(), value.data(),
                                               value.size()));
}

Value ReadElement(Call& call) {
  const int32_t part = call.Number(0);
  // Raises an error, unlike the range check in SetElement, which returns 0 with a text.
  if (part != 1 && part != 2) RaiseError(call.in, Error::Range);
  // The string that the program wants goes to ReadText's buffer, the other to a second one of
  // equal size. Both grow together, so a long unwanted string can cause another round too.
  return ReadText(call, [&](char** buffer, uint32_t size) {
    char* other = call.in.scratch.Allocate(size);  // the library returns both or none
    if (part == 1) return call.library.element(call.handle, &other, size, buffer, size);
    return call.library.element(call.handle, buffer, size, &other, size);
  });
}

Value Move(const Call& call, std::string_view name, std::string_view value, int type, int mode,
           int criterion) {
  return ResultOf(call, call.library.move(call.handle, name.data(), name.size(), value.data(),
                                          value.size(), type, mode, criterion));
}

// Moves to a neighbouring element. This is SET_ELEMENT with empty strings, type 2 and a fixed
// mode: 5 for NEXT_SIBLING, 4 for PREVIOUS_SIBLING.
template <int kMode>
Value Step(Call& call) {
  constexpr int kElement = 2;
  return Move(call, {}, {}, kElement, kMode, 0);
}

Value SetElement(Call& call) {
  // The type must be 0 to 2 and the mode 0 to 5. The criterion isn't checked here: the library
  // receives it after the clamping in Number.
  const int32_t type = call.Number(2), mode = call.Number(3), criterion = call.Number(4);
  if (type < 0 || type > 2 || mode < 0 || mode > 5) return Failed(call, kInvalid);
  return Move(call, call.Text(0), call.Text(1), type, mode, criterion);
}

Value Commit(Call& call) {
  return ResultOf(call, call.library.commit(call.handle));
}

Value Close(Call& call) {
  // Forgets the root, so the next CREATE must name one again. The other settings stay as they are.
  call.document.root.clear();
  // Closing a closed document succeeds. The flag is cleared before the library is called, so even
  // if that fails, the document counts as closed and isn't closed a second time.
  if (!std::exchange(call.document.isOpen, false)) return 1;
  return ResultOf(call, call.library.close(call.handle));
}

// Opening and creating documents
// ------------------------------------------------------------------------------------------------

// SOURCE=STRING;OVERWRITE=Y;DOC_ROOT=orders
void TakeOptions(XmlDocument& document, std::string_view options) {
  // Options that aren't named keep their earlier setting, and so do API and SOURCE if their value
  // is unknown. Unknown options are skipped.
  while (auto option = NextDelimitedToken(options, ';')) {
    // Without '=', the name is the whole option and the value is empty. For "OVERWRITE", `equal`
    // is 9 and the value begins at min(10, 9) = 9; substr(10) would throw. Only the first '='
    // divides, so a root may contain attributes: DOC_ROOT=orders xmlns='x'.
    const size_t equal = std::min(option->find('='), option->size());
    const std::string_view name = option->substr(0, equal);
    const std::string_view value = option->substr(std::min(equal + 1, option->size()));
    // The value counts as yes if it begins with 1, y or Y; setting bit 32 makes the letter lower
    // case.
    const bool isYes = !value.empty() && (value[0] == '1' || (value[0] | 32) == 'y');
    if (EqualIgnoringCase(name, "API")) {
      if (EqualIgnoringCase(value, "DOM")) document.isSax = false;
      if (EqualIgnoringCase(value, "SAX")) document.isSax = true;
    } else if (EqualIgnoringCase(name, "SOURCE")) {
      if (EqualIgnoringCase(value, "FILE")) document.isFile = true;
      if (EqualIgnoringCase(value, "STRING")) document.isFile = false;
    } else if (EqualIgnoringCase(name, "DOC_ROOT")) {
      document.root = value;
    } else if (EqualIgnoringCase(name, "OVERWRITE")) {
      document.mayReplace = isYes;
    }
  }
}

// Returns true for a URL such as http://host/file. A single letter before the colon is a drive.
bool IsAddress(std::string_view name) {
  const size_t colon = name.find(':');
  return colon != name.npos && colon > 1 && name.find_first_of("/\\. ") > colon;
}

// Returns the path of the file with this name, or an empty string if there is none.
std::string ExistingFile(Interpreter& in, std::string_view name) {
  // A name may stand for several places; the first that has the file wins.
  for (FileName places(in, name); places.Next();)
    if (FindFile(places.Path())) return places.Path();
  return {};
}

// The last step of both OPEN and CREATE. Depending on isFile, `source` is a path or URL, or the
// XML text itself. A failure leaves the document closed, so the program can try again with the
// same handle.
Value OpenSource(Call& call, std::string_view source) {
  call.in.channels->Flush();  // opening may take long
  const auto open = call.document.isFile ? call.library.openFile : call.library.openText;
  const int32_t status = open(call.handle, source.data(), source.size(), 0);
  call.document.isOpen = status == 0;
  return ResultOf(call, status);
}

// Checks that opening and creating have in common. Returns an error text, or null.
const char* Prepare(Call& call) {
  constexpr size_t kLongestOptions = 1024;
  // Comes before TakeOptions, so that a refused second OPEN leaves the settings of the open
  // document alone. Later refusals don't undo the options already taken.
  if (call.document.isOpen) return "An XML document is already open";
  if (call.Text(1).size() > kLongestOptions) return "Length of string invalid";
  TakeOptions(call.document, call.Text(1));
  // CREATE needs this operand even with SOURCE=STRING, where its text isn't used.
  if (call.Text(0).empty()) return "Failed to create XML document";
  if (call.document.isSax) return kNoSax;
  return nullptr;
}

Value Open(Call& call) {
  if (const char* fault = Prepare(call)) return Failed(call, fault);
  const std::string_view source = call.Text(0);
  if (!call.document.isFile || IsAddress(source)) return OpenSource(call, source);
  const std::string path = ExistingFile(call.in, source);
  // If no such file is found, the library gets the name as written, and its status tells the
  // program what is wrong.
  return OpenSource(call, path.empty() ? source : path);
}

// Only the name closes the root element; attributes such as xmlns='...' follow it in `root`.
std::string NewDocument(const std::string& root) {
  // For the root "orders xmlns='x'", the start tag holds the whole text and the end tag just
  // "orders". A euro sign in the start tag becomes the reference &#8364;.
  std::string start;
  for (char c : root) {  // ISO 8859-1 lacks some of our characters, such as the euro sign
    const char32_t character = ToUnicode(c);
    start += character < 256 ? std::string(1, c) : "&#" + std::to_string(uint32_t{character}) + ";";
  }
  return "<?xml version=\"1.0\" encoding=\"iso-8859-1\" ?>\n<" + start + ">\n</" +
         root.substr(0, root.find_first_of(" \t\r\n")) + ">";
}

// Stores in `path` where the file was written, since Create must open that very file afterwards.
// Throws OsError if it can't be written.
void WriteNewFile(Interpreter& in, std::string_view name, const std::string& existing,
                  const std::string& text, std::string& path) {
  if (!existing.empty()) {
    path = existing;
    return WriteWholeFile(path, text);
  }
  FileName places(in, name);
  for (places.RestartForCreation(); places.Next();) {
    path = places.Path();
    try {
      return WriteWholeFile(path, text);
    } catch (const OsError& error) {
      // Goes on to the next place only if this one wasn't found, for example because a folder is
      // missing. Other errors, such as a denied permission, end the search.
      if (error.number != kOsNotFound) throw;
    }
  }
  throw OsError(kOsNotFound);
}

Value Create(Call& call) {
  if (const char* fault = Prepare(call)) return Failed(call, fault);
  if (call.document.root.empty())
    return Failed(call, "Document root must be specified when creating XML document");
  const std::string text = NewDocument(call.document.root);
  if (!call.document.isFile) return OpenSource(call, text);
  if (IsAddress(call.Text(0))) return Failed(call, "Failed to create XML document");

  const std::string existing = ExistingFile(call.in, call.Text(0));
  if (!existing.empty() && !call.document.mayReplace)
    return Failed(call, "The XML document already exists, unable overwrite the XML document");
  // Check the new document first: an invalid root must not destroy the old file.
  const int32_t status = call.library.openText(call.handle, text.data(), text.size(), 0);
  if (status) return ResultOf(call, status);
  // The trial used the document's own handle, so it must be free again before OpenSource opens the
  // file. `isOpen` has stayed false throughout.
  call.library.close(call.handle);
  std::string path;
  try {
    WriteNewFile(call.in, call.Text(0), existing, text, path);
  } catch (const OsError&) {
    return Failed(call, "Failed to create XML document");
  }
  return OpenSource(call, path);
}

// Commands
// ------------------------------------------------------------------------------------------------

struct Command {
  std::string_view name;
  // Its length is also the exact number of operands, which mustn't exceed the five places of
  // Call::arguments.
  std::string_view arguments;  // T: string, N: number
  Value (*run)(Call& call);
  // Must agree with the kind of value that the program asks for; Read raises an error otherwise.
  bool givesText = false;
  // False for commands that also work on a closed document.
  bool needsDocument = true;
};

constexpr Command kCommands[] = {
    {"ADD_ATTRIBUTE", "TT", Build<&XmlLibrary::addAttribute>},
    {"ADD_CHILDELEMENT", "TT", Build<&XmlLibrary::addChild>},
    {"BUILD", "TT", Build<&XmlLibrary::build>},
    {"CLOSE", "", Close, false, false},
    {"COMMIT", "", Commit},
    {"CREATE", "TT", Create, false, false},
    {"NEXT_SIBLING", "", Step<5>},
    {"OPEN", "TT", Open, false, false},
    {"PREVIOUS_SIBLING", "", Step<4>},
    {"READ_ATTRIBUTE", "T", Find<&XmlLibrary::attribute>, true},
    {"READ_CHILDELEMENT", "T", Find<&XmlLibrary::child>, true},
    {"READ_ELEMENT", "N", ReadElement, true},
    {"SET_ELEMENT", "TTNNN", SetElement},
};

// Matches names without regard to case and throws Error::NoMember for an unknown one.
const Command& FindCommand(Interpreter& in, const MemberRequest& request) {
  const auto isMeant = [&](const Command& command) {
    return EqualIgnoringCase(command.name, request.name);
  };
  // The caller's request remembers the index, which saves the search when the same request is made
  // again. The name is still compared, so a stale or out-of-range index merely costs a new search.
  size_t& place = request.place;
  if (place >= std::size(kCommands) || !isMeant(kCommands[place]))
    place = std::ranges::find_if(kCommands, isMeant) - std::begin(kCommands);
  if (place == std::size(kCommands)) RaiseError(in, Error::NoMember);
  return kCommands[place];
}

std::string AllCommands() {
  std::string list;
  for (const Command& command : kCommands)
    list += (list.empty() ? "" : ",") + std::string(command.name) + "()";
  return list;
}

// Surplus operands are evaluated too, but dropped, so that the cursor gets past them; the wrong
// count is reported after the closing parenthesis.
void ReadOperands(Cursor& c, const Command& command, std::array<Value, 5>& arguments) {
  size_t count = 0;
  while (!c.At(Token::CloseParen) && !c.At(Token::OptErr)) {
    // Constructed in place: copying a value that has just been written would stall the processor.
    if (count < arguments.size())
      new (&arguments[count]) Value(c.Any());
    else
      c.Any();
    ++count;
    if (!c.Accept(Token::Comma)) break;
  }
  c.ErrClause();
  c.Expect(Token::CloseParen, Error::Syntax);
  if (count != command.arguments.size()) RaiseError(c.In(), Error::Arguments);
}

// Checks what can be answered with a text rather than an error. Reading arguments[i] relies on
// ReadOperands having compared the count.
const char* WhyNot(const Call& call, const Command& command) {
  if (command.needsDocument && !call.document.isOpen) return "No XML document has been opened";
  for (size_t i = 0; i < command.arguments.size(); ++i)
    if (call.arguments[i].IsText() != (command.arguments[i] == 'T'))
      return "Variable type is invalid";
  if (call.document.isSax) return kNoSax;
  return nullptr;
}

// Downloads a document. A server may answer late or never, so this runs in the background: windows,
// timers and Ctrl+C keep working. Event methods may drop the document meanwhile, so this must
// happen before it is used.
void FetchAhead(Interpreter& in, const XmlLibrary& library, XmlDocument document,
                std::array<Value, 5>& arguments) {
  if (!arguments[0].IsText() || !arguments[1].IsText() || document.isOpen) return;
  TakeOptions(document, arguments[1].text);
  const std::string address(arguments[0].text);
  // Narrower than IsAddress: addresses with other schemes aren't fetched in advance and go
  // straight to OpenSource.
  const bool isWeb =
      BeginsIgnoringCase(address, "http://") || BeginsIgnoringCase(address, "https://");
  if (!isWeb || !document.isFile || document.isSax) return;
  // Event methods may run during the wait and change the strings that the operands refer to, so
  // these get copies of their own first.
  for (int i : {0, 1}) arguments[i] = in.scratch.Copy(arguments[i].text);
  in.channels->Flush();
  std::atomic<bool> isCancelled = false;
  // The background work uses the locals `address` and `isCancelled` by reference, so
  // RunInBackground must not return before that work has ended.
  if (in.host->waitPoint().RunInBackground(
          [&] { library.fetch(address.data(), address.size(), &isCancelled); }, WaitPoint::kForever,
          [&] { isCancelled = true; }))
    return;
  TakeSignals(in);
  RaiseError(in, Error::Interrupted);
}

}  // namespace

// Objects
// ------------------------------------------------------------------------------------------------

XmlDocuments::XmlDocuments() = default;

// Closes the open documents while the library is still loaded, since members are destroyed after
// this body. `library_` can't be null in the loop: Make loads it before it adds a document.
XmlDocuments::~XmlDocuments() {
  for (const auto& [handle, document] : documents_)
    if (document.isOpen) library_->close(handle);
}

// Returns 0 if the name means another sort of object. If the library can't be loaded, the error
// leaves `library_` null, and the next attempt tries again.
int32_t XmlDocuments::Make(Interpreter& in, const NewObjectRequest& request) {
  if (!EqualIgnoringCase(request.name, "*XML")) return 0;
  if (!library_) library_ = std::make_unique<XmlLibrary>(in);
  // Takes the lowest free handle, so handles are reused: with 200001 and 200003 in use, the next
  // is 200002.
  int32_t handle = kFirstHandle;
  while (documents_.contains(handle)) ++handle;
  documents_.emplace(handle, XmlDocument());
  return handle;
}

// Returns false if the handle isn't that of a document.
bool XmlDocuments::Drop(Interpreter&, int32_t handle) {
  const auto document = documents_.find(handle);
  if (document == documents_.end()) return false;
  if (document->second.isOpen) library_->close(handle);
  documents_.erase(document);
  return true;
}

// Returns false if the handle isn't that of a document. The name "*" gives the list of commands
// and takes no operands; otherwise the command and the kind of result are checked before operands
// are evaluated.
bool XmlDocuments::Read(Interpreter& in, const MemberRequest& request, Value& value) {
  if (!documents_.contains(request.handle)) return false;
  if (request.name == "*") {
    value = in.scratch.Copy(AllCommands());
    return true;
  }
  const Command& command = FindCommand(in, request);
  if (!request.arguments) RaiseError(in, Error::Arguments);
  if (command.givesText != (request.kind == Kind::Text)) RaiseError(in, Error::ValueKind);
  std::array<Value, 5> arguments;
  ReadOperands(*request.arguments, command, arguments);
  auto document = documents_.find(request.handle);
  if (command.name == "OPEN" && document != documents_.end())
    FetchAhead(in, *library_, document->second, arguments);

  // A function among the arguments, or an event, may have dropped the document.
  document = documents_.find(request.handle);
  if (document == documents_.end()) RaiseError(in, Error::NoObject);
  // Clears the text of an earlier failure, so that what the program finds afterwards belongs to
  // this call.
  in.errors.texts.NoteLibrary("");
  Call call{in, *library_, request.handle, document->second, arguments};
  if (const char* fault = WhyNot(call, command)) {
    value = Failed(call, fault);
    // Replaces the 0 from Failed, as the program expects a string here.
    if (command.givesText) value = std::string_view();
  } else {
    new (&value) Value(command.run(call));
  }
  return true;
}

// Documents have no members that can be assigned, so this raises an error for any name once the
// handle is known to be a document's.
bool XmlDocuments::Write(Interpreter& in, const MemberRequest& request, const Value&) {
  if (!documents_.contains(request.handle)) return false;
  RaiseError(in, Error::NoMember);
}

}  // namespace vlt
