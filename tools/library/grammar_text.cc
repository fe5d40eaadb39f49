#include "grammar_text.h"

#include <algorithm>
#include <cstring>
#include <sstream>

#include "core/grammar.h"

namespace vlt::library {
namespace {

using grammar::SlotOf;

bool IsLower(char c) {
  return c >= 'a' && c <= 'z';
}

const std::map<std::string, Node> kTerminals = {
    {"numname", {Node::Token, SlotOf(Token::NumberName)}},
    {"strname", {Node::Token, SlotOf(Token::StringName)}},
    {"handle", {Node::Token, SlotOf(Token::Handle)}},
    {"numword", {Node::Name, SlotOf(Token::NumberName)}},
    {"strword", {Node::Name, SlotOf(Token::StringName)}},
    {"handleword", {Node::Name, SlotOf(Token::Handle)}},
    {"label", {Node::Token, SlotOf(Token::Label)}},
    {"linenumber", {Node::Token, SlotOf(Token::LineNumber)}},
    {"number", {Node::Number}},
    {"quoted", {Node::Token, SlotOf(Token::LitString)}},
    {"hex", {Node::Token, SlotOf(Token::LitHex)}},
    {"mnemonic", {Node::Token, SlotOf(Token::LitMnemonic)}},
    {"bracketed", {Node::Token, SlotOf(Token::LitText)}},
    {"text", {Node::Rest}},
    {"digits", {Node::Digits}},
    {"lineend", {Node::Token, SlotOf(Token::EndOfLine)}},
};

const std::map<std::string, Node> kTests = {
    {"?number", {Node::NeedKind, grammar::kNumber | grammar::kCompared}},
    {"?string", {Node::NeedKind, grammar::kString}},
    {"?fits", {Node::Fits}},
    {"?complete", {Node::Complete}},
    {"?elements", {Node::NeedWhole}},
    {"@elements", {Node::Whole}},
};

const std::map<std::string, int> kKinds = {
    {"number", grammar::kNumber}, {"string", grammar::kString}, {"either", grammar::kEither}};

// Parses a single form or rule.
class Parser {
 public:
  Parser(std::string_view text, const std::vector<Word>& words) : text_(text), words_(words) {}

  Node Parse() {
    Node node = Choice();
    Blanks();
    if (at_ < text_.size()) Wrong("is left over");
    return node;
  }

 private:
  [[noreturn]] void Wrong(const std::string& what) {
    Complain("grammar.md: " + std::string(text_) + "\n  '" + std::string(text_.substr(at_)) + "' " +
             what);
  }
  void Blanks() {
    while (at_ < text_.size() && text_[at_] == ' ') ++at_;
  }
  bool Accept(char c) {
    Blanks();
    if (at_ >= text_.size() || text_[at_] != c) return false;
    ++at_;
    return true;
  }

  Node Choice() {
    Node choice{Node::Choice};
    do {
      choice.parts.push_back(Sequence());
    } while (Accept('|'));
    return choice.parts.size() == 1 ? choice.parts[0] : choice;
  }

  Node Sequence() {
    Node sequence;
    for (Blanks(); at_ < text_.size() && !std::strchr("|>]}", text_[at_]); Blanks()) {
      if (text_.substr(at_).starts_with("->")) {
        at_ += 2;
        Blanks();
        sequence.parts.push_back({Node::SetKind, kKinds.at(LowerWord())});
        break;
      }
      sequence.parts.push_back(Element());
      // The check whether a value fits belongs to the rule that reads the value.
      if (sequence.parts.back().kind == Node::Fits) {
        sequence.parts.pop_back();
        sequence.parts.back() = {Node::Fits, 0, "", {sequence.parts.back()}};
      }
    }
    return sequence;
  }

  Node Group(Node::Kind kind, char close) {
    ++at_;
    Node group{kind, 0, "", {Choice()}};
    if (!Accept(close)) Wrong("lacks a closing mark");
    return kind == Node::Sequence ? group.parts[0] : group;
  }

  Node Element() {
    switch (text_[at_]) {
      case '[':
        return Group(Node::Optional, ']');
      case '{':
        return Group(Node::Repeat, '}');
      case '<':
        return Group(Node::Sequence, '>');
      case '~': {
        ++at_;
        Node word = LanguageWord();
        word.kind = Node::Drop;
        return word;
      }
      case '\\': {
        int value = 0;
        for (++at_; at_ < text_.size() && std::isdigit(text_[at_]); ++at_)
          value = value * 10 + text_[at_] - '0';
        return {Node::Byte, value};
      }
      case '&':
      case '!': {
        Node::Kind kind = text_[at_++] == '&' ? Node::Look : Node::LookNot;
        return {kind, 0, "", {Element()}};
      }
      case '?':
      case '@':
        if (at_ + 1 < text_.size() && IsLower(text_[at_ + 1])) {
          std::string name(1, text_[at_++]);
          auto test = kTests.find(name + LowerWord());
          if (test == kTests.end()) Wrong("follows an unknown test");
          return test->second;
        }
        return LanguageWord();
      default:
        break;
    }
    if (!IsLower(text_[at_])) return LanguageWord();
    std::string name = LowerWord();
    auto terminal = kTerminals.find(name);
    return terminal != kTerminals.end() ? terminal->second : Node{Node::Rule, 0, name};
  }

