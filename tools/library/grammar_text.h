// Parses library/grammar.md: the rules, and the forms of all statements, functions and system
// variables. The beginning of that file describes the notation.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "words.h"

namespace vlt::library {

struct Node {
  enum Kind {
    Sequence,
    Choice,
    Optional,
    Repeat,
    Token,   // value: its slot
    Drop,    // the same, but not stored in the token code
    Byte,    // value: a byte that only the token code contains
    Number,  // number and string literals
    Name,    // value: slot
    Rest,
    Digits,
    Rule,  // name
    Look,  // one part: the next token must be one with which it can begin
    LookNot,
    NeedKind,  // value
    SetKind,
    Complete,
    Whole,
    NeedWhole,
    Fits,  // the preceding rule must fit what comes before it
  };
  Kind kind = Sequence;
  int value = 0;
  std::string name;
  std::vector<Node> parts;

  bool operator==(const Node&) const = default;
};

struct Rule {
  bool isValue = false;
  Node body;
};

struct Form {
  Node body;
  int slot = 0;            // that of its word
  bool isOperand = false;  // a function or a system variable
  bool isFunction = false;
};

// A heading and the text under it, for the reference, which is generated from this file.
struct Entry {
  struct Piece {
    std::string text;  // as in the file, with its line breaks
    bool isForm = false;
    std::string rule;  // if it is a rule: its name
    int form = -1;     // if it is a form: its index in Grammar::forms; otherwise -1
  };
  std::string heading;  // including its #
  std::vector<Piece> pieces;
};

struct Grammar {
  std::map<std::string, Rule> rules;
  std::vector<Form> forms;
  std::vector<Entry> entries;
};

Grammar ReadGrammar(std::string_view text, const std::vector<Word>& words);

}  // namespace vlt::library
