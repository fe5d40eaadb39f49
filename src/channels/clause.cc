// The channel clause of a statement: ( number {, option} ).
#include <algorithm>
#include <type_traits>

#include "base/characters.h"
#include "channels/channels.h"
#include "channels/field_list.h"
#include "channels/kinds/kinds.h"
#include "channels/loop_positions.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/first_statement.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {
namespace {

constexpr Token kOptUnused{138};  // among the tokens of options, but it has no word
constexpr int kMostSeconds = 2000;
constexpr int kMostHundredths = 999900;
constexpr int kMostRecordSize = 32000;
constexpr size_t kLongestKeptText = 65532;  // with its length in two bytes
constexpr size_t kLongestInputOption = 40;

// Statements that change a record find it by the file's first key.
bool UsesFirstKey(Token statement) {
  return statement == Token::Remove || statement == Token::Write || statement == Token::Insert ||
         statement == Token::Update;
}

// Reads the options after the channel's number.
class OptionReader {
 public:
  OptionReader(Interpreter& in, Cursor& c, Request& r)
      : in_(in), c_(c), r_(r), kind_(r.channel ? r.channel->kind : kTerminalKind) {}

  void Read() {
    while (!c_.Accept(Token::CloseParen)) {
      if (c_.At(Token::OptErr))
        ReadErrClause();
      else
        ReadOption(c_.Take());
    }
    if (r_.channel && r_.channel->closed) RaiseError(in_, Error::Channel);  // by one of the options
    if (!hasKey_) return;
    r_.by = RecordBy::kKey;
    if (!parts_.empty()) {
      if (!r_.channel) RaiseError(in_, Error::Key);
      int key = r_.keyNumber >= 0            ? r_.keyNumber
                : UsesFirstKey(r_.statement) ? 0
                                             : r_.channel->defaultKey;
      r_.key = in_.scratch.Copy(r_.channel->JoinKey(key, parts_));
    }
  }

 private:
  // The ERR= of a function is found when it is needed, and is not that of the statement.
  void ReadErrClause() {
    r_.hasErr = true;
    if (in_.errors.functions.empty())
      c_.ErrClause();
    else
      c_.Move(SkipReference(c_.Code() + 1, c_.InLine().End()));
  }

  void ReadOption(Token option) {
    switch (option) {
      case Token::Comma:
        return ReadLimitOrList();
      case Token::OptRecordSize:
        r_.open.recordSize = std::abs(c_.Integer(-1, kMostRecordSize));
        return;
      case Token::OptPosition:
        if (!kind_.takesPosition) RaiseError(in_, Error::FileType);
        r_.position = c_.Integer();
        return;
      case Token::OptEmpty:
        r_.branch.noKey = c_.Reference();
        return;
      case Token::OptAttr: {
        std::string_view text = c_.Text();
        if (text.size() > kLongestInputOption) RaiseError(in_, Error::Length);
        StateOf(in_).last.inputOption = text;
        return;
      }
      case Token::OptBusy:
        r_.branch.busy = c_.Reference();
        return;
      case Token::OptBsz:
      case Token::OptSiz:
        return ReadSize();
      case Token::OptDom:
        r_.branch.missing = c_.Reference();
        return;
      case Token::OptEnd:
        r_.branch.end = c_.Reference();
        return;
      case Token::OptInd:
        return ReadIndex();
      case Token::OptKey:
        return ReadKey();
      case Token::OptBuffers:
        c_.Integer(3, 255);  // all files share one cache
        return;
      case Token::OptRetry:
        return ReadRetries(c_.Integer());
      case Token::OptTbl:
        r_.table = ReadTable();
        return;
      case Token::OptTim:
        return ReadTimeLimit();
      case Token::OptRec:
        r_.recordName = ReadRecordName(in_, c_);
        return;
      case Token::OptOpt:
        r_.open.options = in_.scratch.Copy(c_.Text());
        if (r_.open.options.size() > kLongestKeptText) RaiseError(in_, Error::Length);
        return;
      case Token::OptRno:
        return ReadRecordNumber();
      case Token::OptKno:
        return ReadKeyNumber();
      default:
        RaiseError(in_, option == kOptUnused ? Error::NotAvailable : Error::Code);
    }
  }

  // ,n is the longest input; ,IOL= the list that the channel keeps, or that a statement without items uses.
  void ReadLimitOrList() {
    if (!c_.Accept(Token::Iol)) {
      r_.input.limit = c_.Integer(1, 512);
    } else if (c_.Accept(Token::Star)) {
      r_.open.layout = OpenOptions::Layout::kOwn;
    } else if (c_.Accept(Token::Power)) {
      r_.open.layout = OpenOptions::Layout::kOther;
    } else {
      r_.open.layout = OpenOptions::Layout::kGiven;
      r_.open.layoutItems = in_.scratch.Copy(ItemsFrom(LocateFieldList(in_, c_).items));
      if (r_.open.layoutItems.size() > kLongestKeptText) RaiseError(in_, Error::Length);
    }
  }