  std::string LowerWord() {
    size_t start = at_;
    while (at_ < text_.size() && IsLower(text_[at_])) ++at_;
    return std::string(text_.substr(start, at_ - start));
  }

  Node LanguageWord() {
    std::string_view rest = text_.substr(at_);
    if (rest[0] == '"') {
      size_t end = rest.find('"', 1);
      std::string_view inner = rest.substr(1, end - 1);
      at_ += end + 1;
      if (inner == "'") return {Node::Token, SlotOf(Token::Member)};
      const Word* word = LongestWord(words_, inner);
      if (!word || word->text != inner) Wrong("follows no word of the language");
      return {Node::Token, word->slot};
    }
    const Word* word = LongestWord(words_, rest);
    if (!word) Wrong("is no word of the language");
    at_ += word->text.size();
    return {Node::Token, word->slot};
  }

  std::string_view text_;
  const std::vector<Word>& words_;
  size_t at_ = 0;
};

class Reader {
 public:
  explicit Reader(const std::vector<Word>& words) : words_(words) {}

  Grammar Read(std::string_view text) {
    std::istringstream lines{std::string(text)};
    bool isExample = false;  // a program between ``` isn't a form
    for (std::string line; std::getline(lines, line);) {
      const bool isFence = line.starts_with("```");
      if (isExample || isFence) {
        grammar_.entries.back().pieces.push_back({line});
        isExample = isExample != isFence;
        continue;
      }
      if (line.starts_with("#")) {
        grammar_.entries.push_back({line, {}});
        continue;
      }
      auto& pieces = grammar_.entries.back().pieces;
      if (!line.starts_with("    ")) {
        pieces.push_back({line});
      } else if (line[4] == ' ') {
        // A line with a deeper indent continues the previous one.
        pieces.back().text += "\n" + line;
      } else {
        pieces.push_back({line, true});
      }
    }
    for (Entry& entry : grammar_.entries)
      for (Entry::Piece& piece : entry.pieces)
        if (piece.isForm) ReadPiece(piece);
    return std::move(grammar_);
  }

 private:
  // Reads a form or a rule. A rule begins with "name:" or, for a value, "name =".
  void ReadPiece(Entry::Piece& piece) {
    std::string text = piece.text.substr(4);
    std::replace(text.begin(), text.end(), '\n', ' ');
    size_t end = 0;
    while (end < text.size() && IsLower(text[end])) ++end;
    bool isValue = text.substr(end, 2) == " =";
    if (end == 0 || (!isValue && text[end] != ':')) {
      piece.form = static_cast<int>(grammar_.forms.size());
      grammar_.forms.push_back(ReadForm(text));
      return;
    }
    piece.rule = text.substr(0, end);
    std::string_view body = std::string_view(text).substr(end + (isValue ? 2 : 1));
    if (!grammar_.rules.emplace(piece.rule, Rule{isValue, Parser(body, words_).Parse()}).second)
      Complain("grammar.md: two rules " + piece.rule);
  }

  Form ReadForm(const std::string& text) {
    Form form;
    std::string body = text;
    std::string kind;
    if (size_t arrow = text.find(" -> "); arrow != std::string::npos) {
      form.isOperand = true;
      kind = text.substr(arrow + 4);
      body = text.substr(0, arrow);
    }
    // After a form that ends in "...", the next statement follows without a separator.
    bool open = body.ends_with("...");
    if (open) body.erase(body.size() - 3);

    form.body = Parser(body, words_).Parse();
    if (form.body.kind != Node::Sequence || form.body.parts[0].kind != Node::Token)
      Complain("grammar.md: a form must begin with a word: " + text);
    form.slot = form.body.parts[0].value;
    form.isFunction = std::any_of(words_.begin(), words_.end(), [&](const Word& word) {
      return word.slot == form.slot && word.kind == "function";
    });
    std::vector<Node>& parts = form.body.parts;
    if (form.isOperand) {
      // Every function accepts ERR= before its last parenthesis.
      if (parts.size() > 1 && parts.back() == Node{Node::Token, SlotOf(Token::CloseParen)})
        parts.back() = {Node::Rule, 0, "end"};
      if (kind != "name") parts.push_back({Node::SetKind, kKinds.at(kind)});
    } else if (!open) {
      parts.push_back({Node::Look, 0, "", {{Node::Rule, 0, "stop"}}});
    }
    return form;
  }

  const std::vector<Word>& words_;
  Grammar grammar_;
};

}  // namespace

Grammar ReadGrammar(std::string_view text, const std::vector<Word>& words) {
  return Reader(words).Read(text);
}

}  // namespace vlt::library
