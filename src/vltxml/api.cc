// The library's functions. Callers identify documents by numbers of their own.
//
// An input string is an address and a length; the address may be 0. An output string goes into a
// buffer of the caller: the address of a pointer to it, and its size. If the string and the zero
// after it don't fit, nothing is written and the result is 301.
#include <cstdint>
#include <cstring>
#include <map>
#include <memory>
#include <new>
#include <string>
#include <string_view>

#include "platform/os_error.h"
#include "vltxml/document.h"
#include "vltxml/fetch.h"

namespace vlt::xml {
namespace {

// Callers get these numbers both as a function's result and from GetErrorCode, so a changed value
// changes the interface.
enum Result : int32_t {
  kDone = 0,
  kNotParsed = 103,  // expat reports no lesser faults, which would be 101 and 102
  kInUse = 104,
  kNotOpen = 105,
  kNoMove = 106,
  kNoChild = 108,
  kNoChildName = 109,
  kNoAttribute = 110,
  kNoAttributeName = 111,
  kNotBuilt = 112,
  kNoName = 113,
  kStopped = 201,
  kTooLong = 301,
};

// OpenAs parses a document only for this type.
constexpr int32_t kTree = 0;  // the type of all documents

// Run and Start set error and message. GetErrorCode and GetErrorMessage read them later, so the
// two must describe the same call.
struct Library {
  bool isStarted = false;
  std::map<int32_t, Document> documents;
  Result error = kDone;  // of the last call
  std::string message;
};

// The functions have no other place for their state. It stays until the process ends.
Library& TheLibrary() {
  // Nothing deletes it, so documents that are still open at the end of the process are not
  // destroyed. Only Close removes one from the map.
  static Library* library = new Library;
  return *library;
}

// Runs the work of every function. No exception leaves it.
template <typename Call>
int32_t Run(Call call) {
  Library& library = TheLibrary();
  // A stopped library refuses the work before it begins. The message needs no clearing here, as
  // Start has emptied it.
  if (!library.isStarted) return library.error = kStopped;
  library.message.clear();
  try {
    // The result is stored only if the call returns. If it throws, one of the handlers below sets
    // both error and message.
    library.error = call(library);
  } catch (const ParseError& error) {
    library.error = kNotParsed;
    library.message = error.what();
  } catch (const BuildError& error) {
    // BuildError is a std::runtime_error, so this handler must stay above the one for
    // std::exception, which would replace its text.
    library.error = kNotBuilt;
    library.message = error.what();
  } catch (const OsError& error) {
    // Document::Open turns its own OsError into a ParseError, so this one comes from later work on
    // the file, such as Commit or Close.
    library.error = kNotBuilt;
    const bool isInUse = error.number == kOsBusy && !error.missesRight;
    library.message = isInUse ? "Another program uses the file" : OsErrorText(error.number);
  } catch (const std::exception&) {
    // A std::bad_alloc ends here, unless it occurs during opening: OpenAs turns that one into a
    // ParseError, so that the result is 103 and not 112.
    library.error = kNotBuilt;
    library.message = "The memory is used up";
  }
  return library.error;
}

// Starts or stops the library, and clears the error of earlier calls.
void Start(bool isStarted) {
  // The documents stay in the map. A number that was in use before TerminateXML is still in use
  // after the next InitializeXML, until Close frees it.
  Library& library = TheLibrary();
  library.isStarted = isStarted;
  library.error = kDone;
  library.message.clear();
}

// Gives a result that is known without any work. It still goes through Run, so that a stopped
// library answers 201 first, and so that GetErrorCode and GetErrorMessage match this call.
int32_t Answer(Result result) {
  return Run([&](Library&) { return result; });
}

// Looks the document up within Run and passes it to the call by reference. An unknown number gives
// kNotOpen, and the call doesn't run.
template <typename Call>
int32_t WithDocument(int32_t id, Call call) {
  return Run([&](Library& library) {
    const auto document = library.documents.find(id);
    return document == library.documents.end() ? kNotOpen : call(document->second);
  });
}

// A caller's output buffer. Check IsThere before anything else and Fits before Put, because Put
// itself checks nothing.
struct Buffer {
  char** at;
  uint32_t size;
  bool IsThere() const { return at && *at && size; }
  // Strictly less, to leave room for the zero: a size of 4 takes "abc" but not "abcd".
  bool Fits(std::string_view text) const { return text.size() < size; }
  void Put(std::string_view text) const {
    // An empty view may have a null address, which memcpy must not get even for a length of 0.
    if (!text.empty()) std::memcpy(*at, text.data(), text.size());
    (*at)[text.size()] = '\0';
  }
};

Result Put(const Buffer& buffer, std::string_view text) {
  if (!buffer.Fits(text)) return kTooLong;
  buffer.Put(text);
  return kDone;
}

// Tests both strings before it writes either, so a value that is too long leaves the name's buffer
// untouched too.
Result PutElement(const Document& document, Index index, const Buffer& name, const Buffer& value) {
  const Element& element = document.Elements()[index];
  const std::string_view text = document.Elements().NameText(element.name);
  if (!name.Fits(text) || !value.Fits(element.Value())) return kTooLong;
  name.Put(text);
  value.Put(element.Value());
  return kDone;
}

// Calls `open` only if the number is free and the type is kTree. A number in use is reported
// first, whatever the type.
template <typename Open>
int32_t OpenAs(int32_t id, int32_t type, Open open) {
  return Run([&](Library& library) {
    if (library.documents.contains(id)) return kInUse;
    // The result is still kDone, but the number stays free: the next call that uses it as a
    // document gets kNotOpen.
    if (type != kTree) return kDone;  // other types were planned but never came: nothing is opened
    try {
      // The document is complete before emplace begins. If opening throws, the map has no entry
      // and the number can be used again.
      library.documents.emplace(id, open());
    } catch (const std::bad_alloc&) {
      throw ParseError("The memory is used up");
    }
    return kDone;
  });
}

// A null address gives an empty string, whatever the length says.
std::string_view View(const char* text, uint32_t length) {
  return text ? std::string_view(text, length) : std::string_view();
}

using BuildStep = void (Document::*)(std::string_view, std::string_view);

// Runs one of Document's building steps. An empty name is reported before the document is looked
// up, so it gives kNoName even for a number that isn't open.
int32_t Build(int32_t id, BuildStep step, std::string_view name, std::string_view value) {
  return Run([&](Library& library) {
    if (name.empty()) return kNoName;
    const auto document = library.documents.find(id);
    if (document == library.documents.end()) return kNotOpen;
    (document->second.*step)(name, value);
    return kDone;
  });
}

}  // namespace
}  // namespace vlt::xml

