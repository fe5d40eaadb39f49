// LOOKUP: keyed files in which MSG looks up texts.
#include <algorithm>

#include "base/text.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

// Splits a string that may name several files, with the field separator between them.
std::vector<std::string> NamesIn(std::string_view text, char separator) {
  std::vector<std::string> names;
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    if (end > 0) names.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return names;
}

// The file added last is searched first.
void Add(Interpreter& in, const std::string& name) {
  const int number = LowestFreeNumber(in, kFirstLookupChannel);
  Channel& channel = OpenKeyedFile(in, number, name, {.readOnly = true});
  auto& files = StateOf(in).lookupFiles;
  files.insert(files.begin(), &channel);
}

void Drop(Interpreter& in, const std::string& typed) {
  const auto& files = StateOf(in).lookupFiles;
  for (FileName name(in, typed); name.Next();) {
    auto found = std::ranges::find(files, name.Path(), &Channel::path);
    if (found != files.end()) return CloseChannel(in, **found);
  }
  RaiseNoFile(in);
}

void LookupStatement(Interpreter& in, Cursor& c) {
  const auto& files = StateOf(in).lookupFiles;
  if (c.Accept(Token::Pop)) {
    c.ErrClause();
    if (files.empty()) RaiseNoFile(in);
    return CloseChannel(in, *files.front());
  }
  const bool drops = c.Accept(Token::Drop);
  const bool adds = c.Accept(Token::Insert);
  const std::string text(c.Text());
  if (c.Accept(Token::OptBuffers)) c.Integer(2, 30);  // all files share one cache
  c.ErrClause();
  if (drops && text.empty()) RaiseError(in, Error::FileName);
  if (!drops && !adds)
    while (!files.empty()) CloseChannel(in, *files.front());

  std::vector<std::string> names =
      NamesIn(text, static_cast<char>(in.parameters[param::kFieldSeparator]));
  for (auto name = names.rbegin(); name != names.rend(); ++name)
    drops ? Drop(in, *name) : Add(in, *name);
}

}  // namespace

std::optional<std::string> LookUpText(Interpreter& in, std::string_view key) {
  for (Channel* file : std::vector(StateOf(in).lookupFiles)) {
    if (file->closed) continue;  // by the trigger program of another one
    auto record = ReadByKey(in, *file, key);
    if (!record) continue;
    const char end = static_cast<char>(file->separator);
    const std::string_view text = TrimRight(TrimRight(*record, '\0'), end);
    const size_t separator = text.find(end);
    // A key that is a part of the record comes before the text.
    const bool hasKey = !file->keyIsApart && separator != text.npos;
    return std::string(hasKey ? text.substr(separator + 1) : text);
  }
  return std::nullopt;
}

void RegisterLookupStatement(Interpreter& in) {
  in.handlers.Set(Token::Lookup, LookupStatement);
}

}  // namespace vlt