  // Most keys are one string. If there are several, all are in parts_.
  void ReadKey() {
    do {
      const std::string_view part = in_.scratch.Copy(c_.Text());
      if (!std::exchange(hasKey_, true)) {
        r_.key = part;
      } else {
        if (parts_.empty()) parts_.push_back(r_.key);
        parts_.push_back(part);
      }
    } while (c_.Accept(Token::Colon));
  }

  void ReadSize() {
    r_.size = c_.Integer();
    if (r_.size == 0 && !Relaxed()) RaiseError(in_, Error::Range);
    if (r_.size < 0 && !kind_.takesNegativeSize) RaiseError(in_, Error::Range);
  }

  void ReadIndex() {
    const bool mayBeNegative = kind_.takesNegativeIndex || r_.statement == Token::Dictionary;
    r_.index = kind_.takesLongIndex ? c_.Integer64() : c_.Integer();
    if (r_.index < 0 && !mayBeNegative) RaiseError(in_, Error::Range);
    r_.by = RecordBy::kIndex;
  }

  void ReadRecordNumber() {
    r_.index = c_.Integer(1, 0);
    r_.by = RecordBy::kNumber;
    if (!kind_.countsRecords) {
      --r_.index;
      r_.by = RecordBy::kIndex;
    }
  }

  void ReadRetries(int seconds) {
    if (seconds > kMostSeconds || seconds < (Relaxed() ? -1 : 0)) RaiseError(in_, Error::Range);
    if (seconds >= 0) r_.busy.seconds = seconds;
    r_.busy.isGiven = seconds >= 0;
  }

  void ReadTimeLimit() {
    if (r_.channel && !kind_.takesTimeLimit) return ReadRetries(c_.Integer());
    r_.timeLimit = c_.Hundredths();
    if (r_.timeLimit > kMostHundredths || (r_.timeLimit < 0 && !Relaxed()))
      RaiseError(in_, Error::Range);
  }

  void ReadKeyNumber() {
    r_.keyNumber = KeyNumber(in_, r_.channel, c_.Any());
    if (r_.channel && r_.keyNumber >= 0 && !in_.parameters[param::kKeepDefaultKey])
      r_.channel->defaultKey = r_.keyNumber;
  }

  // Reads TBL=: a line with a TABLE, or the table itself.
  std::string_view ReadTable() {
    if (!c_.At(Token::LineNumber) && !c_.At(Token::Label)) return in_.scratch.Copy(c_.Text());
    const Line& line = c_.InLine().program->LineAt(c_.LineOnly().number);
    const uint8_t* statement = FirstStatement(line);
    if (!IsAt(statement, Token::Table)) RaiseError(in_, Error::Usage);
    return TextAt(statement + 1, line.End());
  }

  bool Relaxed() const { return in_.parameters[param::kRelaxedLimits]; }

  Interpreter& in_;
  Cursor& c_;
  Request& r_;
  const ChannelKind& kind_;
  bool hasKey_ = false;
  std::vector<std::string_view> parts_;  // of KEY=, where there are several
};

// Returns the channel that a statement means by a number. An alias of the terminal stands for the terminal, unless the
// alias itself is to be closed.
Channel* ChannelOf(Interpreter& in, Request& r) {
  Channel* channel = FindChannel(in, r.number);
  const bool opens = r.statement == Token::Open, closes = r.statement == Token::Close;
  if (!channel) {
    if (r.statement == Token::Trace) RaiseError(in, Error::NotAllowed);
    if (opens ? !IsFreeNumber(in, r.number) : !closes)
      RaiseErrorWithHint(
          in, Error::Channel,
          "Channel " + std::to_string(r.number) + (opens ? " is being opened" : " is not open"));
    return nullptr;
  }
  if (opens)
    RaiseErrorWithHint(in, Error::Channel,
                       "Channel " + std::to_string(r.number) + " is open already: CLOSE it first");
  if (channel->isAlias && !closes) channel = FindChannel(in, 0);
  if (channel->owner && channel->owner != in.objects->Current()) RaiseError(in, Error::NotAllowed);
  // An event may disconnect a peer from which a statement waits for an answer: that statement gets an error.
  const bool sendsAway = closes && channel->kind.isDevice;
  if (channel->isWaiting && channel->number != 0 && !sendsAway) RaiseError(in, Error::Suspended);
  return channel;
}

}  // namespace

std::string_view ReadRecordName(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Star)) return {};
  std::string_view name;
  if (c.Accept(Token::FnFieldStr)) {
    name = c.Text();
  } else {
    c.Take();
    name = c.NameText();
  }
  if (!name.empty() && name.back() == '$') name.remove_suffix(1);
  if (name.empty() || name.size() > kLongestName) RaiseError(in, Error::Name);
  return in.scratch.Copy(name);
}

