#include "channels/channel_kind.h"

#include <algorithm>

#include "base/text.h"
#include "channels/state.h"

namespace vlt {

void AddChannelKind(Interpreter& in, const ChannelKind& kind) {
  StateOf(in).kinds.push_back(&kind);
}

const ChannelKind* KindOfName(Interpreter& in, std::string_view path) {
  const auto& kinds = StateOf(in).kinds;
  const ChannelKind* found = nullptr;
  size_t longest = 0;
  for (const ChannelKind* kind : kinds) {
    for (std::string_view begin : kind->names) {
      if (begin.size() <= longest || !BeginsIgnoringCase(path, begin)) continue;
      found = kind;
      longest = begin.size();
    }
  }
  if (found) return found;
  auto named = std::ranges::find_if(
      kinds, [&](const ChannelKind* kind) { return kind->takesName && kind->takesName(in, path); });
  return named == kinds.end() ? nullptr : *named;
}

std::string ChannelKind::Shown(std::string_view text) const {
  return withoutSecrets ? withoutSecrets(text) : std::string(text);
}

static std::string WithoutPasswords(std::string_view text, std::string_view ends) {
  std::string shown(text);
  for (std::string_view word : {"PSWD=", "PWD=", "PASSWORD="}) {
    for (size_t at = 0; at + word.size() < shown.size(); ++at) {
      if (!BeginsIgnoringCase(std::string_view(shown).substr(at), word)) continue;
      at += word.size();
      // In braces, a value may contain semicolons; a brace in it is doubled.
      size_t end = at;
      if (shown[at] == '{')
        while ((end = shown.find('}', end + 1)) < shown.size() - 1 && shown[end + 1] == '}') ++end;
      end = std::min(shown.find_first_of(ends, end), shown.size());
      if (end < shown.size() && shown[at] == '{') ++end;
      shown.replace(at, end - at, "***");
    }
  }
  return shown;
}

std::string WithoutPasswords(std::string_view text) {
  return WithoutPasswords(text, ";}");
}

// Hides the quoted strings of PASSWORD (1)"...".
static std::string WithoutPasswordTexts(std::string_view text) {
  constexpr std::string_view kWord = "PASSWORD";
  std::string shown;
  bool isInQuotes = false, isOfPassword = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"') isInQuotes = !isInQuotes;
    if (isInQuotes && isOfPassword) {
      if (c == '"') shown += "\"***";
      continue;
    }
    if (!isInQuotes && c == ';') isOfPassword = false;
    if (!isInQuotes && BeginsIgnoringCase(text.substr(i), kWord)) {
      const std::string_view rest = text.substr(i + kWord.size());
      const bool isStatement =
          rest.starts_with(' ') || rest.starts_with('(') || rest.starts_with('"');
      isOfPassword |= isStatement;
    }
    shown += c;
  }
  return shown;
}

std::string StatementWithoutPasswords(std::string_view text) {
  return WithoutPasswords(WithoutPasswordTexts(text), ";}\"");
}

}  // namespace vlt
