#include "vltxml/document.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/path.h"
#include "vltxml/fetch.h"

namespace vlt::xml {

// Opening
// ------------------------------------------------------------------------------------------------

namespace {

constexpr int kMostTries = 100;  // to read a file that changes all the time

// What stands before the colon of an address. A single letter is a drive.
std::string_view SchemeOf(std::string_view name) {
  const size_t colon = name.find(':');
  const bool isScheme = colon != name.npos && colon > 1 &&
                        std::all_of(name.begin(), name.begin() + colon,
                                    [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; });
  return isScheme ? name.substr(0, colon) : std::string_view();
}

// file:name, file:/path and file:///path
std::string_view PathOfAddress(std::string_view address) {
  if (address.starts_with("//"))
    address.remove_prefix(std::min(address.find('/', 2), address.size()));
  return address;
}

auto ReaderOf(std::string_view text) {
  return [text](uint64_t at, char* to, size_t room) {
    return text.copy(to, room, std::min<uint64_t>(at, text.size()));
  };
}

}  // namespace

Document Document::Open(std::string_view name) {
  const std::string_view scheme = SchemeOf(name);
  if (EqualIgnoringCase(scheme, "http") || EqualIgnoringCase(scheme, "https")) {
    const std::string text = Fetch(std::string(name));
    return {Kind::kFetched, Parse({ReaderOf(text), {}})};
  }
  if (EqualIgnoringCase(scheme, "file"))
    name = PathOfAddress(name.substr(scheme.size() + 1));
  else if (!scheme.empty())
    throw ParseError("Addresses that begin with " + std::string(scheme) + ": can't be read");

  try {
    for (int tries = kMostTries;; --tries) {
      File file = File::Open(name, Access::kRead);
      const FileInfo before = file.Info();
      const auto read = [&](uint64_t at, char* to, size_t room) { return file.Read(at, to, room); };
      try {
        return {Kind::kFile, Parse({read, NativePath(FolderPart(FullPath(name)))}),
                AmendedFile(name, before)};
      } catch (const ParseError&) {
        // Another program has added to it meanwhile: this may have been half of the old, half of the new.
        const FileInfo now = file.Info();
        if (tries == 0 || (now.size == before.size && now.version == before.version)) throw;
      }
    }
  } catch (const OsError& error) {
    throw ParseError(std::string(name) + ": " + OsErrorText(error.number));
  }
}

// What programs write without saying an encoding is in their own bytes.
Document Document::FromText(std::string_view text) {
  const std::string_view declaration =
      text.starts_with("<?xml") ? text.substr(0, text.find("?>")) : std::string_view();
  const bool isOwn = declaration.find("encoding") == declaration.npos && !IsUtf8(text);
  return {Kind::kText, Parse({ReaderOf(text), {}, isOwn ? "windows-1252" : nullptr})};
}

void Document::Close() {
  file_.Sync();
}

// Reading
// ------------------------------------------------------------------------------------------------

bool Document::Go(Move move, const Wanted& wanted) {
  if (!MoveTo(Elements(), current_, move, wanted)) return false;
  lastRead_ = 0;
  return true;
}

Index Document::ReadChild() {
  const Index next = lastRead_ ? Elements()[lastRead_].next : Elements()[current_].firstChild;
  if (next) lastRead_ = next;
  return next;
}

void Document::UnreadChild() {
  if (lastRead_) lastRead_ = Elements().PreviousSibling(lastRead_);
}

// Building
// ------------------------------------------------------------------------------------------------

void Document::Check(std::string_view name, std::string_view value) const {
  std::string fault = FaultOfName(parsed_.encoding, name);
  if (fault.empty()) fault = FaultOfText(value);
  if (!fault.empty()) throw BuildError(fault);
}

void Document::Build(std::string_view name, std::string_view value) {
  built_.Clear();
  hasLast_ = false;
  hasFailed_ = true;
  Check(name, value);
  built_.Add(name, value);
  hasFailed_ = false;
  hasLast_ = true;
}

void Document::AddChild(std::string_view name, std::string_view value) {
  if (built_.Size() == 0) throw BuildError("No element has been built");
  hasLast_ = false;
  Check(name, value);
  built_.Add(name, value);
  hasLast_ = true;
}

void Document::AddAttribute(std::string_view name, std::string_view value) {
  if (!hasLast_) throw BuildError("No element has been built");
  Check(name, value);
  auto& attributes = built_[built_.Size() - 1].attributes;
  auto known = std::find_if(attributes.begin(), attributes.end(),
                            [&](const auto& a) { return a.first == name; });
  if (known == attributes.end())
    attributes.emplace_back(name, value);
  else
    known->second = value;
}

// Nothing has happened when it fails, and it may be tried again.
void Document::Commit() {
  if (hasFailed_) throw BuildError("The last element could not be built");
  if (built_.Size() == 0) return;
  if (kind_ == Kind::kFetched) throw BuildError("A document from the network can't be changed");
  if (kind_ == Kind::kFile) {
    if (Elements()[current_].isFromEntity)
      throw BuildError("The element comes out of an entity and has no place in the file");
    if (spotIn_ != current_)
      spot_ = FindSpot(
          Elements(), current_,
          [&](uint64_t at, char* to, size_t room) { return file_.Read(at, to, room); },
          parsed_.encoding);
    spotIn_ = 0;
    Write(built_, spot_, parsed_.encoding, written_);
    if (!file_.Replace(spot_.at, spot_.to, written_.text))
      throw BuildError("The file has changed since it was read");
    MovePlaces();
  } else {
    written_.places.resize(built_.Size());
  }
  const Index parent = current_;
  AddToTree();
  built_.Clear();
  hasLast_ = false;
  // The next one in the same parent stands right behind this one.
  spot_.at = spot_.to = spot_.at + written_.end;
  spot_.before.clear();
  spot_.after.clear();
  spotIn_ = parent;
}

// What stands behind the new elements stands further back now.
void Document::MovePlaces() {
  Tree& tree = parsed_.tree;
  const uint64_t more = written_.text.size() - (spot_.to - spot_.at);
  bool hasFollowers = false;
  for (Index i = current_; i; i = tree[i].parent) {
    hasFollowers |= tree[i].next != 0;
    if (!tree[i].isFromEntity) tree[i].end += more;
  }
  if (Element& parent = tree[current_]; parent.isEmptyTag) {
    parent.isEmptyTag = false;
    parent.end = spot_.at + written_.end + spot_.parentEnd;
  }
  if (!hasFollowers) return;
  for (Index i = 1; i < tree.Size(); ++i) {
    if (tree[i].begin < spot_.to || tree[i].isFromEntity) continue;
    tree[i].begin += more;
    tree[i].end += more;
  }
}

// The first element becomes the current one.
void Document::AddToTree() {
  Tree& tree = parsed_.tree;
  const Index parent = current_;
  lastRead_ = 0;
  std::vector<Attribute> attributes;
  for (size_t i = 0; i < built_.Size(); ++i) {
    const NewElement& made = built_[i];
    const Index index = tree.Add(i ? current_ : parent, tree.Name(made.name));
    if (i == 0) current_ = index;
    Element& element = tree[index];
    const Written::Place& place = written_.places[i];
    element.begin = spot_.at + place.begin;
    element.end = spot_.at + place.end;
    element.isEmptyTag = place.isEmptyTag;
    const size_t first = std::min(made.value.find_first_not_of(kBlanks), made.value.size());
    const size_t end = made.value.find_last_not_of(kBlanks) + 1;
    const std::string_view value =
        tree.Keep(std::string_view(made.value).substr(first, end - std::min(first, end)));
    element.value = value.data();
    element.valueLength = static_cast<uint32_t>(value.size());
    element.hasText = !value.empty();
    attributes.clear();
    for (const auto& [name, text] : made.attributes) {
      const std::string_view kept = tree.Keep(text);
      attributes.push_back({tree.Name(name), static_cast<uint32_t>(kept.size()), kept.data()});
    }
    element.attributes = tree.Keep(attributes);
  }
}

}  // namespace vlt::xml
