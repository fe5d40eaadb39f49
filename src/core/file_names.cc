#include "core/file_names.h"

#include <algorithm>

#include "base/text.h"
#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr size_t kLongestName = 511;
constexpr size_t kShortName = 12;

}  // namespace

FileName::FileName(Interpreter& in, std::string_view typed) : in_(in) {
  const size_t length = TrimRight(typed).size();
  if (length == 0 || length > kLongestName) Fail(Error::FileName);
  std::string name(typed);  // with blanks at its end, which the name of an existing file may have
  in.channels->TranslateFileName(name, openOptions_);
  name.resize(TrimRight(name).size());
  special_ = TakeSpecialName(name);
  if (!special_) Prepare(name);
  Restart();
}

bool FileName::TakeSpecialName(std::string_view name) {
  auto take = [&](std::string_view all, std::string_view shortName) {
    prepared_ = all;
    searched_ = false;
    shortName_ = PadRight(shortName, kShortName);
    return true;
  };
  if (name[0] == '[') {
    size_t close = name.find(']');
    return close != name.npos && take(name, name.substr(0, close));
  }
  if (name[0] != '*') return false;
  constexpr std::string_view kMemory = "*memory*";
  if (BeginsIgnoringCase(name, kMemory) &&
      (name.size() == kMemory.size() || name[kMemory.size()] == ';'))
    return take(name.size() == kMemory.size() ? kMemory : name, kMemory);
  for (std::string_view device : {"*windev*", "*winprt*", "*bitmap*", "*pdf*"})
    if (BeginsIgnoringCase(name, device)) return take(name, device);
  return false;
}

void FileName::Prepare(std::string_view name) {
  const FileNameSettings& settings = in_.fileNames;
  shortName_ = PadRight(name, kShortName);
  const char first = name[0];
  inLibrary_ = first == '*' && !settings.libraryFolder.empty();
  const bool rooted = first == '/' || first == '\\';
  const bool keepsStars = first == '<' || first == '>';
  const bool upper = !rooted && in_.parameters[param::kUpperCaseNames];
  const bool lower = !rooted && in_.parameters[param::kLowerCaseNames];
  searched_ = !rooted;

  char previous = 0;
  for (char c : name) {
    if (c == 0 || (c == ';' && inLibrary_ && previous == '*')) break;
    previous = c;
    if (c == '*') {
      prepared_ += keepsStars ? '*' : '_';
    } else if (c == '.' || c == '/' || c == '\\' || c == ':') {
      hasPathMarks_ = true;
      if (c == ':') searched_ = false;
      prepared_ += c;
    } else {
      for (size_t i = 0; i + 1 < settings.substitutions.size(); i += 2)
        if (settings.substitutions[i] == c) {
          c = settings.substitutions[i + 1];
          break;
        }
      prepared_ += upper ? MapByte(c, kUpperCase) : lower ? MapByte(c, kLowerCase) : c;
    }
  }
  if (prepared_.size() > 4 && BeginsIgnoringCase(prepared_, "LPT") &&
      BeginsIgnoringCase(std::string_view(prepared_).substr(4), ";NOBIOSTEST")) {
    prepared_.resize(4);
    shortName_ = PadRight(prepared_, kShortName);
  }
}

void FileName::Restart() {
  libraryFirst_ = inLibrary_;
  libraryLast_ = false;
  typedFirst_ = special_ || in_.parameters[param::kTypedNameFirst];
  typedLast_ = !typedFirst_;
  prefix_ = position_ = 0;
}

void FileName::RestartForCreation() {
  Restart();
  std::swap(libraryFirst_, libraryLast_);
}

bool FileName::Next() {
  auto asTyped = [&] { return special_ ? prepared_ : FullPath(prepared_); };
  auto inLibrary = [&] {
    return in_.fileNames.libraryFolder + '/' + MapBytes(prepared_, kLowerCase);
  };
  if (std::exchange(libraryFirst_, false))
    path_ = inLibrary();
  else if (std::exchange(typedFirst_, false))
    path_ = asTyped();
  else if (searched_ && NextInPrefixes())
    ;
  else if (std::exchange(libraryLast_, false))
    path_ = inLibrary();
  else if (std::exchange(typedLast_, false))
    path_ = asTyped();
  else
    return false;
  in_.fileNames.lastPath = in_.channels->ShownName(path_);
  in_.fileNames.lookedFor = in_.step;
  return true;
}

// An entry may contain several places, separated by blanks.
bool FileName::NextInPrefixes() {
  const auto& prefixes = in_.fileNames.prefixes;
  for (; prefix_ < prefixes.size(); ++prefix_, position_ = 0) {
    if (!prefixes[prefix_].enabled) continue;
    std::string_view entry = prefixes[prefix_].text;
    std::string place;
    while (position_ < entry.size()) {
      std::string_view rest = entry.substr(position_);
      bool usable = TakePiece(rest, place);
      position_ = entry.size() - rest.size();
      if (!usable || place.empty() || place.size() > kLongestName || !IsOnOurDrive(place)) continue;
      path_ = place[0] == '[' ? place : FullPath(place);
      return true;
    }
  }
  return false;
}

// Takes the next place from a prefix entry and inserts the name. Quotes keep blanks together. "*" marks
// where the name goes (by default, the end), and excludes names with path marks; "**" accepts these,
// too. "=" is the name's next character. Returns false if the place can't be used for this name.
bool FileName::TakePiece(std::string_view& entry, std::string& place) const {
  entry = TrimLeft(entry);
  place.clear();
  bool quoted = false, whole = false, usable = true;
  size_t next = 0, i = 0;
  for (; i < entry.size() && (quoted || entry[i] != ' '); ++i) {
    char c = entry[i];
    bool twice = i + 1 < entry.size() && entry[i + 1] == c;
    if (c == '"') {
      if (quoted && twice)
        place += entry[++i];
      else
        quoted = !quoted;
    } else if (c == '*') {
      if (twice)
        ++i;
      else if (hasPathMarks_)
        usable = false;
      place += prepared_;
      whole = true;
    } else if (c == '=') {
      if (next < prepared_.size())
        place += prepared_[next++];
      else
        usable = false;
    } else {
      place += c;
    }
  }
  entry.remove_prefix(i);
  if (!whole && !place.empty()) place += prepared_;
  return usable;
}

}  // namespace vlt
