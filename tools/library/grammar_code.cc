#include "grammar_code.h"

#include <algorithm>
#include <sstream>

#include "core/grammar.h"

namespace vlt::library {
namespace {

using grammar::Instruction;
using grammar::kSlots;
using grammar::Op;
using grammar::SlotOf;
using grammar::TokenSet;

// The tokens with which a part of the grammar can begin, for both the compiler and the lister.
struct First {
  TokenSet tokens;
  bool anything = false;  // a name, whose letters can also be any word
  // The part can be empty, or begin with something that only exists in source text or only in token code.
  bool nothing = false;
};

Node Sequence(std::vector<Node> parts) {
  return {Node::Sequence, 0, "", std::move(parts)};
}

class Assembler {
 public:
  explicit Assembler(const Grammar& grammar) : rules_(grammar.rules) {
    CollectForms(grammar);
    for (auto& [name, rule] : rules_) rule.body = Simplify(rule.body);
  }

  std::string Assemble() {
    Call("programline", Op::Call);
    Emit(Op::End);
    // Rules are generated in the order in which they are first called.
    for (size_t i = 0; i < called_.size(); ++i) {
      std::string name = called_[i];
      addresses_[name] = Here();
      inValue_ = rules_.at(name).isValue;
      Generate(rules_.at(name).body);
      Emit(rules_.at(name).isValue ? Op::ReturnValue : Op::Return);
    }
    for (auto& [at, name] : calls_) program_[at].target = addresses_.at(name);
    return Source();
  }

 private:
  // Combines the forms of statements, functions and system variables to three rules.
  void CollectForms(const Grammar& grammar) {
    Rule statements, functions{true, {}}, variables{true, {}};
    for (Rule* rule : {&statements, &functions, &variables}) rule->body.kind = Node::Choice;
    std::vector<Form> forms = grammar.forms;
    // Forms that begin with the same word are grouped, in the order of the file.
    std::stable_sort(forms.begin(), forms.end(),
                     [](const Form& a, const Form& b) { return a.slot < b.slot; });
    for (const Form& form : forms) {
      Rule& rule = !form.isOperand ? statements : form.isFunction ? functions : variables;
      rule.body.parts.push_back(form.body);
    }
    rules_["wordstatement"] = statements;
    rules_["function"] = functions;
    rules_["sysvar"] = variables;
  }

  // Simplifying
  // ----------------------------------------------------------------------------------------------

  Node Simplify(const Node& node) {
    Node result = node;
    for (Node& part : result.parts) part = Simplify(part);
    if (node.kind == Node::Choice) return Factor(result.parts);
    if (node.kind != Node::Sequence) return result;
    std::vector<Node> flat;
    for (const Node& part : result.parts) {
      if (part.kind == Node::Sequence)
        flat.insert(flat.end(), part.parts.begin(), part.parts.end());
      else
        flat.push_back(part);
    }
    return flat.size() == 1 ? flat[0] : Sequence(flat);
  }

  static bool IsExpression(const Node& node) {
    return node.kind == Node::Rule &&
           (node.name == "expr" || node.name == "numexpr" || node.name == "strexpr");
  }

  static const Node* Head(const Node& alternative) {
    if (alternative.kind != Node::Sequence) return &alternative;
    return alternative.parts.empty() ? nullptr : &alternative.parts[0];
  }

  static Node Tail(const Node& alternative) {
    if (alternative.kind != Node::Sequence) return Sequence({});
    return Sequence({alternative.parts.begin() + 1, alternative.parts.end()});
  }

  // Factors out the common beginning of neighbouring alternatives: "a b | a c" becomes "a <b
  // | c>". Otherwise, nested functions with several forms would be parsed twice as often for
  // each level. Numbers and strings are both parsed as a value, whose kind then decides.
  Node Factor(const std::vector<Node>& alternatives) {
    Node choice{Node::Choice};
    for (size_t i = 0; i < alternatives.size();) {
      const Node* head = Head(alternatives[i]);
      size_t end = i + 1;
      bool same = true;
      for (; end < alternatives.size() && head; ++end) {
        const Node* next = Head(alternatives[end]);
        if (next && *next == *head) continue;
        if (!next || !IsExpression(*next) || !IsExpression(*head)) break;
        same = false;
      }
      if (end == i + 1) {
        choice.parts.push_back(alternatives[i++]);
        continue;
      }
      std::vector<Node> tails;
      for (; i < end; ++i) {
        Node tail = Tail(alternatives[i]);
        const std::string& name = Head(alternatives[i])->name;
        if (!same && name != "expr") {
          int kind = name == "strexpr" ? grammar::kString : grammar::kNumber | grammar::kCompared;
          tail.parts.insert(tail.parts.begin(), {Node::NeedKind, kind});
        }
        tails.push_back(Simplify(tail));
      }
      Node read = same ? *head : Node{Node::Rule, 0, "expr"};
      choice.parts.push_back(Simplify(Sequence({read, Factor(tails)})));
    }
    return choice.parts.size() == 1 ? choice.parts[0] : choice;
  }

