/*
 * Opens documents, reads through them, and adds new elements to the tree in memory and to the
 * file. New elements are built at the end of the tree without a parent; Commit writes them to the
 * file first and only then hangs them into the current element. After a write, the stored file
 * positions of the older elements are moved, so that later insertions still find their place.
 */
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

constexpr int kMostTries = 100;  // for a file that changes all the time

// Returns the part before the colon of an address. A single letter is a drive.
std::string_view SchemeOf(std::string_view name) {
  const size_t colon = name.find(':');
  // The colon must come after at least two letters: "file:a.xml" gives "file", while "C:\a.xml"
  // has its colon at 1 and gives nothing.
  const bool isScheme = colon != name.npos && colon > 1 &&
                        std::all_of(name.begin(), name.begin() + colon,
                                    [](char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; });
  return isScheme ? name.substr(0, colon) : std::string_view();
}

// file:name, file:/path and file:///path
std::string_view PathOfAddress(std::string_view address) {
  // Drops the two slashes and a host, up to the next slash: "///a/b.xml" becomes "/a/b.xml".
  // Without a further slash nothing remains.
  if (address.starts_with("//"))
    address.remove_prefix(std::min(address.find('/', 2), address.size()));
  return address;
}

// The reader refers to the text without copying it. The offset is limited to the size because copy
// throws beyond it; at the end it returns 0 bytes.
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
    // Each try opens the file anew. The count runs from 100 down to 0, so there are at most 101
    // tries.
    for (int tries = kMostTries;; --tries) {
      File file = File::Open(name, Access::kRead);
      // Taken before reading, so that a change during the parse shows up as a difference.
      const FileInfo before = file.Info();
      const auto read = [&](uint64_t at, char* to, size_t room) { return file.Read(at, to, room); };
      try {
        return {Kind::kFile, Parse({read, NativePath(FolderPart(FullPath(name)))}),
                std::make_unique<CrashSafeFile>(name, before)};
      } catch (const ParseError&) {
        // Another program has changed the file meanwhile: what was read may be half old and half
        // new, so retry.
        const FileInfo now = file.Info();
        // If the file is unchanged, the fault lies in its XML, and another try would fail the same
        // way.
        if (tries == 0 || (now.size == before.size && now.version == before.version)) throw;
      }
    }
  } catch (const OsError& error) {
    throw ParseError(std::string(name) + ": " + error.Text());
  }
}

// Without a declared encoding, a string is Windows-1252, unless it is valid UTF-8.
Document Document::FromText(std::string_view text) {
  const std::string_view declaration =
      text.starts_with("<?xml") ? text.substr(0, text.find("?>")) : std::string_view();
  // With nullptr the parser gets no encoding from here. Text in plain ASCII is valid UTF-8 and
  // takes that way too.
  const bool isOwn = declaration.find("encoding") == declaration.npos && !IsUtf8(text);
  return {Kind::kText, Parse({ReaderOf(text), {}, isOwn ? "windows-1252" : nullptr})};
}

void Document::Close() {
  // Only documents opened from a file have one to sync.
  if (file_) file_->Sync();
}

// Reading
// ------------------------------------------------------------------------------------------------

bool Document::Go(Move move, const SearchTarget& wanted) {
  if (!MoveTo(Elements(), current_, move, wanted)) return false;
  // The next ReadChild begins with the first child of the new current element.
  lastRead_ = 0;
  return true;
}

Index Document::ReadChild() {
  const Index next = lastRead_ ? Elements()[lastRead_].next : Elements()[current_].firstChild;
  // After the last child lastRead_ stays on it, so further calls keep returning 0 and don't start
  // over.
  if (next) lastRead_ = next;
  return next;
}

void Document::UnreadChild() {
  // Before the first child there is none, so lastRead_ becomes 0 and ReadChild begins at the first
  // again.
  if (lastRead_) lastRead_ = Elements().PreviousSibling(lastRead_);
}

// Building
// ------------------------------------------------------------------------------------------------

namespace {

void CheckText(std::string_view text) {
  const std::string fault = FaultOfText(text);
  if (!fault.empty()) throw BuildError(fault);
}

}  // namespace

// Returns a name's index and makes sure that names_ has its written form. An entry with an empty
// `begin` has not been converted yet, so each name is checked and converted only on its first use.
Index Document::NameOfNew(std::string_view name) {
  const Index known = Elements().FindName(name);
  if (known < names_.size() && !names_[known].begin.empty()) return known;
  const WrittenName written = WriteName(parsed_.encoding, name);
  if (written.begin.empty())
    throw BuildError(std::string(name) + " is not a valid name for an element or attribute");
  // Only after the check, so that an invalid name doesn't get into the tree.
  const Index index = parsed_.tree.Name(name);
  if (index >= names_.size()) names_.resize(index + 1);
  names_[index] = written;
  return index;
}