int KeyNumber(Interpreter& in, const Channel* channel, const Value& value) {
  int key = -1;
  if (!value.IsText()) {
    key = ToInt32(value.number);
    if (key == -1) return key;
  } else if (value.text.empty()) {
    key = 0;
  } else if (value.text[0] == '#') {
    key = 0;
    for (char digit : value.text.substr(1)) {
      if (!IsDigit(digit) || key > 255) RaiseError(in, Error::Key);
      key = key * 10 + digit - '0';
    }
  } else if (channel) {
    const auto& names = channel->keyNames;
    auto found = std::find(names.begin(), names.end(), value.text);
    if (found != names.end()) key = static_cast<int>(found - names.begin());
  }
  if (key < 0) RaiseError(in, Error::Key);
  if (channel && !channel->kind.hasKeys) RaiseError(in, Error::Option);
  if (channel && key > channel->highestKey)
    channel->RefuseSaying("its highest key number is " + std::to_string(channel->highestKey),
                          Error::Key);
  return key;
}

// A service may run all its code in events, and so within another statement. The channels on which that statement works
// are kept, also the terminal, which it need not name. Code that has a RequestGuard may work on more channels than its
// request names.
static void FreeClosed(ChannelsState& state, const Channel* inHand) {
  if (state.guards > 0) return;
  std::erase_if(state.closed, [&](const std::unique_ptr<Channel>& channel) {
    return channel.get() != inHand &&
           std::ranges::find(state.outer, channel.get(), &Request::channel) == state.outer.end() &&
           std::ranges::find(state.terminals, channel.get()) == state.terminals.end();
  });
}

void FreeClosedChannels(Interpreter& in) {
  FreeClosed(StateOf(in), StateOf(in).request.channel);
}

// Goes to the record that the clause names. Returns false if there is none, and the program continues elsewhere.
static bool GoToNamed(Interpreter& in, const Request& r) {
  if (!r.channel || r.statement == Token::Close || r.by == RecordBy::kOrder) return true;
  PositionsOf(in).MovesToNamed(in, *r.channel);
  if (r.by == RecordBy::kNumber) return true;
  Answer answer{};
  RunOrRetryWhileBusy(in, [&] {
    Channel& channel = LiveChannel(in, r);
    if (!channel.kind.hasKeys) LoopsOf(in).BeforeMove(channel);  // others find the record later
    answer = r.by == RecordBy::kKey ? channel.MoveToKey(r) : channel.MoveToIndex(r);
  });
  if (answer == Answer::kDone) return true;
  EndAt(in, answer);
  return false;
}

bool ReadChannelClause(Interpreter& in, Cursor& c, Token statement) {
  ChannelsState& state = StateOf(in);
  const bool isFunction = !in.errors.functions.empty();
  if (!isFunction) {
    SideEffectsOf(in).Begin(in);
    in.errors.attempt.ranCode = false;
  }
  if (!state.leftOpen.empty()) CloseLeftOpen(in);
  if (!state.closed.empty()) FreeClosed(state, nullptr);
  Request& r = state.request;
  static_assert(std::is_trivially_destructible_v<Request>);
  ::new (&r) Request;  // takes half the time of an assignment, which clears it as a whole first
  in.errors.attempt.gaveUp = false;
  r.statement = statement;
  r.step = in.step;
  r.busy.seconds = in.parameters[param::kBusyRetries];
  r.separator = in.parameters[param::kFieldSeparator];
  r.wholeRecord = c.Accept(Token::Record);
  if (!c.Accept(Token::OpenParen)) {
    r.channel = state.open.front().get();
    return true;
  }
  // An ERR= in this clause belongs to the statement, also for an error before it is read.
  if (in.errors.clauses && !isFunction) in.errors.clauses = c.Code();
  if (!isFunction && SideEffectsOf(in).RestoreRequest(in, r)) {
    c.Move(c.InLine().Begin() + r.behind);
    return GoToNamed(in, r);
  }
  if (c.At(Token::LitString) || c.At(Token::StringName)) [[unlikely]]
    RaiseErrorWithHint(in, Error::ValueKind, "Omit the parentheses: they would name a channel");
  r.number = c.Integer();
  if (r.number == -1 && statement == Token::Open)  // C=FREE_CHANNEL; OPEN (C)
    RaiseErrorWithHint(in, Error::Range, "No channel is free: CLOSE one first");
  CheckRange(in, r.number, 0, kMostChannel);
  state.last.channel = r.number;
  if (statement == Token::Open && r.number > MostChannel(in)) RaiseError(in, Error::Range);
  r.channel = ChannelOf(in, r);
  if (r.channel) {
    r.separator = r.channel->separator;
    r.recordName = r.channel->recordName;
    // Also for a statement that fails before it has moved the channel: the error handler may move it. A plain READ
    // moves it at once.
    const bool isPlainRead = statement == Token::Read && c.At(Token::CloseParen);
    if (!isPlainRead && !isFunction && statement != Token::Close)
      PositionsOf(in).Moves(in, *r.channel);
  }
  OptionReader(in, c, r).Read();
  r.behind = static_cast<uint32_t>(c.Code() - c.InLine().Begin());
  return GoToNamed(in, r);
}

}  // namespace vlt
