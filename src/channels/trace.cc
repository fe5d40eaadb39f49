/*
 * Builds one-line trace entries for file activity and hands them to the host. Record and path
 * entries are put together first, then pass through TraceText, which adds the program and line
 * number and, with kTraceCallers, the calling programs. That is the only option tested here, so
 * whether an entry is wanted has to be decided before the call.
 */
#include "channels/trace.h"

#include "base/text.h"
#include "builtins/functions.h"
#include "core/call_levels.h"
#include "core/code.h"
#include "core/ports.h"

namespace vlt {
namespace {

constexpr size_t kLongestLine = 500;
constexpr size_t kLongestKey = 40;
// Characters for the separator, for bytes that can't be shown and for the rest of a long key, in Windows-1252
constexpr char kSeparatorShown = '\x95';
constexpr char kByteShown = '\x81';
constexpr char kMoreShown = '\x85';

std::string PlaceOf(const Level& level, int line) {
  const std::string& name = level.program->name;
  return " [Pgm=" + (name.empty() ? "<N/A>" : name) + " Stno=" + FiveDigits(line) + "]";
}

std::string_view VerbOf(const Step* step) {
  // Without a step there is no statement to name, so the access counts as internal.
  switch (step ? TokenAt(step->code, step->line->End()) : Token::None) {
    case Token::Write:
      return "Write";
    case Token::Read:
      return "Read";
    case Token::Find:
      return "Find";
    case Token::Extract:
      return "Extract";
    case Token::Remove:
      return "Remove";
    case Token::Next:
      return "NextRecord";
    case Token::Select:
      return "Select";
    default:
      return "Internal IO";
  }
}

std::string ShownKey(std::string_view key, int separator) {
  std::string shown;
  // The separator is tested first, so it gets its own mark even if it is a printable character.
  // The cast lets separators above 127 match where char is signed. A key of 41 bytes shows 40 and
  // then kMoreShown.
  for (char c : key.substr(0, kLongestKey))
    shown += static_cast<uint8_t>(c) == separator ? kSeparatorShown
             : c >= ' ' && c <= '~'               ? c
                                                  : kByteShown;
  if (key.size() > kLongestKey) shown += kMoreShown;
  return '"' + shown + '"';
}

// Returns the key number that this or an earlier statement has given, or -1.
int KeyInForce(const Request& request) {
  // A default key of 0 is not reported: the negative number goes back and the entry has no KNO=. A
  // 0 given in the request itself does show as KNO=0.
  if (request.keyNumber >= 0 || !request.channel || request.channel->defaultKey == 0)
    return request.keyNumber;
  return request.channel->defaultKey;
}

}  // namespace

void TraceText(Interpreter& in, std::string line) {
  line += "  " + PlaceOf(*in.level, in.CurrentLine());
  if (Traces(in, kTraceCallers)) {
    const CallLevels levels(in);
    for (int number = levels.Last() - 1; levels.Has(number); --number) {
      const std::string place = PlaceOf(levels.At(number), levels.LineOf(number));
      // Places are added whole or not at all. The limit covers only callers: a long text is never
      // cut, it just leaves no room for them.
      if (line.size() + place.size() > kLongestLine) break;
      line += place;
    }
  }
  in.host->Trace(line);
}

void SetTraceOptions(Interpreter& in, int options) {
  StateOf(in).traceOptions = options;
}

void TracePath(Interpreter& in, std::string_view before, std::string_view path,
               std::string_view behind) {
  TraceText(in, std::string(before).append(path).append(behind));
}

void TraceRecord(Interpreter& in, const Request& request) {
  const std::string path = request.channel ? request.channel->path : "";
  std::string line(VerbOf(in.step));
  line += " issued to " + (path.empty() ? "<NoPath>" : path);
  line += " (" + std::to_string(request.number) + ") ";
  switch (request.by) {
    case RecordBy::kOrder:
      break;
    case RecordBy::kIndex:
      line += "IND=" + std::to_string(request.index);
      break;
    case RecordBy::kNumber:
      line += "RNO=" + std::to_string(request.index);
      break;
    case RecordBy::kKey:
      if (const int number = KeyInForce(request); number >= 0)
        line += "KNO=" + std::to_string(number) + ", ";
      line += "KEY=" + ShownKey(request.key, request.separator);
      break;
  }
  TraceText(in, std::move(line));
}

}  // namespace vlt
