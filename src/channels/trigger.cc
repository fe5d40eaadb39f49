/*
 * Runs the trigger program of a channel at a label and turns the way it ends into a value, no
 * value or a raised error. RunTrigger filters out channels that have nothing to run, then repeats
 * RunLabel while something is busy; RunLabelBefore also notes in the current request that the
 * label is over. Two fields of the channel are shared by these steps: inTrigger is set while the
 * program runs, and missingLabels remembers labels that were not found.
 */
#include "channels/trigger.h"

#include "builtins/program/programs.h"
#include "channels/state.h"
#include "core/inner_run.h"
#include "core/waiting.h"

namespace vlt {
namespace {

// RunLabel appends these names to the program's name, so they are the labels that a trigger
// program has to have. It also recognizes labels that run before their operation by the prefix
// PRE_.
std::string_view NameOf(Label label) {
  switch (label) {
    case Label::kPreRead:
      return "PRE_READ";
    case Label::kPostRead:
      return "POST_READ";
    case Label::kPreExtract:
      return "PRE_EXTRACT";
    case Label::kPostExtract:
      return "POST_EXTRACT";
    case Label::kPreWrite:
      return "PRE_WRITE";
    case Label::kPostWrite:
      return "POST_WRITE";
    case Label::kPrePurge:
      return "PRE_PURGE";
    case Label::kPostPurge:
      return "POST_PURGE";
    case Label::kPreRemove:
      return "PRE_REMOVE";
    case Label::kPostRemove:
      return "POST_REMOVE";
    case Label::kPreLock:
      return "PRE_LOCK";
    case Label::kPostLock:
      return "POST_LOCK";
    case Label::kPreUnlock:
      return "PRE_UNLOCK";
    case Label::kPostUnlock:
      return "POST_UNLOCK";
    case Label::kGetPassword:
      return "GET_PASSWORD";
    case Label::kPreKey:
      return "PRE_KEY";
    case Label::kPreKef:
      return "PRE_KEF";
    case Label::kPreKel:
      return "PRE_KEL";
    case Label::kPreKep:
      return "PRE_KEP";
    case Label::kPreKec:
      return "PRE_KEC";
    case Label::kPreKen:
      return "PRE_KEN";
    case Label::kPreRno:
      return "PRE_RNO";
    case Label::kPreInd:
      return "PRE_IND";
    case Label::kPostFib:
      return "POST_FIB";
    case Label::kPostFid:
      return "POST_FID";
    case Label::kPostFin:
      return "POST_FIN";
    case Label::kPreClose:
      return "PRE_CLOSE";
  }
  return {};
}

Arguments ArgumentsFor(const Request& r, std::string_view record) {
  enum Given { kDom = 1, kEnd = 2, kErr = 4, kBusy = 8, kFind = 16, kExtract = 32 };
  // The bits add up: FIND with DOM= and ERR= gives 1 + 4 + 16 = 21.
  const int given = (r.branch.missing ? kDom : 0) | (r.branch.end ? kEnd : 0) |
                    (r.hasErr ? kErr : 0) | (r.branch.busy ? kBusy : 0) |
                    (r.statement == Token::Find ? kFind : 0) |
                    (r.statement == Token::Extract ? kExtract : 0);
  // By key, this repeats the key number that also goes last; without a key or index it is 0,
  // whatever index holds.
  const int64_t position = r.by == RecordBy::kOrder ? 0
                           : r.by == RecordBy::kKey ? r.keyNumber
                                                    : r.index;
  Arguments arguments;
  arguments.emplace_back(vlt::Number(static_cast<int>(r.by)));
  arguments.emplace_back(r.key);
  arguments.emplace_back(vlt::Number(position));
  arguments.emplace_back(record);
  arguments.emplace_back(vlt::Number(given));
  arguments.emplace_back(vlt::Number(r.keyNumber));
  return arguments;
}

// Returns the program that asks for the password if the file has no trigger program for that, or an empty string.
std::string PasswordProgram(Interpreter& in) {
  if (in.fileNames.libraryFolder.empty()) return {};
  std::string path = in.fileNames.libraryFolder + "/_cmd/get_pswd";
  return FindFile(path) ? path : std::string();
}

// Marks the channel while its trigger program runs: what that does on the channel triggers nothing.
class Running {
 public:
  Running(Interpreter& in, Channel& channel) : channel_(channel) {
    channel.inTrigger = true;
    StateOf(in).last.channel = channel.number;
  }
  // Clears the mark however the block is left, also by a raised error. The channel must still
  // exist then.
  ~Running() { channel_.inTrigger = false; }

