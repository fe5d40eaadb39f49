/*
 * Keeps program lines sorted by number and closed by an end line, so that binary search finds a
 * line or its place. Edits that take effect go through Changed, which starts a new edition and
 * clears the links between prepared steps. The label index is rebuilt when a lookup finds it older
 * than the edition. Lines taken out by an edit stay alive in retired_ until ForgetRetiredLines,
 * which must wait until nothing runs.
 */
#include "core/program.h"

#include <algorithm>

#include "base/characters.h"
#include "core/code.h"
#include "core/executed_text.h"
#include "core/first_statement.h"
#include "core/step.h"

namespace vlt {
namespace {

const std::string kEndCode = {'\xFD', '\xE8', '\xA6', '\xFF'};  // 65000 END

bool LessNumber(const std::shared_ptr<Line>& line, int number) {
  return line->Number() < number;
}

}  // namespace

Line::Line(std::string c, Program* p) : code(std::move(c)), program(p) {}
Line::~Line() = default;

// The key joins the kind and the name in capitals, so "Total" and "TOTAL" of one kind share an
// index. The entry keeps the spelling that came first.
uint32_t NameTable::Index(Kind kind, std::string_view name) {
  std::string key(1, static_cast<char>(kind));
  for (char c : name) key += Capital(c);
  auto [at, isNew] = indexes_.try_emplace(std::move(key), static_cast<uint32_t>(entries_.size()));
  if (isNew) entries_.push_back({kind, std::string(name)});
  return at->second;
}

Program::Program() {
  lines_.push_back(std::make_shared<Line>(kEndCode, this));
}
Program::~Program() = default;

size_t Program::IndexAt(int number) const {
  size_t index =
      std::lower_bound(lines_.begin(), lines_.end(), number, LessNumber) - lines_.begin();
  return std::min(index, lines_.size() - 1);
}

Line* Program::FindExactly(int number) const {
  Line& line = LineAt(number);
  return line.Number() == number ? &line : nullptr;
}

Line& Program::After(const Line& line) const {
  // A removed line that is still running continues with the line that now follows its number.
  return LineAt(std::min(line.Number() + 1, kEndLine));
}

namespace {

// Returns the label of a line that didn't compile. Its text is stored after a 0. The error in it is
// reported when the program reaches the line, not when its label is looked up.
std::string LabelOfText(const Line& line) {
  if (line.code[2] != 0) return {};
  std::string label;
  // Stops before the closing 255. "Start: X" gives START, but "A B: X" gives nothing, as the space
  // comes before the colon.
  for (size_t at = 3; at + 1 < line.code.size(); ++at) {
    const char c = Capital(line.code[at]);
    if (c == ':') return label;
    if (!IsNameCharacter(c)) break;
    label += c;
  }
  return {};
}

}  // namespace

bool EndsWithJump(const Line& line) {
  const uint8_t* const end = line.End();
  Token last = Token::None;
  bool begins = true;
  for (const uint8_t* at = FirstStatement(line); !EndsLine(at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    // The jump may depend on the condition, so execution can still go past this line.
    if (token == Token::If || token == Token::Else) return false;
    // Tokens inside a statement don't count. A closing brace replaces a jump within the braces, so
    // the line then doesn't count as ending with one.
    if (begins || token == Token::CloseBrace || token == Token::With)
      last = token;  // END WITH doesn't jump
    begins = token == Token::Separator;
  }
  switch (last) {
    case Token::Break:
    case Token::Continue:
    case Token::End:
    case Token::Exit:
    case Token::ExitTo:
    case Token::Goto:
    case Token::Return:
    case Token::Stop:
      return true;
    default:
      return false;
  }
}

std::string_view UnreadableText(const Line& line) {
  if (line.code.size() < 4 || line.code[2] != 0) return {};
  return std::string_view(line.code).substr(3, line.code.size() - 4);
}

std::string_view UnreadableStatement(const Line& line) {
  const std::string_view text = UnreadableText(line);
  if (text.empty()) return {};
  const size_t label = LabelOfText(line).size();
  // The label has as many characters as its source text, so one more skips the colon.
  return TrimLeft(text.substr(label == 0 ? 0 : label + 1));
}

Line* Program::FindLabel(std::string_view label, int after) const {
  // The map holds indexes into lines_, which are valid only in the edition that built it. The
  // editions start at 0 and 1, so the first call builds it.
  if (labelsEdition_ != edition_) {
    labels_.clear();
    for (size_t i = 0; i < lines_.size(); ++i) {
      const Line& line = *lines_[i];
      if (IsAt(line.FirstToken(), Token::Label))
        labels_[std::string(NameAt(line.FirstToken() + 1, line.End()))].push_back(i);
      else if (std::string label = LabelOfText(line); !label.empty())
        labels_[label].push_back(i);
    }
    labelsEdition_ = edition_;
  }
  const auto found = labels_.find(label);
  if (found == labels_.end()) return nullptr;
  for (const size_t line : found->second)
    if (lines_[line]->Number() > after) return lines_[line].get();
  return lines_[found->second.front()].get();
}

bool Program::Store(std::string code) {
  auto line = std::make_shared<Line>(std::move(code), this);
  int number = line->Number();
  // Thanks to the end line, this finds an element for numbers up to 65000, so it can be
  // dereferenced.
  auto at = std::lower_bound(lines_.begin(), lines_.end(), number, LessNumber);
  bool exists = (*at)->Number() == number;
  // Two bytes of number and the 255, with no tokens between them.
  bool isDelete = line->code.size() == 3;
  if (!exists && isDelete) return false;
  if (exists) retired_.push_back(*at);
  if (isDelete)
    lines_.erase(at);
  else if (exists)
    *at = std::move(line);
  else
    lines_.insert(at, std::move(line));
  Changed();
  return true;
}

void Program::Erase(size_t first, size_t last) {
  // Clamping keeps the end line out of the range.
  last = std::min(last, lines_.size() - 1);
  if (first >= last) return;
  retired_.insert(retired_.end(), lines_.begin() + first, lines_.begin() + last);
  lines_.erase(lines_.begin() + first, lines_.begin() + last);
  Changed();
}

// The codes must be in ascending order: they aren't sorted here, and lookups depend on it.
void Program::Replace(std::vector<std::string> codes) {
  retired_.insert(retired_.end(), lines_.begin(), lines_.end());
  lines_.clear();
  for (std::string& code : codes) lines_.push_back(std::make_shared<Line>(std::move(code), this));
  if (lines_.empty() || lines_.back()->Number() != kEndLine)
    lines_.push_back(std::make_shared<Line>(kEndCode, this));
  Changed();
}

size_t Program::Size() const {
  size_t size = 0;
  for (const auto& line : lines_)
    if (line->Number() != kEndLine) size += line->code.size() + 4;
  return size;
}

void Program::StepsAreLinked(Line& line, PreparedLine& prepared) {
  // Typed lines and strings of EXECUTE have no links to other lines, and are destroyed without
  // notice.
  if (prepared.isLinked || line.Number() == 0) return;
  prepared.isLinked = true;
  linked_.push_back(&prepared);
}

void Program::ClearLinks() {
  for (PreparedLine* prepared : linked_) {
    prepared->isLinked = false;
    for (const auto& step : prepared->steps)
      if (step) step->next = nullptr;
  }
  linked_.clear();
}

void Program::ForgetPlaces() {
  ++edition_;
  ClearLinks();
}

void Program::ForgetRetiredLines() {
  // Links are cleared before the lines are destroyed, because linked_ can point to their prepared
  // steps.
  if (retired_.empty()) return;
  ClearLinks();
  retired_.clear();
}

void Program::Changed() {
  ForgetPlaces();
  changed = true;
}

}  // namespace vlt
