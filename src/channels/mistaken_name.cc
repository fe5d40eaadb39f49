#include "channels/mistaken_name.h"

#include "base/text.h"
#include "channels/channel_kind.h"
#include "platform/listed_name.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr std::string_view kSeparators = "/\\";

// Characters that change a name wherever they stand: "*" is replaced, and blanks at the end are removed.
bool HasOtherLetters(std::string_view name) {
  return name.find_first_of("\\*") != name.npos || name.ends_with(' ');
}

bool MayMeanDevice(std::string_view name) {
  return name[0] == '[' || name[0] == '_' || name.substr(1).starts_with(':') ||
         IsPortName(name.substr(0, name.find(';')));
}

bool MeansDevice(Interpreter& in, std::string_view name) {
  return name.substr(1).starts_with(':') || KindOfName(in, name) ||
         !FullPath(name).starts_with('/');
}

// "in/..\wages" may be a file in the folder "in": everything before a separator may be a folder.
bool IsMistaken(Interpreter& in, std::string_view name) {
  if (!HasOtherLetters(name))
    return MayMeanDevice(name) && IsInListOf({}, name) && MeansDevice(in, name);
  for (size_t begin = 0; begin < name.size() && HasOtherLetters(name.substr(begin));) {
    if (IsInListOf(name.substr(0, begin), name.substr(begin))) return true;
    const size_t separator = name.find_first_of(kSeparators, begin);
    if (separator == name.npos) break;
    begin = separator + 1;
  }
  return false;
}

}  // namespace

void RefuseMistakenName(Interpreter& in, std::string_view typed, LibraryNames ofLibrary) {
  // The system itself runs programs such as "*start.up". Nobody may prevent that by a file with this name.
  const bool isOfLibrary = typed.starts_with('*') && typed.find('\\') == typed.npos;
  if (typed.empty() || (isOfLibrary && ofLibrary == LibraryNames::kPass && !KindOfName(in, typed)))
    return;
  // Programs also keep names in fields of a fixed length.
  const std::string_view meant = TrimRight(typed);
  if (IsMistaken(in, typed) ||
      (meant.size() < typed.size() && !meant.empty() && IsMistaken(in, meant)))
    RaiseErrorWithHint(in, Error::NotAllowed,
                       "A file has this name, but here the name means something else. "
                       "OPEN (1)\".\" lists names that open the files");
}

}  // namespace vlt