  // First tokens
  // ----------------------------------------------------------------------------------------------

  First FirstOf(const Node& node) {
    First first;
    switch (node.kind) {
      case Node::Token:
        first.tokens.set(node.value);
        break;
      case Node::Byte:
      case Node::Drop:
        first.tokens.set(node.value);
        first.nothing = true;
        break;
      case Node::Number:
        for (Token token : {Token::LitScaled, Token::LitExponent, Token::LitInteger})
          first.tokens.set(SlotOf(token));
        break;
      case Node::Name:
      case Node::Rest:
      case Node::Digits:
        first.anything = true;
        break;
      case Node::Rule:
        return FirstOfRule(node.name);
      case Node::Fits:
        return FirstOf(node.parts[0]);
      case Node::Choice:
        for (const Node& part : node.parts) {
          First one = FirstOf(part);
          first.tokens |= one.tokens;
          first.anything |= one.anything;
          first.nothing |= one.nothing;
        }
        break;
      case Node::Sequence:
        first.nothing = true;
        for (const Node& part : node.parts) {
          First one = FirstOf(part);
          first.tokens |= one.tokens;
          first.anything |= one.anything;
          if (!one.nothing) {
            first.nothing = false;
            break;
          }
        }
        break;
      case Node::Optional:
      case Node::Repeat:
        first = FirstOf(node.parts[0]);
        [[fallthrough]];
      default:
        first.nothing = true;
    }
    return first;
  }

  const First& FirstOfRule(const std::string& name) {
    auto known = firsts_.find(name);
    if (known != firsts_.end()) return known->second;
    // Result for a rule that begins with itself.
    firsts_[name].anything = true;
    return firsts_[name] = FirstOf(FindRule(name).body);
  }

  const Rule& FindRule(const std::string& name) {
    auto rule = rules_.find(name);
    if (rule == rules_.end()) Complain("grammar.md: no rule " + name);
    return rule->second;
  }

  // Operations
  // ----------------------------------------------------------------------------------------------

  uint16_t Here() const { return static_cast<uint16_t>(program_.size()); }
  size_t Emit(Op op, int arg = 0, int target = 0) {
    if (program_.size() > 65000) Complain("grammar.md: too long");
    program_.push_back({op, static_cast<uint16_t>(arg), static_cast<uint16_t>(target)});
    return program_.size() - 1;
  }
  void Call(const std::string& name, Op op) {
    FindRule(name);
    if (std::find(called_.begin(), called_.end(), name) == called_.end()) called_.push_back(name);
    calls_.emplace_back(Emit(op), name);
  }
  int SetNumber(const TokenSet& set) {
    auto known = std::find(sets_.begin(), sets_.end(), set);
    if (known == sets_.end()) known = sets_.insert(sets_.end(), set);
    return static_cast<int>(known - sets_.begin());
  }
  // Emits a jump that is taken if the part can't begin here. Returns -1 if the next token can't
  // decide that.
  int EmitTest(const Node& part) {
    First first = FirstOf(part);
    if (first.anything || first.nothing) return -1;
    if (first.tokens.count() == 1)
      return static_cast<int>(Emit(Op::TestOne, static_cast<int>(first.tokens._Find_first())));
    return static_cast<int>(Emit(Op::Test, SetNumber(first.tokens)));
  }
  void Land(int at) {
    if (at >= 0) program_[at].target = Here();
  }

  void Generate(const Node& node) {
    switch (node.kind) {
      case Node::Sequence:
        for (const Node& part : node.parts) Generate(part);
        break;
      case Node::Choice:
        GenerateChoice(node);
        break;
      case Node::Optional:
      case Node::Repeat: {
        const Node& part = node.parts[0];
        if (node.kind == Node::Repeat && FirstOf(part).nothing)
          Complain("grammar.md: something that may be empty is repeated");
        uint16_t start = Here();
        int test = EmitTest(part);
        // A single token needs no backtracking.
        bool single = test >= 0 && part.kind == Node::Token;
        size_t choice = single ? 0 : Emit(Op::Choice);
        Generate(part);
        if (!single) Emit(Op::Commit, 0, node.kind == Node::Repeat ? start : Here() + 1);
        if (single && node.kind == Node::Repeat) Emit(Op::Jump, 0, start);
        if (!single) program_[choice].target = Here();
        Land(test);
        break;
      }
      case Node::Token:
        Emit(Op::Match, node.value);
        EmitKind(node.value);
        break;
      case Node::Drop:
        Emit(Op::Drop, node.value);
        break;
      case Node::Byte:
        Emit(Op::Byte, node.value);
        break;
      case Node::Number:
        Emit(Op::Number);
        EmitKind(SlotOf(Token::NumberName));
        break;
      case Node::Name:
        Emit(Op::Name, node.value);
        EmitKind(node.value);
        break;
      case Node::Rest:
        Emit(Op::Rest);
        break;
      case Node::Digits:
        Emit(Op::Digits);
        break;
      case Node::Rule:
        if (IsTokenList(FindRule(node.name).body))
          Generate(FindRule(node.name).body);
        else
          Call(node.name, Op::Call);
        break;
      case Node::Fits:
        Call(node.parts[0].name, Op::CallFits);
        break;
      case Node::Look:
        Emit(Op::Look, SetNumber(FirstOf(node.parts[0]).tokens));
        break;
      case Node::LookNot:
        Emit(Op::LookNot, SetNumber(FirstOf(node.parts[0]).tokens));
        break;
      case Node::NeedKind:
        Emit(Op::NeedKind, node.value);
        break;
      case Node::SetKind:
        Emit(Op::Kind, node.value);
        break;
      case Node::Complete:
        Emit(Op::Complete);
        break;
      case Node::Whole:
        Emit(Op::Whole);
        break;
      case Node::NeedWhole:
        Emit(Op::NeedWhole);
        break;
    }
  }