 private:
  Channel& channel_;
};

// A trigger program that existed and is gone is being replaced. Nothing may change without it meanwhile, even if it has
// a label only for the time after the operation.
void InsistOnProgram(Interpreter& in, Channel& channel) {
  if (auto failed = CatchError(in, [&] { ProgramsOf(in).cache.FindEntry(in, channel.trigger); }))
    RaiseError(in, *failed);
}

std::optional<Value> RunLabel(Interpreter& in, Channel& channel, Label label,
                              std::string_view record) {
  const uint32_t bit = static_cast<uint32_t>(label);
  // This has to come before the look at missingLabels. A label remembered as missing returns
  // early, and a program that has vanished since would go unnoticed.
  if (label == Label::kPreWrite || label == Label::kPreRemove || label == Label::kPrePurge)
    InsistOnProgram(in, channel);
  std::string name = channel.trigger;
  const bool missing = name.empty() || (channel.missingLabels & bit);
  if (missing) {
    if (label != Label::kGetPassword) return std::nullopt;
    name = PasswordProgram(in);
    // An empty text is an answer, unlike nullopt: there is no program that could ask.
    if (name.empty()) return std::string_view();
  } else {
    // Program T at PRE_READ becomes T;PRE_READ.
    name.append(";").append(NameOf(label));
  }

  LastStatements last(in);
  ProgramEntry entry;
  if (auto failed = CatchError(in, [&] { entry = ProgramsOf(in).cache.FindEntry(in, name); })) {
    // NoLine is a missing label, which is remembered so that later calls skip the search. NoFile
    // is a missing program: closing goes on without it, asking for a password treats it like a
    // missing label, and other labels raise it.
    const bool isGone = *failed == Error::NoFile && label != Label::kGetPassword;
    if (isGone && label == Label::kPreClose) return std::nullopt;
    if (isGone || (*failed != Error::NoFile && *failed != Error::NoLine)) RaiseError(in, *failed);
    channel.missingLabels |= bit;
    last.PutBack();  // a missing label is no error
    return std::nullopt;
  }
  Arguments arguments;
  // PRE_CLOSE gets no values, as the current request may belong to a statement other than CLOSE.
  if (label != Label::kPreClose) arguments = ArgumentsFor(StateOf(in).request, record);
  Running running(in, channel);
  const Outcome outcome =
      RunEntered(in, EnterProgram(in, entry, std::move(arguments), Lend::Variables), true);
  if (!outcome.IsError()) last.PutBack();
  if (outcome.code == Outcome::kWithValue) return outcome.value;
  if (!outcome.IsError()) return std::nullopt;
  if (label == Label::kPreClose) {
    // Only the program's own CLOSE can be refused; the next one asks again.
    if (StateOf(in).request.statement != Token::Close) return std::nullopt;
    channel.closeTriggered = false;
  }
  // By EXIT 0, a label that runs before its operation asks to be retried.
  if (outcome.isExit && NameOf(label).starts_with("PRE_")) in.errors.attempt.gaveUp = false;
  RaiseError(in, outcome.code);
}

}  // namespace

std::optional<Value> RunTrigger(Interpreter& in, Channel& channel, Label label,
                                std::string_view record) {
  // Without the first test, a program that reads its own channel at PRE_READ would start itself
  // again and again. An empty name may pass for the password, which has another program to fall
  // back on.
  if (channel.inTrigger || (channel.trigger.empty() && label != Label::kGetPassword))
    return std::nullopt;
  std::optional<Value> answer;
  RetryWhileBusy(in, [&] { answer = RunLabel(in, channel, label, record); });
  return answer;
}

std::optional<Value> RunLabelBefore(Interpreter& in, Channel& channel, Label label) {
  Request& request = CurrentRequest(in);
  // The note counts if the request was made in this step and for this channel. Otherwise it tells
  // about other work, and the label runs without leaving a note.
  const bool isOwn = request.step == in.step && request.channel == &channel;
  if (isOwn && request.isLabelOver) return std::nullopt;
  std::optional<Value> answer = RunTrigger(in, channel, label);
  // Set after the run, so a label that raises an error runs again when the statement is repeated.
  if (isOwn) request.isLabelOver = true;
  return answer;
}

void CheckTriggerProgram(Interpreter& in, Channel& channel) {
  if (channel.trigger.empty()) return;
  ProgramEntry entry;
  if (auto failed =
          CatchError(in, [&] { entry = ProgramsOf(in).cache.FindEntry(in, channel.trigger); })) {
    if (*failed != Error::NoFile) RaiseError(in, *failed);
    channel.trigger.clear();
    return;
  }
  Running running(in, channel);
  const Outcome outcome = RunEntered(in, EnterProgram(in, entry, {}, Lend::Variables), false);
  if (outcome.IsError()) RaiseError(in, outcome.code);
}

}  // namespace vlt
