// Generates random lines from the grammar.
#pragma once

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "core/grammar.h"
#include "core/lexicon_file.h"
#include "core/token.h"
#include "library/grammar_text.h"

namespace vlt {

// Line starts a text with a number, and the other methods walk the grammar tree and append to it
// through Add. Write handles the structure, WriteRule and WriteToken the leaves, and Value
// replaces the expression rules by simpler random operands. They call each other recursively;
// depth_ is shared by all of them and keeps the result finite.
class LineWriter {
  using Node = library::Node;

 public:
  // `numbers` and `texts`: additional operands.
  explicit LineWriter(const std::vector<std::string>& numbers = {},
                      const std::vector<std::string>& texts = {}) {
    plainNumbers_.insert(plainNumbers_.end(), numbers.begin(), numbers.end());
    plainTexts_.insert(plainTexts_.end(), texts.begin(), texts.end());
    // Forms that aren't operands are statements. An operand is sorted by the kind that its last
    // part sets; one that doesn't end in such a part is left out. Every operand form must have at
    // least one part.
    for (const library::Form& form : grammar_.forms) {
      if (!form.isOperand)
        statements_.push_back(&form);
      else if (form.body.parts.back().kind == Node::SetKind)
        (form.body.parts.back().value & grammar::kNumber ? numbers_ : texts_).push_back(&form);
    }
  }

  size_t Forms() const { return statements_.size(); }
  // `form` must be below Forms(). One line in three gets a second statement. The generator runs on
  // between calls, so the same form gives a different line each time.
  std::string Line(size_t form) {
    text_ = std::to_string(1 + random_() % 9999) + " ";
    depth_ = 0;
    Statement(*statements_[form]);
    if (Chance(3)) {
      Add("; ");
      Statement(*Any(statements_));
    }
    return text_;
  }

 private:
  static constexpr int kDeepest = 12;

  // At the depth limit the answer is no, whatever n is: options are omitted, repeats end, and
  // values become plain operands. This is what ends the recursion.
  bool Chance(unsigned n) { return depth_ < kDeepest && random_() % n == 0; }
  // The list must not be empty. The result refers into the list, so with a temporary list it must
  // be used within the same statement.
  template <class T>
  const T& Any(const std::vector<T>& choices) {
    return choices[random_() % choices.size()];
  }

  // Words and names need a blank between them.
  void Add(std::string_view piece) {
    auto isName = [](char c) { return isalnum(static_cast<unsigned char>(c)) || c == '_'; };
    // Signs that can continue a name count as well: without the blank, ".5" behind a name would
    // become part of it. The last character of text_ can be read because Line has put the number
    // there first.
    bool sticks = !piece.empty() && (isName(piece[0]) || std::strchr("$%.'", piece[0]));
    if (sticks && isName(text_.back())) text_ += ' ';
    text_ += piece;
  }

  void Statement(const library::Form& form) {
    Write(form.body);
    // A form that ends in a look-ahead is complete.
    if (form.body.parts.back().kind == Node::Look) return;
    Add(" ");  // the statement is open: another one follows
    if (depth_ < kDeepest)
      Write(Any(statements_)->body);
    else
      Add("A=1");
  }

  void Value(bool isText) {
    ++depth_;
    // One value in four is a function or another operand form. Of the remaining numbers, one in
    // five is put in parentheses. Everything else is a plain operand.
    if (Chance(4)) {
      Write(Any(isText ? texts_ : numbers_)->body);
    } else if (Chance(5) && !isText) {
      Add("(");
      Value(false);
      Add(")");
    } else {
      Add(Any(isText ? plainTexts_ : plainNumbers_));
    }
    if (Chance(6)) {
      // Texts are joined by "+" alone and continue with another text, so the kind of the whole
      // expression stays the same.
      Add(isText ? "+" : Any(std::vector<std::string>{"+", "*", "|", "<>", " AND "}));
      Value(isText);
    }
    --depth_;
  }

  void Write(const Node& node) {
    ++depth_;
    switch (node.kind) {
      case Node::Sequence:
      // A test for fitting has no text of its own, but its parts are written like a sequence.
      case Node::Fits:
        for (const Node& part : node.parts) Write(part);
        break;
      case Node::Choice:
        Write(Any(node.parts));
        break;
      // An option is written half of the time, and a repeat goes on with a chance of one in three,
      // so it is often empty.
      case Node::Optional:
        if (Chance(2)) Write(node.parts[0]);
        break;
      case Node::Repeat:
        while (Chance(3)) Write(node.parts[0]);
        break;
      case Node::Token:
      case Node::Drop:
      case Node::Name:
        WriteToken(static_cast<uint16_t>(node.value));
        break;
      case Node::Number:
        Add("7");
        break;
      case Node::Rest:
        Add(" a remark");
        break;
      case Node::Digits:
        Add(" 4142");
        break;
      case Node::Rule:
        WriteRule(node.name);
        break;
      default:
        break;  // tests and marks, which have no text
    }
    --depth_;
  }

  // The expression rules are caught before the grammar is searched; following them would build
  // ever deeper operands. "expr" and "operand" become a text or a number at random. A rule that
  // isn't found writes nothing.
  void WriteRule(const std::string& name) {
    if (name == "numexpr" || name == "strexpr" || name == "expr" || name == "operand")
      Value(name == "strexpr" || (name != "numexpr" && Chance(2)));
    else if (name == "function" || name == "sysvar")
      Write(Any(numbers_)->body);
    else if (name == "wordstatement")
      Write(Any(statements_)->body);
    else if (auto rule = grammar_.rules.find(name); rule != grammar_.rules.end())
      Write(rule->second.body);
  }

  void WriteToken(uint16_t slot) {
    switch (static_cast<Token>(slot)) {
      case Token::NumberName:
        return Add(Any(std::vector<std::string>{"A", "N%", "CUST.NO"}));
      case Token::StringName:
        return Add(Any(std::vector<std::string>{"A$", "CUST$"}));
      case Token::Handle:
        return Add("H'");
      case Token::Label:
        return Add("LOOP");
      case Token::LineNumber:
        return Add("0100");
      case Token::LitString:
        return Add("\"text\"");
      case Token::LitHex:
        return Add("$41$");
      case Token::LitMnemonic:
        return Add("'CS'");
      case Token::LitText:
        return Add("[text]");
      case Token::EndOfLine:
        return;
      default:
        // The remaining slots are words of the language. Several words can share a slot; the first
        // one is used. A slot without a word adds no text.
        for (const library::Word& word : words_)
          if (word.slot == slot) return Add(word.text);
    }
  }

  // The words must be declared before the grammar, whose initialiser reads them. The form pointers
  // below refer into the grammar, which is const and therefore keeps its forms in place.
  const std::vector<library::Word> words_ = library::ReadWords(ProjectFile("library/keywords.tsv"));
  const library::Grammar grammar_ = library::ReadGrammar(ProjectFile("library/grammar.md"), words_);
  std::vector<const library::Form*> statements_, numbers_, texts_;
  // These include names that begin with a statement word, such as PRINTER, and 65536, the first
  // whole number that two bytes can't hold.
  std::vector<std::string> plainNumbers_ = {"0",  "12.50", ".5",      "1E3",     "65536", "A",
                                            "N%", "%G",    "CUST.NO", "PRINTER", "B[1,2]"};
  std::vector<std::string> plainTexts_ = {"\"a\"\"b\"", "\"\"",   "$0D0A$", "'CS'",
                                          "A$",         "PRINT$", "B$[1]",  "A$(2,3)"};
  std::mt19937 random_{1};
  std::string text_;
  int depth_ = 0;
};

}  // namespace vlt