  // Literals and names determine the kind of a value.
  void EmitKind(int slot) {
    if (!inValue_) return;
    switch (static_cast<Token>(slot)) {
      case Token::NumberName:
        Emit(Op::Kind, grammar::kNumber);
        break;
      case Token::StringName:
      case Token::LitString:
      case Token::LitHex:
      case Token::LitMnemonic:
        Emit(Op::Kind, grammar::kString);
        break;
      default:
        break;
    }
  }

  static bool IsTokenList(const Node& node) {
    return node.kind == Node::Choice &&
           std::all_of(node.parts.begin(), node.parts.end(), [](const Node& part) {
             return part.kind == Node::Token && part.value > SlotOf(Token::LitText);
           });
  }

  void GenerateChoice(const Node& node) {
    if (IsTokenList(node)) {
      Emit(Op::MatchAny, SetNumber(FirstOf(node).tokens));
      return;
    }
    if (node.parts.size() > 12 && GenerateSwitch(node)) return;
    std::vector<size_t> ends;
    for (size_t i = 0; i < node.parts.size(); ++i) {
      const Node& part = node.parts[i];
      if (i + 1 == node.parts.size()) {
        Generate(part);
        break;
      }
      int test = EmitTest(part);
      bool single = test >= 0 && part.kind == Node::Token;
      size_t choice = single ? 0 : Emit(Op::Choice);
      Generate(part);
      ends.push_back(Emit(single ? Op::Jump : Op::Commit));
      if (!single) program_[choice].target = Here();
      Land(test);
    }
    for (size_t end : ends) program_[end].target = Here();
  }

  // Generates a single jump by the next token, if no two alternatives begin with the same token.
  bool GenerateSwitch(const Node& node) {
    for (const Node& part : node.parts)
      if (!Head(part) || Head(part)->kind != Node::Token) return false;
    size_t table = switches_.size();
    switches_.emplace_back(kSlots);
    Emit(Op::Switch, static_cast<int>(table));
    std::vector<size_t> ends;
    for (const Node& part : node.parts) {
      uint16_t& target = switches_[table][Head(part)->value];
      if (target) Complain("grammar.md: two alternatives for one word");
      target = Here();
      Generate(part);
      ends.push_back(Emit(Op::Jump));
    }
    for (size_t end : ends) program_[end].target = Here();
    return true;
  }

  std::string Source() const {
    std::ostringstream out;
    out << "// Made by the build from library/grammar.md.\n#include \"core/grammar.h\"\n\n"
        << "namespace vlt::grammar {\n\nconst Instruction kProgram[] = {\n";
    for (const Instruction& i : program_)
      out << "{Op(" << static_cast<int>(i.op) << ")," << i.arg << "," << i.target << "},\n";
    out << "};\n\nconst uint64_t kSets[][kSlots / 64] = {\n";
    for (const TokenSet& set : sets_) {
      out << "{";
      for (int word = 0; word < kSlots / 64; ++word) {
        uint64_t bits = 0;
        for (int i = 0; i < 64; ++i) bits |= uint64_t{set[word * 64 + i]} << i;
        out << bits << "u,";
      }
      out << "},\n";
    }
    out << "};\n\nconst uint16_t kSwitches[][kSlots] = {\n";
    for (const auto& table : switches_) {
      out << "{";
      for (uint16_t target : table) out << target << ",";
      out << "},\n";
    }
    out << "};\n\n}  // namespace vlt::grammar\n";
    return out.str();
  }

  std::map<std::string, Rule> rules_;
  std::map<std::string, First> firsts_;
  bool inValue_ = false;  // the rule that is being generated is a value
  std::vector<Instruction> program_;
  std::vector<TokenSet> sets_;
  std::vector<std::vector<uint16_t>> switches_;
  std::vector<std::string> called_;
  std::map<std::string, uint16_t> addresses_;
  std::vector<std::pair<size_t, std::string>> calls_;
};

}  // namespace

std::string GrammarTables(const Grammar& grammar) {
  return Assembler(grammar).Assemble();
}

}  // namespace vlt::library
