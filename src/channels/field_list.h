// Field lists: the items of READ, WRITE, INPUT and PRINT, and the lists that IOL= includes or that a channel has of its
// own.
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

// A list that is stored apart from the program that wrote it. Any program can use it: the names in it are then those of
// the running program.
class StoredFieldList {
 public:
  explicit StoredFieldList(std::string_view items);  // token code without an end

  std::string_view Items() const { return std::string_view(code_).substr(3, code_.size() - 4); }
  const std::string& Code() const { return code_; }  // a whole line: number 0, IOLIST, items, 255
  Cursor In(Interpreter& in);
  // Does the same, and returns the indexes that these names of the list have in the running program.
  // Requires: all calls for a list pass the same names.
  struct Name {
    Kind kind;
    std::string name;
  };
  struct WithNames {
    Cursor items;
    const std::vector<uint32_t>& names;  // valid until another program uses the list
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

// The items that a reference names: a line with an IOLIST, or a string that holds a compiled one. LocateFieldList
// raises Error::Usage if there is none.
struct FoundFieldList {
  Cursor items;
  std::shared_ptr<StoredFieldList> text;  // the list that has them, unless that is a program line
};
FoundFieldList LocateFieldList(Interpreter& in, Cursor& c);
// Returns the token code of a list's items from the cursor on, to be stored.
std::string_view ItemsFrom(const Cursor& c);

// Iterates over the items of a statement's list and of all lists that it includes. A statement without any item uses
// the list that IOL= names in its clause, or else the channel's own.
class FieldListWalk {
 public:
  // Requires: the cursor is at the start of the list. In the end, it is after the list.
  FieldListWalk(Interpreter& in, Cursor& c, Request& request);

  // Goes to the next item. Returns false at the end. The caller takes the item, and what belongs to it, from the
  // cursor.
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
  // Returns true if a comma followed the last item.
  bool EndedWithComma() const { return comma_; }
  // Returns true if the current item is the list's last one, and a comma follows it.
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
  // Returns true if the item is an array or a range of one: {ALL} or { follows its name.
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
  std::vector<std::shared_ptr<StoredFieldList>> held_;  // in use here, whatever others do with them
  bool inItem_ = false;
  bool sawItem_ = false;
  bool comma_ = false;
};

}  // namespace vlt