using namespace vlt::xml;

extern "C" {

int32_t InitializeXML() {
  Start(true);
  return kDone;
}

void TerminateXML() {
  Start(false);
}

int32_t OpenXMLFile(int32_t id, const char* name, uint32_t length, int32_t type) {
  return OpenAs(id, type, [&] { return Document::Open(View(name, length)); });
}

int32_t OpenXMLText(int32_t id, const char* text, uint32_t length, int32_t type) {
  return OpenAs(id, type, [&] { return Document::FromText(View(text, length)); });
}

// The only function that another thread may call, while the caller's own continues: the next
// OpenXMLFile of that address has its document at once.
void FetchXML(const char* address, uint32_t length, const std::atomic<bool>* isCancelled) {
  // Bypasses Run and TheLibrary, so it neither sets the error nor needs InitializeXML.
  // `isCancelled` is dereferenced at once and must not be null.
  FetchAhead(std::string(View(address, length)), *isCancelled);
}

int32_t Close(int32_t id) {
  return Run([&](Library& library) {
    // Takes the document out of the map before it is synced. If Close throws, the caller gets the
    // error, but the document is gone and its number is free.
    auto document = library.documents.extract(id);
    if (!document) return kNotOpen;
    document.mapped().Close();
    return kDone;
  });
}

int32_t SetCurrentElement(int32_t id, const char* name, uint32_t nameLength, const char* value,
                          uint32_t valueLength, int32_t type, int32_t move, int32_t match) {
  // The caller's numbers are cast unchecked. Unknown ones are harmless, as MoveTo and Matcher
  // answer false for them, which becomes kNoMove.
  const SearchTarget wanted = {static_cast<NodeType>(type), View(name, nameLength),
                               View(value, valueLength), static_cast<Match>(match)};
  return Run([&](Library& library) {
    // The steps, 4 for kPrevious and 5 for kNext, ignore the search target, so they need no name.
    const bool isStep = Move(move) == Move::kPrevious || Move(move) == Move::kNext;
    const bool needsName = wanted.by == Match::kName || wanted.by == Match::kNameAndValue;
    // This comes before the lookup, so a missing name gives kNoMove even if the document isn't
    // open.
    if (!isStep && needsName && wanted.name.empty()) return kNoMove;
    const auto document = library.documents.find(id);
    if (document == library.documents.end()) return kNotOpen;
    return document->second.Go(static_cast<Move>(move), wanted) ? kDone : kNoMove;
  });
}

int32_t GetCurrentElement(int32_t id, char** name, uint32_t nameSize, char** value,
                          uint32_t valueSize) {
  const Buffer nameBuffer{name, nameSize}, valueBuffer{value, valueSize};
  // Both buffers are required, even if the caller wants only the name or only the value.
  if (!nameBuffer.IsThere() || !valueBuffer.IsThere()) return Answer(kTooLong);
  return WithDocument(id, [&](Document& document) {
    return PutElement(document, document.Current(), nameBuffer, valueBuffer);
  });
}

int32_t ReadSubElement(int32_t id, char** name, uint32_t nameSize, char** value,
                       uint32_t valueSize) {
  const Buffer nameBuffer{name, nameSize}, valueBuffer{value, valueSize};
  if (!nameBuffer.IsThere() || !valueBuffer.IsThere()) return Answer(kTooLong);
  return WithDocument(id, [&](Document& document) {
    const Index child = document.ReadChild();
    if (!child) return kNoChild;
    const Result result = PutElement(document, child, nameBuffer, valueBuffer);
    // ReadChild has already advanced. Stepping back lets the caller repeat the call with larger
    // buffers and get the same child, which would otherwise be skipped.
    if (result != kDone) document.UnreadChild();
    return result;
  });
}

// Gives the value of the first child with that name. It doesn't affect which child ReadSubElement
// returns next.
int32_t ReadSubElementByName(int32_t id, const char* name, uint32_t length, char** value,
                             uint32_t size) {
  const Buffer buffer{value, size};
  const std::string_view wanted = View(name, length);
  if (wanted.empty()) return Answer(kNoChildName);
  if (!buffer.IsThere()) return Answer(kTooLong);
  return WithDocument(id, [&](Document& document) {
    const Tree& tree = document.Elements();
    const Index child = FindChild(tree, document.Current(), wanted);
    return child ? Put(buffer, tree[child].Value()) : kNoChild;
  });
}

int32_t ReadElementAttribute(int32_t id, const char* name, uint32_t length, char** value,
                             uint32_t size) {
  const Buffer buffer{value, size};
  const std::string_view wanted = View(name, length);
  if (wanted.empty()) return Answer(kNoAttributeName);
  if (!buffer.IsThere()) return Answer(kTooLong);
  return WithDocument(id, [&](Document& document) {
    // An attribute with an empty value is found and gives an empty string with kDone, unlike a
    // missing one.
    const Attribute* found = FindAttribute(document.Elements(), document.Current(), wanted);
    return found ? Put(buffer, found->Value()) : kNoAttribute;
  });
}

// Starts a new element and drops one that was built but not yet written.
int32_t CreateElement(int32_t id, const char* name, uint32_t nameLength, const char* value,
                      uint32_t valueLength) {
  return Build(id, &Document::Build, View(name, nameLength), View(value, valueLength));
}

int32_t AddChildElement(int32_t id, const char* name, uint32_t nameLength, const char* value,
                        uint32_t valueLength) {
  return Build(id, &Document::AddChild, View(name, nameLength), View(value, valueLength));
}

// The attribute goes to the latest child that was added, or to the new element itself if it has
// none yet. So the order of the calls matters.
int32_t AddAttribute(int32_t id, const char* name, uint32_t nameLength, const char* value,
                     uint32_t valueLength) {
  return Build(id, &Document::AddAttribute, View(name, nameLength), View(value, valueLength));
}

int32_t Write(int32_t id) {
  // If nothing has been built, Commit does nothing and the result is kDone.
  return WithDocument(id, [](Document& document) {
    document.Commit();
    return kDone;
  });
}

int32_t GetErrorCode() {
  // Doesn't go through Run, which would overwrite the error that is asked for.
  return TheLibrary().error;
}

// Returns the length without the zero. A result of 0 means either that there is no message or that
// it doesn't fit: "The memory is used up" has 21 characters and needs a size of 22.
int32_t GetErrorMessage(char* buffer, uint32_t size) {
  const std::string& message = TheLibrary().message;
  if (!buffer || message.size() >= size) return 0;
  std::memcpy(buffer, message.c_str(), message.size() + 1);
  return static_cast<int32_t>(message.size());
}

}  // extern "C"
