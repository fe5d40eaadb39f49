/*
 * Adds a new element to the text of an existing document without rewriting the rest.
 * FindInsertPosition reads the document around the parent and yields the bytes to replace, the
 * line end with indentation, and what the parent's tags still need. Write then turns the element
 * into text for that spot and stores its future offsets in the tree. WriteName prepares the markup
 * that Write looks up by name index, so it has to run first for the names in use.
 */
#include "vltxml/new_elements.h"

#include <algorithm>
#include <optional>

#include "base/characters.h"
#include "base/encoding.h"

namespace vlt::xml {

// Names and texts
// ------------------------------------------------------------------------------------------------

namespace {

// Setting bit 32 folds capitals onto small letters, and '@' and '[' still fall outside a to z.
// 0xD7 and 0xF7 are the multiplication and division signs, which XML bars from names.
bool IsLetterOfName(char byte) {
  if (byte == '_' || byte == ':') return true;
  if (byte >= 0) return (byte | 32) >= 'a' && (byte | 32) <= 'z';
  const char32_t c = ToUnicode(byte);
  return c >= 0xC0 && c != 0xD7 && c != 0xF7 && c < 0x200;
}

// A digit, '-', '.' or the middle dot 0xB7 may follow in a name but not begin it, so WriteName
// tests the first character separately.
bool MayStandInName(char byte) {
  return IsLetterOfName(byte) || IsDigit(byte) || byte == '-' || byte == '.' ||
         ToUnicode(byte) == 0xB7;
}

}  // namespace

// For "id" in a one-byte encoding this gives <id, </id> and id=" with a blank before it. All three
// are empty if the name is refused or the encoding can't take it.
WrittenName WriteName(const Encoding& encoding, std::string_view name) {
  std::string written;
  if (name.empty() || !IsLetterOfName(name.front()) || !std::ranges::all_of(name, MayStandInName) ||
      !encoding.Append(written, name))
    return {};
  // The markup passes through the encoding too, since "<" takes two bytes in UTF-16. `written` is
  // encoded already and is added as it is.
  const auto between = [&](std::string_view before, std::string_view behind) {
    std::string text;
    encoding.Append(text, before);
    text += written;
    encoding.Append(text, behind);
    return text;
  };
  return {between("<", ""), between("</", ">"), between(" ", "=\"")};
}

// Below the blank, XML 1.0 permits tab, line feed and carriage return alone.
std::string FaultOfText(std::string_view text) {
  if (IsPlainAscii(text)) return {};
  for (char c : text)
    if (c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r')
      return "A document can't hold the control character " + std::to_string(int{c});
  return {};
}

// Writing
// ------------------------------------------------------------------------------------------------

namespace {

class Writer {
 public:
  Writer(Tree& tree, const WrittenNames& names, const InsertPosition& spot,
         const Encoding& encoding, std::string& out)
      : tree_(tree), names_(names), spot_(spot), encoding_(encoding), out_(out) {}

  void Write(Element& element) {
    // Line breaks inside an element with a value would become part of its text, so its children
    // then follow directly. Children of children are not visited.
    const bool hasLines = !element.valueLength && !spot_.line.empty();
    Begin(element);
    for (Index child = element.firstChild; child; child = tree_[child].next) {
      // The blanks come before Begin, so that the child's stored offset is that of its "<".
      if (hasLines) out_ += spot_.line, Mark("  ");
      Begin(tree_[child]);
      End(tree_[child]);
    }
    if (hasLines && element.firstChild) out_ += spot_.line;
    End(element);
  }

 private:
  void Mark(std::string_view ascii) {
    if (encoding_.UnitSize() != 1) {
      encoding_.Append(out_, ascii);
    } else {
      for (char c : ascii) out_ += c;
    }
  }

  void Begin(Element& element) {
    // `out` already holds what precedes the element, so its size is the distance from spot.at.
    // With at = 100 and a line of 3 bytes, the element begins at 103.
    element.begin = spot_.at + out_.size();
    // Must be set before End, which writes no end tag for <a/>.
    element.isEmptyTag = !element.valueLength && !element.firstChild;
    out_ += names_[element.name].begin;
    for (const Attribute* a = element.attributes; a; a = a->Next()) {
      out_ += names_[a->name].attribute;
      encoding_.AppendText(out_, a->Value(), true);
      Mark("\"");
    }
    Mark(element.isEmptyTag ? "/>" : ">");
    encoding_.AppendText(out_, element.Value(), false);
  }

  void End(Element& element) {
    // The offset of the end tag or, for an empty tag, the one behind "/>". FindInsertPosition
    // relies on this meaning.
    element.end = spot_.at + out_.size();
    if (!element.isEmptyTag) out_ += names_[element.name].end;
  }

  Tree& tree_;
  const WrittenNames& names_;
  const InsertPosition& spot_;
  const Encoding& encoding_;
  std::string& out_;
};

}  // namespace

// Replaces what `out` held. The result counts from the start of `out`; add spot.at for the offset
// in the document.
size_t Write(Tree& tree, Index element, const WrittenNames& names, const InsertPosition& spot,
             const Encoding& encoding, std::string& out) {
  out = spot.before;
  out += spot.line;
  Writer(tree, names, spot, encoding, out).Write(tree[element]);
  const size_t end = out.size();
  out += spot.after;
  return end;
}

// Finding the spot
// ------------------------------------------------------------------------------------------------

namespace {

// Reads a document's text, code unit by code unit.
class Reader {
 public:
  Reader(const ReadBytes& read, const Encoding& encoding)
      : read_(read), encoding_(encoding), unit_(encoding.UnitSize()) {}

  char16_t UnitAt(uint64_t at) {
    if (at < begin_ || at + unit_ > begin_ + part_.size()) {
      // Starts up to 8 KB before the position, so that steps backwards don't read anew each time:
      // position 20000 loads from 11808.
      begin_ = at - std::min(at, kPart / 2);
      part_.resize(kPart);
      part_.resize(read_(begin_, part_.data(), part_.size()));
    }
    return encoding_.UnitAt(part_, at - begin_);
  }
  char16_t Before(uint64_t at) { return at ? UnitAt(at - unit_) : 0; }

  uint64_t SkipBack(uint64_t at, std::u16string_view skipped) {
    while (at && skipped.find(Before(at)) != skipped.npos) at -= unit_;
    return at;
  }

  std::string Between(uint64_t from, uint64_t to) {
    std::string text;
    for (; from < to; from += unit_) encoding_.AppendUnit(text, UnitAt(from));
    return text;
  }

  // Returns the blanks before a position, or nullopt if something else precedes it on its line.
  std::optional<std::string> Indent(uint64_t at) {
    const uint64_t begin = SkipBack(at, u" \t");
    // The start of the document counts as the start of a line.
    if (begin && Before(begin) != '\n') return std::nullopt;
    return Between(begin, at);
  }

  // Returns the line end of the first line.
  std::string LineEnd() {
    uint64_t at = 0;
    char16_t c;
    while ((c = UnitAt(at)) && c != '\n' && at < kPart) at += unit_;
    std::string line;
    // Keeps "\r\n" where the document uses it. A document without a line end near its start gets
    // "\n".
    if (c == '\n' && Before(at) == '\r') encoding_.AppendUnit(line, '\r');
    encoding_.AppendUnit(line, '\n');
    return line;
  }

  // Returns the name of the tag that begins there.
  std::string TagName(uint64_t at) {
    const uint64_t begin = at + unit_;
    uint64_t end = begin;
    // Stops at blanks and also at 0, so a tag that is cut off ends the loop.
    for (char16_t c; (c = UnitAt(end)) > ' ' && c != '/' && c != '>';) end += unit_;
    return Between(begin, end);
  }

 private:
  static constexpr uint64_t kPart = 1 << 14;

  const ReadBytes& read_;
  const Encoding& encoding_;
  const uint64_t unit_;
  std::string part_;  // of the document
  uint64_t begin_ = 0;
};

}  // namespace

// The new element becomes the last child. In <a>, line end, two blanks, <b/>, line end, </a>, the
// spot is directly behind <b/>, and the old line end stays before </a>.
InsertPosition FindInsertPosition(const Tree& tree, Index parent, const ReadBytes& read,
                                  const Encoding& encoding) {
  const Element& above = tree[parent];
  Reader reader(read, encoding);
  InsertPosition spot;
  spot.at = spot.to = above.end;
  if (above.hasText) return spot;

  const std::string parentIndent = reader.Indent(above.begin).value_or("");
  const Index neighbour = tree.LastChild(parent);
  std::optional<std::string> indent;
  // The stored position of an element from an entity isn't that of its own tag, so the blanks
  // there say nothing about its indentation.
  if (neighbour && !tree[neighbour].isFromEntity) indent = reader.Indent(tree[neighbour].begin);
  const std::string lineEnd = reader.LineEnd();
  // Without a neighbour that begins its line, the parent's indentation plus two blanks is used.
  spot.line = lineEnd + indent.value_or(parentIndent);
  if (!indent) encoding.Append(spot.line, "  ");

  if (above.isEmptyTag) {  // <a/> becomes <a> and </a>
    // Steps back over "/>", two code units, while spot.to stays behind it. For <a/> at offset 0,
    // bytes 2 to 4 are replaced.
    spot.at -= 2 * encoding.UnitSize();
    encoding.Append(spot.before, ">");
    spot.after = lineEnd + parentIndent;
    // Taken before "</" is added, so it points at the parent's new end tag.
    spot.parentEnd = spot.after.size();
    encoding.Append(spot.after, "</");
    spot.after += reader.TagName(above.begin);
    encoding.Append(spot.after, ">");
    return spot;
  }
  // An end tag on a line of its own keeps that line, with the blanks before it.
  const uint64_t behindLast = reader.SkipBack(spot.at, u" \t\r\n");
  // Searching bytes works in UTF-16 too, because the range holds nothing but blanks and line ends.
  if (reader.Between(behindLast, spot.at).find('\n') != std::string::npos)
    spot.at = spot.to = behindLast;
  else
    spot.after = lineEnd + parentIndent;
  return spot;
}

}  // namespace vlt::xml
