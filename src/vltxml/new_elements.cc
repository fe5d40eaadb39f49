#include "vltxml/new_elements.h"

#include <algorithm>
#include <array>
#include <optional>

#include "base/characters.h"
#include "base/encoding.h"

namespace vlt::xml {

// Names and texts
// ------------------------------------------------------------------------------------------------

namespace {

bool IsLetterOfName(char byte) {
  if (byte == '_' || byte == ':') return true;
  if (byte >= 0) return (byte | 32) >= 'a' && (byte | 32) <= 'z';
  const char32_t c = ToUnicode(byte);
  return c >= 0xC0 && c != 0xD7 && c != 0xF7 && c < 0x2000;
}

const auto kMayStandInName = [] {
  std::array<bool, 256> may;
  for (size_t i = 0; i < may.size(); ++i) {
    const char byte = static_cast<char>(i);
    may[i] = IsLetterOfName(byte) || IsDigit(byte) || byte == '-' || byte == '.' ||
             ToUnicode(byte) == 0xB7;
  }
  return may;
}();

}  // namespace

std::string FaultOfName(const Encoding& encoding, std::string_view name) {
  std::string written;  // the encoding may lack some letters
  const bool isName =
      !name.empty() && IsLetterOfName(name.front()) &&
      std::all_of(name.begin(), name.end(), [](char c) { return kMayStandInName[uint8_t(c)]; }) &&
      (IsPlainAscii(name) || encoding.Append(written, name));
  return isName ? "" : std::string(name) + " is no name for an element or attribute";
}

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
  Writer(const Spot& spot, const Encoding& encoding, Written& out)
      : spot_(spot), encoding_(encoding), out_(out) {}

  void Write(const NewElements& elements) {
    out_.text = spot_.before;
    out_.places.clear();
    Line();
    const NewElement& first = elements[0];
    const bool hasLines = first.value.empty() && !spot_.lineEnd.empty();
    if (elements.Size() == 1) {
      WriteAlone(first);
    } else {
      Open(first);
      encoding_.AppendText(out_.text, first.value, false);
      for (size_t i = 1; i < elements.Size(); ++i) {
        if (hasLines) Line(), Mark("  ");
        WriteAlone(elements[i]);
      }
      if (hasLines) Line();
      Close(first, 0);
    }
    out_.end = out_.text.size();
    out_.text += spot_.after;
  }

 private:
  void Mark(std::string_view ascii) {
    if (encoding_.UnitSize() == 1)
      out_.text += ascii;
    else
      encoding_.Append(out_.text, ascii);
  }
  void Name(std::string_view name) { encoding_.Append(out_.text, name); }
  void Line() {
    out_.text += spot_.lineEnd;
    out_.text += spot_.indent;
  }

  void WriteAlone(const NewElement& element) {
    Open(element);
    const size_t index = out_.places.size() - 1;
    if (!element.value.empty()) {
      encoding_.AppendText(out_.text, element.value, false);
      return Close(element, index);
    }
    out_.text.resize(out_.text.size() - encoding_.UnitSize());  // the >
    Mark("/>");
    out_.places[index].end = out_.text.size();
    out_.places[index].isEmptyTag = true;
  }

  void Open(const NewElement& element) {
    out_.places.push_back({out_.text.size(), 0, false});
    Mark("<");
    Name(element.name);
    for (const auto& [name, value] : element.attributes) {
      Mark(" ");
      Name(name);
      Mark("=\"");
      encoding_.AppendText(out_.text, value, true);
      Mark("\"");
    }
    Mark(">");
  }

  void Close(const NewElement& element, size_t index) {
    out_.places[index].end = out_.text.size();
    Mark("</");
    Name(element.name);
    Mark(">");
  }

  const Spot& spot_;
  const Encoding& encoding_;
  Written& out_;
};

}  // namespace

void Write(const NewElements& elements, const Spot& spot, const Encoding& encoding, Written& out) {
  Writer(spot, encoding, out).Write(elements);
}

// Finding the spot
// ------------------------------------------------------------------------------------------------

namespace {

// A document's text, unit by unit.
class Reader {
 public:
  Reader(const ReadBytes& read, const Encoding& encoding)
      : read_(read), encoding_(encoding), unit_(encoding.UnitSize()) {}

  char16_t UnitAt(uint64_t at) {
    if (at < begin_ || at + unit_ > begin_ + part_.size()) {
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

  // The blanks in front of a place; nothing when something else stands before it in its line.
  std::optional<std::string> Indent(uint64_t at) {
    const uint64_t begin = SkipBack(at, u" \t");
    if (begin && Before(begin) != '\n') return std::nullopt;
    return Between(begin, at);
  }

  // As the first lines have it.
  std::string LineEnd() {
    uint64_t at = 0;
    char16_t c;
    while ((c = UnitAt(at)) && c != '\n' && at < kPart) at += unit_;
    std::string line;
    if (c == '\n' && Before(at) == '\r') encoding_.AppendUnit(line, '\r');
    encoding_.AppendUnit(line, '\n');
    return line;
  }

  // Of the tag that begins there.
  std::string TagName(uint64_t at) {
    const uint64_t begin = at + unit_;
    uint64_t end = begin;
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

Spot FindSpot(const Tree& tree, Index parent, const ReadBytes& read, const Encoding& encoding) {
  const Element& above = tree[parent];
  Reader reader(read, encoding);
  Spot spot;
  spot.at = spot.to = above.end;
  if (above.hasText) return spot;

  const std::string parentIndent = reader.Indent(above.begin).value_or("");
  const Index neighbour = tree.LastChild(parent);
  std::optional<std::string> indent;
  if (neighbour && !tree[neighbour].isFromEntity) indent = reader.Indent(tree[neighbour].begin);
  spot.indent = indent.value_or(parentIndent);
  if (!indent) encoding.Append(spot.indent, "  ");
  spot.lineEnd = reader.LineEnd();

  if (above.isEmptyTag) {  // <a/> becomes <a> and </a>
    spot.at -= 2 * encoding.UnitSize();
    encoding.Append(spot.before, ">");
    spot.after = spot.lineEnd + parentIndent;
    spot.parentEnd = spot.after.size();
    encoding.Append(spot.after, "</");
    spot.after += reader.TagName(above.begin);
    encoding.Append(spot.after, ">");
    return spot;
  }
  // A last tag on a line of its own keeps that line, with the blanks before it.
  const uint64_t behindLast = reader.SkipBack(spot.at, u" \t\r\n");
  if (reader.Between(behindLast, spot.at).find('\n') != std::string::npos)
    spot.at = spot.to = behindLast;
  else
    spot.after = spot.lineEnd + parentIndent;
  return spot;
}

}  // namespace vlt::xml
