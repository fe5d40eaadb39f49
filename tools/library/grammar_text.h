// Reads library/grammar.md: the rules, and the forms of all statements, functions and system
// variables. The notation is told at the head of that file.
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
    Drop,    // the same, not kept in the code
    Byte,    // value: a byte that only the code has
    Number,  // literals and texts
    Name,    // value: slot
    Rest,
    Digits,
    Rule,  // name
    Look,  // one part: the next token must be one that it can begin with
    LookNot,
    NeedKind,  // value
    SetKind,
    Complete,
    Whole,
    NeedWhole,
    Fits,  // the rule in front must fit what stands before it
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
  int slot = 0;            // of its word
  bool isOperand = false;  // a function or a system variable
  bool isFunction = false;
};

// A heading and what stands under it, for the reference that is written from this file.
struct Entry {
  struct Piece {
    std::string text;  // as it stands in the file, with its line breaks
    bool isForm = false;
    std::string rule;  // the name of the rule, if it is one
    int form = -1;     // its place in Grammar::forms, if it is one of those
  };
  std::string heading;  // with its #
  std::vector<Piece> pieces;
};

struct Grammar {
  std::map<std::string, Rule> rules;
  std::vector<Form> forms;
  std::vector<Entry> entries;
};

Grammar ReadGrammar(std::string_view text, const std::vector<Word>& words);

}  // namespace vlt::library
