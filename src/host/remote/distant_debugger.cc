/*
 * Keeps two Debugger objects in step, one where the program runs and one at the client. Each side
 * encodes its shared state as bytes and compares them with known_, the last state exchanged, so
 * only real differences are sent. The program's side pushes its state, watch results and
 * breakpoint hits. The client merely signals a change through tell_, after which the program's
 * side fetches the state with code 'a'. While a received state is being applied, takes_ keeps it
 * from being sent back.
 */
#include "host/remote/distant_debugger.h"

#include <algorithm>

#include "base/error.h"
#include "core/ports.h"
#include "host/remote/remote_terminal.h"
#include "platform/wait.h"

namespace vlt {
namespace {

constexpr char kCommand = '.';
constexpr int kLevelWithDebugger = 13;

// Serves for writing and reading alike: a FieldWriter stores the count, while a FieldReader
// replaces it with the received one. The limit keeps a received count from creating more than
// kMostTexts strings.
template <class Fields>
void Describe(Fields& f, std::vector<std::string>& texts) {
  size_t count = texts.size();
  f.Short(count);
  texts.resize(std::min(count, Debugger::kMostTexts));
  for (std::string& text : texts) f.Text(text);
}

// The order of these calls is the format of the message, so both sides need the same order.
template <class Fields>
void Describe(Fields& f, Debugger::SharedState& shared) {
  f.Byte(shared.open);
  f.Byte(shared.suppressesProgram);
  f.Byte(shared.logsErrors);
  f.Short(shared.traceOptions);
  f.Short(shared.partSize);
  Describe(f, shared.watches);
  Describe(f, shared.breakpoints);
}

std::string SharedStateOf(const Debugger& debugger) {
  Debugger::SharedState shared = debugger.sharedState();
  FieldWriter fields(kOwnLevel);
  Describe(fields, shared);
  return std::move(fields.bytes);
}

void TakeWishes(Debugger& debugger, std::string_view bytes) {
  Debugger::SharedState shared;
  FieldReader fields(bytes);
  Describe(fields, shared);
  debugger.Apply(shared);
}

}  // namespace

// --- The program's side ---

std::unique_ptr<DebuggerAtClient> DebuggerAtClient::For(Interpreter& in, Debugger& debugger) {
  ClientLink* const link = ClientOf(in);
  if (!link || link->level < kLevelWithDebugger || !debugger.IsOffered()) return nullptr;
  return std::unique_ptr<DebuggerAtClient>(new DebuggerAtClient(in, debugger, *link));
}

DebuggerAtClient::DebuggerAtClient(Interpreter& in, Debugger& debugger, ClientLink& link)
    : in_(in), debugger_(debugger), link_(link) {
  debugger_.onChange = [this](Debugger::Tool tool) { Changed(tool); };
  debugger_.onTraced = [this](std::string_view line) { TraceOnClient(in_, line); };
  link_.onDebugger = [this] {
    // Several notices before the timer runs lead to a single request, because news_ stays set
    // until then.
    if (!news_) news_ = in_.host->waitPoint().After(0, [this] { TakeNews(); });
  };
  // known_ is still empty here, so the state is sent in any case, and its arrival makes the client
  // offer the debugger.
  SendSharedState();
}

DebuggerAtClient::~DebuggerAtClient() {
  // The callbacks and the timer hold `this`, so none of them may remain.
  debugger_.onChange = nullptr;
  debugger_.onTraced = nullptr;
  link_.onDebugger = nullptr;
  if (news_) in_.host->waitPoint().Forget(news_);
}

void DebuggerAtClient::TakeNews() {
  // Cleared before the request, so that a notice arriving during Ask() can set a new timer.
  news_ = 0;
  try {
    known_ = link_.Ask(kCommand, 'a', link_.Fields());
  } catch (const ValueError&) {
    return;  // the client is gone, which is reported to the code that waits for it
  }
  takes_ = true;
  TakeWishes(debugger_, known_);
  takes_ = false;
  // By now takes_ is false, so this also sends the state back if applying it has led to something
  // different from known_.
  Changed(Debugger::kWatch);  // some of the expressions may be invalid
}

void DebuggerAtClient::SendSharedState() {
  if (takes_) return;
  std::string shared = SharedStateOf(debugger_);
  if (shared == known_) return;
  FieldWriter fields = link_.Fields();
  fields.Rest(shared);
  known_ = std::move(shared);
  link_.Note(kCommand, 's', fields);
}

void DebuggerAtClient::Changed(Debugger::Tool tool) {
  SendSharedState();
  if (tool == Debugger::kWatch) {
    FieldWriter fields = link_.Fields();
    for (size_t i = 0; i < debugger_.watches.Count(); ++i) {
      std::vector<std::string> lines = debugger_.watches.LinesAt(i);
      Describe(fields, lines);
    }
    link_.Note(kCommand, 'w', fields);
  }
  // Resetting the flag reports each hit once, even if the breakpoint tool changes again for other
  // reasons.
  if (tool == Debugger::kBreak && std::exchange(debugger_.breakpoints.isNewHit, false)) {
    FieldWriter fields = link_.Fields();
    fields.Short(debugger_.breakpoints.lastHit);
    link_.Note(kCommand, 'b', fields);
  }
  link_.Flush();
}

// --- The client's side ---

RemoteDebugger::RemoteDebugger(Debugger& debugger, std::function<void()> tell)
    : debugger_(debugger), tell_(std::move(tell)), show_(debugger.onChange) {
  if (!show_) return;  // no window can show it
  // The window's own handler still runs first. It is kept in show_, and the destructor puts it
  // back.
  debugger_.onChange = [this](Debugger::Tool tool) {
    show_(tool);
    Changed();
  };
}

RemoteDebugger::~RemoteDebugger() {
  debugger_.onChange = show_;
}

void RemoteDebugger::Changed() {
  if (takes_ || !debugger_.IsOffered()) return;
  std::string shared = SharedStateOf(debugger_);
  if (shared == known_) return;
  // Stored before tell_(), because the program's side answers the signal with code 'a', and
  // Answer() then returns known_.
  known_ = std::move(shared);
  tell_();
}

// If the client has just got the debugger, the tools that the user opens automatically take
// precedence.
void RemoteDebugger::TakeFromThere() {
  // The first state from the program isn't applied. Changed() compares the state here with it and
  // signals a difference, so that the program's side takes over the client's tools.
  if (!debugger_.IsOffered()) {
    debugger_.Offer();
    debugger_.OpenAutomatic();
    return Changed();
  }
  takes_ = true;
  TakeWishes(debugger_, known_);
  takes_ = false;
}

std::string RemoteDebugger::Answer(const Frame& frame) {
  FieldReader fields(frame.payload);
  switch (frame.code) {
    case 'a':
      return known_;
    case 's':
      // Set before the state is applied, so that later comparisons start from what the program's
      // side has.
      known_ = frame.payload;
      TakeFromThere();
      return {};
    case 'w':
      // Results belong to watches by position. If the lists differ in length for a moment, the
      // loop ends with the shorter one: with three watches here and results for two, the third
      // keeps its lines.
      for (size_t i = 0; i < debugger_.watches.Count() && !fields.AtEnd(); ++i) {
        std::vector<std::string> lines;
        Describe(fields, lines);
        debugger_.watches.SetLines(i, std::move(lines));
      }
      debugger_.Changed(Debugger::kWatch);
      return {};
    case 'b':
      debugger_.breakpoints.lastHit = fields.Short();
      debugger_.breakpoints.isNewHit = true;
      debugger_.Changed(Debugger::kBreak);
      return {};
    case 'p':
      debugger_.Trace(fields.Text());
      return {};
    default:
      Fail(Error::NotAvailable);
  }
}

}  // namespace vlt
