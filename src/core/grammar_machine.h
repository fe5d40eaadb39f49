// The machine that runs the grammar. It reads from and writes to a tape: source text and code for
// the compiler, code and source text for the lister.
//
// A tape has
//   int Next()                    the slot of the next token
//   bool Sees(slot)               can that token be next? A word may also be a name
//   int Find(set)                 the token of a set that can be next, or 0
//   bool Match(slot), Number(), Name(slot), Rest(), Digits(), Drop(slot), Byte(byte)
//   Mark Save(), void Restore(Mark)
//   void Failed(kind)             called at every failure, so that the farthest one can be reported;
//                                 with the kind that a value should have had, or 0
#pragma once

#include "base/error.h"
#include "core/grammar.h"

namespace vlt::grammar {

// Returns the kind of the value that an operator makes of the operands before and after it. 0 if they don't fit.
inline int CombineKinds(int left, int sign, int right) {
  if (left == kNumber && right == kNumber && sign != SlotOf(Token::Like)) return kNumber;
  bool plus = sign == SlotOf(Token::Plus);
  bool compares =
      (sign >= SlotOf(Token::Equal) && sign <= SlotOf(Token::Less)) || sign == SlotOf(Token::Like);
  int result = 0;
  if (right & kNumber && sign != SlotOf(Token::Like)) {
    if (left & kNumber || (left & kCompared && !plus)) result |= kNumber;
  }
  if (right & kString) {
    if (left & kString) result |= plus ? kString : compares ? kCompared : 0;
    if (left & kComparing) result |= plus ? kComparing : compares ? kCompared : 0;
    if (left & kCompared) result |= plus ? kCompared : kComparing;
    if (left & kNumber && sign != SlotOf(Token::Like)) result |= kComparing;
  }
  return result;
}

template <class Tape>
class Machine {
 public:
  explicit Machine(Tape& tape) : tape_(tape) {}

  // Returns false if the grammar has no form for what is on the tape.
  bool Run();

 private:
  static constexpr int kDeepest = 250;  // nested calls
  static constexpr int kStackSize = 1000;
  // No real line needs as many tries. The limit stops text that was made to keep the machine busy.
  static constexpr int kMostTries = 1000000;

  struct Entry {
    uint16_t pc;
    bool choice;
    uint8_t kind;
    uint8_t fits;  // the value must fit this kind and `sign`; 0: no condition
    bool whole;
    uint16_t sign;
    typename Tape::Mark mark;
  };

  Entry& Push(uint16_t pc, bool choice) {
    if (size_ == kStackSize) Fail(Error::Nesting);
    Entry& entry = stack_[size_++];
    entry.pc = pc;
    entry.choice = choice;
    entry.kind = kind_;
    entry.fits = 0;
    entry.whole = whole_;
    return entry;
  }
  void Call(const Instruction& call, uint16_t back);
  bool Return(bool value);
  bool GoBack(int wantedKind);

  Tape& tape_;
  Entry stack_[kStackSize];
  int size_ = 0;
  int depth_ = 0;
  int tries_ = 0;
  uint16_t pc_ = 0;
  uint16_t sign_ = 0;  // the last token consumed
  uint8_t kind_ = 0;   // of the last value read
  bool whole_ = false;
};

template <class Tape>
void Machine<Tape>::Call(const Instruction& call, uint16_t back) {
  if (++depth_ > kDeepest) Fail(Error::Nesting);
  Entry& entry = Push(back, false);
  if (call.op == Op::CallFits) {
    entry.fits = kind_;
    entry.sign = sign_;
  }
  pc_ = call.target;
}

template <class Tape>
bool Machine<Tape>::Return(bool value) {
  --depth_;
  const Entry& entry = stack_[--size_];
  if (!value) kind_ = entry.kind;
  if (entry.fits) kind_ = static_cast<uint8_t>(CombineKinds(entry.fits, entry.sign, kind_));
  whole_ = entry.whole;
  pc_ = entry.pc;
  return kind_ != 0 || !entry.fits;
}

// Returns the kind that a value should have had, if an instruction fails because of its kind.
constexpr int WantedKind(const Instruction& i) {
  if (i.op == Op::NeedKind) return i.arg & kEither;
  return i.op == Op::ReturnValue || i.op == Op::Complete ? kEither : 0;
}

// Backtracks to the last open choice. Returns false if there is none.
template <class Tape>
bool Machine<Tape>::GoBack(int wantedKind) {
  tape_.Failed(wantedKind);
  if (++tries_ > kMostTries) Fail(Error::Nesting);
  while (size_ > 0) {
    const Entry& entry = stack_[--size_];
    if (!entry.choice) {
      --depth_;
      continue;
    }
    tape_.Restore(entry.mark);
    kind_ = entry.kind;
    whole_ = entry.whole;
    pc_ = entry.pc;
    return true;
  }
  return false;
}

template <class Tape>
bool Machine<Tape>::Run() {
  while (true) {
    const Instruction& i = kProgram[pc_++];
    bool good = true;
    switch (i.op) {
      case Op::Match:
        good = tape_.Match(i.arg);
        sign_ = i.arg;
        break;
      case Op::MatchAny:
        sign_ = static_cast<uint16_t>(tape_.Find(kSets[i.arg]));
        good = sign_ && tape_.Match(sign_);
        break;
      case Op::Number:
        good = tape_.Number();
        break;
      case Op::Name:
        good = tape_.Name(i.arg);
        break;
      case Op::Rest:
        good = tape_.Rest();
        break;
      case Op::Digits:
        good = tape_.Digits();
        break;
      case Op::Drop:
        good = tape_.Drop(i.arg);
        break;
      case Op::Byte:
        good = tape_.Byte(static_cast<uint8_t>(i.arg));
        break;
      case Op::Call:
      case Op::CallFits:
        Call(i, pc_);
        break;
      case Op::Return:
        good = Return(false);
        break;
      case Op::ReturnValue:
        good = Return(true);
        break;
      case Op::Choice:
        Push(i.target, true).mark = tape_.Save();
        break;
      case Op::Commit:
        --size_;
        pc_ = i.target;
        break;
      case Op::Jump:
        pc_ = i.target;
        break;
      case Op::Test:
        if (!tape_.Find(kSets[i.arg])) pc_ = i.target;
        break;
      case Op::TestOne:
        if (!tape_.Sees(i.arg)) pc_ = i.target;
        break;
      case Op::Look:
        good = tape_.Find(kSets[i.arg]);
        break;
      case Op::LookNot:
        good = !tape_.Find(kSets[i.arg]);
        break;
      case Op::Switch:
        pc_ = kSwitches[i.arg][tape_.Next()];
        good = pc_ != 0;
        break;
      case Op::Kind:
        kind_ = static_cast<uint8_t>(i.arg);
        break;
      case Op::NeedKind:
        good = kind_ & i.arg;
        break;
      case Op::Complete:
        kind_ = static_cast<uint8_t>((kind_ & kEither) | (kind_ & kCompared ? kNumber : 0));
        good = kind_ != 0;
        break;
      case Op::Whole:
        whole_ = true;
        break;
      case Op::NeedWhole:
        good = whole_;
        break;
      case Op::End:
        return true;
    }
    if (!good && !GoBack(WantedKind(i))) return false;
  }
}

}  // namespace vlt::grammar
