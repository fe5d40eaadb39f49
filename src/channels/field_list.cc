/*
 * Walks the items of a field list as if the lists that it includes were written out in place.
 * FieldListWalk moves the caller's cursor: entering a list puts the old cursor and separator on
 * outer_, and the end of that list brings both back. Lists that are not program lines become a
 * StoredFieldList. These are shared through two caches in the interpreter's state, and held_ keeps
 * a walk's own lists alive when a cache is emptied.
 */
#include "channels/field_list.h"

#include <algorithm>

#include "channels/channel.h"
#include "channels/field_format.h"
#include "channels/record_template.h"
#include "channels/state.h"
#include "core/first_statement.h"

namespace vlt {
namespace {

constexpr size_t kRememberedTexts = 32;

// Returns a stored list of these items. The same strings are used again and again, so their lists are kept for a while.
std::shared_ptr<StoredFieldList> ListOf(Interpreter& in, std::string_view items) {
  auto& lists = StateOf(in).textLists;
  auto found = std::find_if(lists.begin(), lists.end(),
                            [&](const auto& list) { return list->Items() == items; });
  if (found == lists.end()) {
    // The 33rd different list empties the cache first. `found` is set anew afterwards, since
    // clear() makes the old iterator invalid.
    if (lists.size() >= kRememberedTexts) lists.clear();
    found = lists.insert(lists.end(), std::make_shared<StoredFieldList>(items));
  }
  return *found;
}

// Takes a compiled line as text: two bytes that are not looked at, the IOLIST token, the items,
// 255. A text of 10 bytes has 6 bytes of items, from position 3.
FoundFieldList ListInText(Interpreter& in, std::string_view text) {
  constexpr uint8_t kIolist = static_cast<uint8_t>(Token::Iolist);
  if (text.size() < 4 || static_cast<uint8_t>(text[2]) != kIolist || text.back() != '\xFF')
    RaiseError(in, Error::Usage);
  const std::shared_ptr<StoredFieldList> list = ListOf(in, text.substr(3, text.size() - 4));
  return {list->In(in), list};
}

// Returns the list for a statement without items: that of its clause, or else the channel's own.
std::shared_ptr<StoredFieldList> ListBesideItems(Interpreter& in, const Request& request) {
  if (request.open.layout == OpenOptions::Layout::kGiven)
    return ListOf(in, request.open.layoutItems);
  return request.channel ? request.channel->fieldList : nullptr;
}

}  // namespace

// The zeros are single characters here, since a C string would end at the first one.
StoredFieldList::StoredFieldList(std::string_view items)
    : code_({'\0', '\0', static_cast<char>(Token::Iolist)}) {
  code_.append(items).push_back('\xFF');
}

// Finds or builds the line for a program. The address alone is not enough, as a new program may
// lie where a deleted one was. Adding a use can move the others, so a Use& is good until the next
// call; the lines stay in place behind their unique_ptr.
StoredFieldList::Use& StoredFieldList::UseIn(const std::shared_ptr<Program>& program) {
  for (Use& use : uses_)
    if (use.line->program == program.get() && !use.program.expired()) return use;
  std::erase_if(uses_, [](const Use& use) { return use.program.expired(); });
  return uses_.emplace_back(Use{program, std::make_unique<Line>(code_, program.get()), {}});
}

Cursor StoredFieldList::In(Interpreter& in) {
  Line& line = *UseIn(in.level->program).line;
  return Cursor(in, line, line.FirstToken() + 1);
}

StoredFieldList::WithNames StoredFieldList::In(Interpreter& in, const std::vector<Name>& names) {
  Use& use = UseIn(in.level->program);
  if (use.indexes.size() != names.size()) {
    use.indexes.clear();
    for (const Name& name : names)
      use.indexes.push_back(in.level->program->names.Index(name.kind, name.name));
    RefreshCells(in);
  }
  return {Cursor(in, *use.line, use.line->FirstToken() + 1), use.indexes};
}

FoundFieldList LocateFieldList(Interpreter& in, Cursor& c) {
  if (!c.At(Token::LineNumber) && !c.At(Token::Label)) return ListInText(in, c.Text());
  // The line is sought in the program that holds the reference, which need not be the running one.
  Line& line = c.InLine().program->LineAt(c.LineOnly().number);
  const uint8_t* statement = FirstStatement(line);
  if (!IsAt(statement, Token::Iolist))
    RaiseErrorWithHint(in, Error::Usage, "The line that IOL= names must begin with IOLIST");
  return {Cursor(in, line, statement + 1), nullptr};
}

std::string_view ItemsFrom(const Cursor& c) {
  const uint8_t* end = SkipStatement(c.Code(), c.InLine().End());
  return {reinterpret_cast<const char*>(c.Code()), static_cast<size_t>(end - c.Code())};
}

FieldListWalk::FieldListWalk(Interpreter& in, Cursor& c, Request& request)
    : in_(in), c_(c), request_(request) {
  if (request.recordName.empty() || AtLevelEnd()) return;
  // REC= changes the statement's own list too, so that is entered like an included one. c_ must be
  // behind the items first, as Enter stores it as the place to return to. The extra level is added
  // to deepest_.
  Cursor list = c_;
  c_.Move(c_.Code() + ItemsFrom(c_).size());
  ++deepest_;
  Enter(list);
}

// A word such as FROM may follow a list.
bool FieldListWalk::AtLevelEnd() const {
  constexpr uint8_t kWords = 251;  // the first byte of their tokens
  return c_.AtEnd() || c_.At(Token::OptRec) || *c_.Code() == kWords;
}

bool FieldListWalk::AtLastComma() const {
  if (!c_.At(Token::Comma)) return false;
  Cursor behind = c_;
  behind.Take();
  return behind.AtEnd() && std::all_of(outer_.begin(), outer_.end(),
                                       [](const Outer& outer) { return outer.cursor.AtEnd(); });
}

void FieldListWalk::Enter(Cursor list, std::shared_ptr<StoredFieldList> text) {
  if (!request_.recordName.empty()) {
    text = Qualified(list);
    list = text->In(in_);
  }
  if (text) held_.push_back(std::move(text));
  // A separator that is set within the list thus lasts until the list's end.
  outer_.push_back({c_, request_.separator});
  c_ = list;
}

// REC=: returns the list with the record's name before its variables.
std::shared_ptr<StoredFieldList> FieldListWalk::Qualified(const Cursor& list) {
  std::string_view items = ItemsFrom(list);
  std::string key(request_.recordName);
  // The zero byte keeps AB with C apart from A with BC.
  key.append(1, '\0').append(items);
  auto& lists = StateOf(in_).qualifiedLists;
  auto found = lists.find(key);
  if (found == lists.end()) {
    if (lists.size() >= kRememberedTexts) lists.clear();
    auto made = std::make_shared<StoredFieldList>(QualifiedItems(items, request_.recordName));
    found = lists.emplace(std::move(key), std::move(made)).first;
  }
  return found->second;
}

bool FieldListWalk::Advance() {
  if (inItem_) {
    if (c_.Accept(Token::Colon)) c_.Skip();  // a mask that the item had no use for
    c_.ErrClause();
    comma_ = c_.Accept(Token::Comma);
    if (!comma_ && !AtLevelEnd())
      RaiseErrorWithHint(in_, Error::FieldList,
                         "The list can only contain variables; put DOM= and END= in the "
                         "parentheses: READ (1,END=DONE)A$");
    inItem_ = false;
  }
  for (;;) {
    if (AtLevelEnd()) {
      if (outer_.empty()) {
        if (sawItem_) return false;
        const std::shared_ptr<StoredFieldList> list = ListBesideItems(in_, request_);
        if (!list) return false;
        // Set before the list is entered: if that is empty too, the next round ends the walk and
        // does not enter it again.
        sawItem_ = true;
        Enter(list->In(in_), list);
        continue;
      }
      c_ = outer_.back().cursor;
      request_.separator = outer_.back().separator;
      outer_.pop_back();
      if (c_.Accept(Token::Comma)) comma_ = true;
      continue;
    }
    sawItem_ = true;
    if (c_.At(Token::VarSep) && IsAt(c_.Code() + 2, Token::Equal)) {
      c_.Take();
      c_.Take();
      request_.separator = ReadSeparator(c_);
      c_.Accept(Token::Comma);
    } else if (c_.Accept(Token::Iol)) {
      // This also stops a list that includes itself.
      if (outer_.size() >= deepest_) RaiseError(in_, Error::Option);
      FoundFieldList list = LocateFieldList(in_, c_);
      // The comma before IOL= must not count as a final one if the list is empty.
      comma_ = false;
      Enter(list.items, list.text);
    } else {
      inItem_ = true;
      return true;
    }
  }
}

}  // namespace vlt
