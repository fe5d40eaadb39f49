// READ_DATA and RESTORE: the values of the program's DATA lines.
#include <algorithm>

#include "base/characters.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/kinds/kinds.h"
#include "channels/saved_positions.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/first_statement.h"
#include "core/uncompiled_lines.h"

namespace vlt {
namespace {

class DataLinesChannel : public Channel {
 public:
  explicit DataLinesChannel(Interpreter& i) : Channel(i, kSerialKind) { number = kDataLines; }
  void MarkPosition() override { noted_ = in.level->data; }
  PositionRestorer SavePosition(bool) override {
    return [this, place = noted_] {
      if (in.level->data.restored == place.restored) in.level->data = place;
    };
  }

 private:
  DataPlace noted_;
};

// Returns the items of a line that begins with DATA, or null for any other line.
const uint8_t* DataItems(const Line& line) {
  const uint8_t* statement = FirstStatement(line);
  return IsAt(statement, Token::Data) ? statement + 1 : nullptr;
}

// Puts the cursor on the next item, or returns false if there is none. Items are counted, since lines may have been
// added or removed since the last one.
bool NextItem(Interpreter& in, DataPlace& place, Cursor& item) {
  for (;; place = {place.line + 1, 0, place.restored}) {
    Line& line = in.level->program->LineAt(place.line);
    if (line.Number() == kEndLine) return false;
    if (line.Number() != place.line) place = {line.Number(), 0, place.restored};
    const uint8_t* at = DataItems(line);
    if (!at) {
      // The values of this line would be missing, and the program would take those after it for them.
      if (BeginsLike(in, line, Token::Data)) RaiseUnreadable(in, line);
      continue;
    }
    for (int i = 0; i < place.taken && !EndsStatement(*at); ++i) {
      at = SkipExpression(at, line.End());
      if (IsAt(at, Token::Comma)) ++at;
    }
    item = Cursor(in, line, at);
    if (!item.AtEnd()) return true;
  }
}

std::optional<Value> TakeItem(Interpreter& in) {
  PositionsOf(in).Moves(in, DataLines(in));
  Cursor item(in, *in.step->line, in.step->code);
  if (!NextItem(in, in.level->data, item)) return std::nullopt;
  Value value = item.Any();
  ++in.level->data.taken;  // a function in it may have read others
  return value;
}

// READ_DATA FROM text TO list: reads the fields of a string.
void ReadFromText(Interpreter& in, Cursor& c, Request& request) {
  std::string_view text = in.scratch.Copy(c.Text());
  if (c.Accept(Token::OptSep)) request.separator = ReadSeparator(c);
  c.Expect(Token::To);
  request.channel = nullptr;  // its own list is not meant here
  AssignFields(in, c, request, text);
}

void ReadDataStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::ReadData)) return;
  Request& request = CurrentRequest(in);
  if (c.Accept(Token::WordFrom)) return ReadFromText(in, c, request);
  request.channel = nullptr;
  FieldListWalk walk(in, c, request);
  bool atEnd = false;
  while (walk.Next()) {
    const bool skipped = c.Accept(Token::Star);
    walk.ForEachElement([&] {
      if (atEnd) return;
      Place place;
      if (!skipped) place = c.Target();
      std::optional<Value> value = TakeItem(in);
      atEnd = !value;
      if (value && !skipped) StoreField(in, c, place, *value);
    });
    if (atEnd) return EndAt(in, Answer::kEnd);
  }
}

void RestoreStatement(Interpreter& in, Cursor& c) {
  in.level->data = {.restored = in.level->data.restored + 1};
  if (!c.AtEnd()) in.level->data.line = c.LineOnly().number;
}

}  // namespace

Channel& DataLines(Interpreter& in) {
  std::unique_ptr<Channel>& lines = StateOf(in).dataLines;
  if (!lines) lines = std::make_unique<DataLinesChannel>(in);
  // Each program that has been called reads its own DATA lines. Other channels have small serials.
  lines->serial = reinterpret_cast<uintptr_t>(in.level.get());
  return *lines;
}

void RenumberDataPlace(Interpreter& in, const std::function<int(int)>& numberOf) {
  for (Level* level = in.level.get(); level; level = level->caller.get())
    if (level->program == in.level->program && level->data.line)
      level->data.line = numberOf(level->data.line);
}

void RegisterDataStatements(Interpreter& in) {
  in.handlers.Set(Token::ReadData, ReadDataStatement);
  in.handlers.Set(Token::Restore, RestoreStatement);
}

}  // namespace vlt
