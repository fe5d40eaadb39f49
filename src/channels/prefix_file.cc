// The prefix file: a keyed file that translates the names that programs use for files to names on disk. A record
// contains the other name and, after the field separator, additions to the options of OPEN.
#include <algorithm>

#include "base/text.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

bool IsPrintable(char c) {
  return c >= ' ' && c <= '~';
}

// PREFIX FILE name [,NBF=buffers] [,ERR=target]
void PrefixFileStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::File);
  if (Channel* before = StateOf(in).prefixFile) CloseChannel(in, *before);
  std::string name(c.Text());
  if (c.Accept(Token::OptBuffers)) c.Integer(2, 30);  // all files share one cache
  c.ErrClause();
  if (!name.empty()) StateOf(in).prefixFile = &OpenKeyedFile(in, kPrefixFileChannel, name, {});
}

}  // namespace

void TranslateFileName(Interpreter& in, std::string& name, std::string& options) {
  const std::string key = in.parameters[param::kCapitalLookups] ? MapBytes(name, kUpperCase) : name;
  const std::string record = ReadByKey(in, *StateOf(in).prefixFile, key).value_or("");
  const char separator = static_cast<char>(StateOf(in).prefixFile->separator);
  std::string_view text = record;
  while (!text.empty() && (text.back() == '\0' || text.back() == separator)) text.remove_suffix(1);
  std::string_view other = text.substr(0, text.find(separator));
  if (other.empty() || !std::ranges::all_of(other, IsPrintable)) return;
  if (other.size() < text.size()) options = text.substr(other.size() + 1);
  name = other;
}

void RegisterPrefixFileStatement(Interpreter& in) {
  in.handlers.Set(Token::Prefix, Token::File, PrefixFileStatement);
}

}  // namespace vlt
