// The shipped lexical table.
#pragma once

#include "core/lexicon.h"
#include "project_files.h"

namespace vlt {

inline const Lexicon& ShippedLexicon() {
  static const Lexicon lexicon(FileBytes(BuiltPath("library/_lextbl.en")));
  return lexicon;
}

}  // namespace vlt