Index Document::AddNew(std::string_view name, std::string_view value) {
  // The collected attributes belong to the previous element and must be handed over before last_
  // and attributes_ are reset.
  GiveAttributes();
  attributes_.clear();
  // If the name or value is refused below, last_ stays 0, and AddAttribute throws instead of
  // changing the previous element.
  last_ = 0;
  const Index index = NameOfNew(name);
  CheckText(value);
  Tree& tree = parsed_.tree;
  const std::string_view kept = tree.Keep(value);
  last_ = tree.Add(index);
  tree[last_].SetValue(kept);  // with the blanks around it, which are written to the file
  return last_;
}

void Document::GiveAttributes() {
  if (last_) parsed_.tree[last_].attributes = parsed_.tree.Keep(attributes_);
}

void Document::Build(std::string_view name, std::string_view value) {
  // Removes an earlier element that was never committed, so that the new ones are again the last
  // in the tree.
  if (built_) parsed_.tree.BackTo(beforeBuilt_);
  beforeBuilt_ = parsed_.tree.Now();
  // last_ must be 0 before AddNew, whose GiveAttributes would otherwise write to an element that
  // BackTo has removed.
  built_ = last_ = 0;
  // Stays true if AddNew throws, so that Commit reports the failure instead of silently doing
  // nothing.
  hasFailed_ = true;
  built_ = AddNew(name, value);
  hasFailed_ = false;
}

void Document::AddChild(std::string_view name, std::string_view value) {
  if (!built_) throw BuildError("No element has been built");
  parsed_.tree.Hang(AddNew(name, value), built_);
}

void Document::AddAttribute(std::string_view name, std::string_view value) {
  if (!last_) throw BuildError("No element has been built");
  const Index index = NameOfNew(name);
  CheckText(value);
  const Attribute attribute(index, parsed_.tree.Keep(value));
  // A repeated name replaces the earlier value, since XML allows an attribute only once in an
  // element.
  const auto known = std::ranges::find(attributes_, index, &Attribute::name);
  if (known == attributes_.end())
    attributes_.push_back(attribute);
  else
    *known = attribute;
}

// If it fails, nothing has changed, and it can be retried.
void Document::Commit() {
  if (hasFailed_) throw BuildError("The last element could not be built");
  if (!built_) return;
  if (kind_ == Kind::kFetched) throw BuildError("A document from the network can't be changed");
  GiveAttributes();
  // The file comes first: if writing throws, the tree has not been changed yet. Documents from
  // text change in memory only.
  if (kind_ == Kind::kFile) WriteNew();
  Tree& tree = parsed_.tree;
  // The new elements are those from built_ to the end. The file has received their values with the
  // blanks; in memory they are trimmed.
  for (Index i = built_; i < tree.Size(); ++i) tree[i].SetValue(Trimmed(tree[i].Value()));
  tree.Hang(built_, current_);
  current_ = built_;
  lastRead_ = built_ = last_ = 0;
}

void Document::WriteNew() {
  const Tree& tree = Elements();
  if (tree[current_].isFromEntity)
    throw BuildError("The element comes from an entity and has no place in the file");
  // Elements added to the same parent in a row reuse the known position and save the search.
  if (spotIn_ != current_)
    spot_ = FindInsertPosition(
        tree, current_,
        [&](uint64_t at, char* to, size_t room) { return file_->Read(at, to, room); },
        parsed_.encoding);
  // Forgets the position until the write has succeeded, so a retry after a failure searches again.
  spotIn_ = 0;
  const size_t end = Write(parsed_.tree, built_, names_, spot_, parsed_.encoding, text_);
  if (!file_->Replace(spot_.at, spot_.to, text_))
    throw BuildError("The file has changed since it was read");
  MovePlaces(end);
  // The next element in the same parent directly follows this one.
  spot_.at = spot_.to = spot_.at + end;
  spot_.before.clear();
  spot_.after.clear();
  // current_ is still the parent here; Commit moves it to the new element afterwards. The position
  // is reused once the caller has moved back to the parent.
  spotIn_ = current_;
}

// Updates the positions of everything that follows the new elements.
void Document::MovePlaces(size_t end) {
  Tree& tree = parsed_.tree;
  // The growth of the file: 30 bytes written over 2 give 28.
  const uint64_t more = text_.size() - (spot_.to - spot_.at);
  bool hasFollowers = false;
  // The parent and its ancestors enclose the new text, so only their ends move. If none of them
  // has a later sibling, no older element follows the spot, and the loop over the whole tree can
  // be skipped.
  for (Index i = current_; i; i = tree[i].parent) {
    hasFollowers |= tree[i].next != 0;
    if (!tree[i].isFromEntity) tree[i].end += more;
  }
  // A parent without a separate end tag gets one with its first child, so its end is computed anew
  // from the written text.
  if (Element& parent = tree[current_]; parent.isEmptyTag) {
    parent.isEmptyTag = false;
    parent.end = spot_.at + end + spot_.parentEnd;
  }
  if (!hasFollowers) return;
  for (Index i = 1; i < built_; ++i) {
    // Elements that begin before the spot have been dealt with or don't move. Those from entities
    // have no position in this file.
    if (tree[i].begin < spot_.to || tree[i].isFromEntity) continue;
    tree[i].begin += more;
    tree[i].end += more;
  }
}

}  // namespace vlt::xml
