// Field lists: what READ, WRITE, INPUT and PRINT name, and the lists that they bring in with IOL=
// or that a channel has of its own.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/code.h"
#include "core/interpreter.h"

namespace vlt {

class Channel;
struct Request;

// A list kept apart from the program that wrote it. Any program can use it: the names in it are
// then those of the program that runs.
class StoredFieldList {
 public:
  explicit StoredFieldList(std::string_view items);  // token code without an end

  std::string_view Items() const { return std::string_view(code_).substr(3, code_.size() - 4); }
  const std::string& Code() const { return code_; }  // a whole line: number 0, IOLIST, items, 255
  Cursor In(Interpreter& in);
  // The same with the indexes that the running program has for names in the list, always the same ones.
  struct Name {
    Kind kind;
    std::string name;
  };
  struct WithNames {
    Cursor items;
    const std::vector<uint32_t>& names;  // good until another program uses the list
  };
  WithNames In(Interpreter& in, const std::vector<Name>& names);

 private:
  struct Use {
    std::weak_ptr<Program> program;
    std::unique_ptr<Line> line;
    std::vector<uint32_t> indexes;
  };
  Use& UseIn(const std::shared_ptr<Program>& program);

  std::string code_;
  std::vector<Use> uses_;
};

// The items that a reference names: a line with an IOLIST, or a text that holds a compiled one.
// Error::Usage when there is none.
struct FoundFieldList {
  Cursor items;
  std::shared_ptr<StoredFieldList> text;  // what they stand in, when that is no line of the program
};
FoundFieldList LocateFieldList(Interpreter& in, Cursor& c);
// The token code of a list's items from there on, to be kept.
std::string_view ItemsFrom(const Cursor& c);

// Goes through the items of a statement's list and of all lists that it brings in. A statement
// without any item uses the list that IOL= names in its clause, or else the channel's own.
class FieldListWalk {
 public:
  // The cursor stands at the list's start, and behind it at the end.
  FieldListWalk(Interpreter& in, Cursor& c, Request& request);

  // Goes to the next item; false at the end. The caller takes the item itself, and what belongs to
  // it, from the cursor.
  bool Next() {
    // Most lists end with the statement, and in most of them one name follows the other.
    const uint8_t* item = c_.Code();
    if (!inItem_) {
      if (sawItem_ || !IsName(item)) return Advance();
      return sawItem_ = inItem_ = true;
    }
    if (outer_.empty() && c_.AtEnd()) {
      comma_ = false;
      return false;
    }
    if (!IsAt(item, Token::Comma) || !IsName(item + 1)) return Advance();
    c_.Move(item + 1);
    comma_ = true;
    return true;
  }
  // Behind the last item stood a comma.
  bool EndedWithComma() const { return comma_; }
  // The item in hand is the list's last one, and a comma stands behind it.
  bool AtLastComma() const;

  // Runs `each` with the cursor at the item: once, or for every element of an array or a range.
  template <typename Each>
  void ForEachElement(Each each) {
    const uint8_t* item = c_.Code();
    const int64_t count = NamesElements() ? ElementsNamed(in_, c_) : 0;
    if (count == 0) return each();
    const int64_t outerIndex = in_.elementIndex, outerCount = in_.elementCount;
    in_.elementCount = count;
    for (in_.elementIndex = 0; in_.elementIndex < count; ++in_.elementIndex) {
      c_.Move(item);
      each();
    }
    in_.elementIndex = outerIndex;
    in_.elementCount = outerCount;
  }

 private:
  struct Outer {
    Cursor cursor;
    int separator;
  };
  static bool IsName(const uint8_t* at) {
    return IsAt(at, Token::NumberName) || IsAt(at, Token::StringName);
  }
  // The item is an array or a range of one: {ALL} or { follows its name.
  bool NamesElements() const {
    if (!IsName(c_.Code())) return false;
    const uint8_t* behind = c_.Code() + 2 + c_.Code()[1];
    return behind < c_.InLine().End() &&
           (IsAt(behind, Token::All) || IsAt(behind, Token::OpenBrace));
  }
  bool Advance();
  bool AtLevelEnd() const;
  void Enter(Cursor list, std::shared_ptr<StoredFieldList> text = nullptr);
  std::shared_ptr<StoredFieldList> Qualified(const Cursor& list);

  Interpreter& in_;
  Cursor& c_;
  Request& request_;
  std::vector<Outer> outer_;
  size_t deepest_ = 9;                                  // lists within lists
  std::vector<std::shared_ptr<StoredFieldList>> held_;  // whatever others do with them meanwhile
  bool inItem_ = false;
  bool sawItem_ = false;
  bool comma_ = false;
};

}  // namespace vlt
