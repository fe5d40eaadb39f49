/*
 * Asks fontconfig for installed fonts and for substitutes of a family, through functions looked up
 * at run time, so the program also starts without that library. Library() loads it once for all
 * callers, and each of them checks isThere before it calls anything. ListFonts() copies the
 * patterns it gets into SystemFont values and sorts them; FamiliesLike() lets the configured rules
 * extend a pattern and reads the names back. Everything returned is a copy, so the library's
 * objects can be released before the functions end.
 */
#include "drawing/system_fonts.h"

#include <algorithm>
#include <memory>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/library.h"
#include "platform/thread.h"

namespace vlt {
namespace {

struct Config;  // types of the library
struct Pattern;
struct ObjectSet;
// The library allocates these sets itself, so the order and types of the members must stay as in
// its own FcFontSet.
struct FontSet {
  int count, room;
  Pattern** patterns;
};
// Laid out like FcValue, which the library fills in. `type` tells which member of the union is
// valid.
struct FontValue {
  int type;
  union {
    const char* text;
    double number;
  };
};

// The functions in use, with their signatures written out by hand. The compiler can't check them
// against the library.
struct FontLibrary {
  Libraries libraries;
  bool isThere = false;

  int (*readSettings)();
  Config* (*newConfig)();
  int (*addFolder)(Config*, const char* folder);
  void (*dropConfig)(Config*);
  FontSet* (*fontsOf)(Config*, int set);
  Pattern* (*newPattern)();
  int (*addText)(Pattern*, const char* name, const char* text);
  void (*dropPattern)(Pattern*);
  ObjectSet* (*newObjects)();
  int (*addObject)(ObjectSet*, const char* name);
  void (*dropObjects)(ObjectSet*);
  FontSet* (*list)(Config*, Pattern*, ObjectSet*);
  void (*dropSet)(FontSet*);
  int (*getText)(const Pattern*, const char* name, int index, const char** text);
  int (*getNumber)(const Pattern*, const char* name, int index, int* number);
  int (*substitute)(Config*, Pattern*, int kind);
  int (*getWithBinding)(const Pattern*, const char* name, int index, FontValue*, int* binding);

  FontLibrary() {
    const int64_t library = libraries.Load("libfontconfig.so.1");
    isThere = library != 0;
    const auto find = [&](auto& entry, std::string_view name) {
      entry =
          reinterpret_cast<std::remove_reference_t<decltype(entry)>>(libraries.Find(library, name));
      // A single missing function makes the whole library count as absent, so no caller has to
      // test separate pointers.
      isThere &= entry != nullptr;
    };
    find(readSettings, "FcInit");
    find(newConfig, "FcConfigCreate");
    find(addFolder, "FcConfigAppFontAddDir");
    find(dropConfig, "FcConfigDestroy");
    find(fontsOf, "FcConfigGetFonts");
    find(newPattern, "FcPatternCreate");
    find(addText, "FcPatternAddString");
    find(dropPattern, "FcPatternDestroy");
    find(newObjects, "FcObjectSetCreate");
    find(addObject, "FcObjectSetAdd");
    find(dropObjects, "FcObjectSetDestroy");
    find(list, "FcFontList");
    find(dropSet, "FcFontSetDestroy");
    find(getText, "FcPatternGetString");
    find(getNumber, "FcPatternGetInteger");
    find(substitute, "FcConfigSubstitute");
    find(getWithBinding, "FcPatternGetWithBinding");
  }
};

// Never unloaded: other libraries that draw use it as well.
const FontLibrary& Library() {
  // The static reference is set once even if several threads come first together. The object stays
  // on the heap, so no destructor runs at exit.
  static const FontLibrary& library = *new FontLibrary;
  return library;
}

SystemFont FontFrom(const FontLibrary& library, const Pattern* pattern) {
  // Limits on fontconfig's own scales, where a bold weight is 200 and not 700.
  constexpr int kSemiBold = 180, kMonospaced = 100;
  const auto text = [&](const char* name) {
    // A property that the font lacks leaves the empty text in place, and 0 in the function for
    // numbers below. Index 0 takes the first value where a font has several, such as family names
    // in other languages.
    const char* found = "";
    library.getText(pattern, name, 0, &found);
    return std::string(found);
  };
  const auto number = [&](const char* name) {
    int found = 0;
    library.getNumber(pattern, name, 0, &found);
    return found;
  };
  return {.family = FromUtf8(text("family")),
          .style = FromUtf8(text("style")),
          .file = text("file"),
          .bold = number("weight") >= kSemiBold,
          .italic = number("slant") > 0,
          .isFixed = number("spacing") >= kMonospaced,
          .isSymbols = text("family").find("Symbol") != std::string::npos,
          .isTrueType = text("fontformat") == "TrueType"};
}

}  // namespace

std::thread StartReadingFonts() {
  // Library() runs here, in the caller's thread; only reading the settings moves to the new one.
  // The caller gets the thread and has to join or detach it.
  return StartThread([&library = Library()] {
    if (library.isThere) library.readSettings();
  });
}

std::vector<SystemFont> ListFonts(const std::string& folder) {
  const FontLibrary& library = Library();
  std::vector<SystemFont> fonts;
  if (!library.isThere) return fonts;
  const auto add = [&](const FontSet* set) {
    for (int i = 0; set && i < set->count; ++i)
      fonts.push_back(FontFrom(library, set->patterns[i]));
  };
  if (folder.empty()) {
    // An empty pattern matches every font.
    const std::unique_ptr<Pattern, void (*)(Pattern*)> all(library.newPattern(),
                                                           library.dropPattern);
    const std::unique_ptr<ObjectSet, void (*)(ObjectSet*)> wanted(library.newObjects(),
                                                                  library.dropObjects);
    // The listed patterns carry only these properties. One that FontFrom() reads but this list
    // lacks would come back empty or 0.
    for (const char* name : {"family", "style", "file", "weight", "slant", "spacing", "fontformat"})
      library.addObject(wanted.get(), name);
    // This set belongs to the caller and is dropped after copying. The set from fontsOf in the
    // other branch belongs to its configuration and goes with it.
    FontSet* set = library.list(nullptr, all.get(), wanted.get());
    add(set);
    if (set) library.dropSet(set);
  } else {
    constexpr int kOfApplication = 1;
    // A fresh configuration holds no system fonts, so its application set contains just those of
    // the folder.
    const std::unique_ptr<Config, void (*)(Config*)> config(library.newConfig(),
                                                            library.dropConfig);
    library.addFolder(config.get(), folder.c_str());
    add(library.fontsOf(config.get(), kOfApplication));
  }
  std::erase_if(fonts, [](const SystemFont& font) { return font.family.empty(); });
  std::ranges::sort(fonts, [](const SystemFont& a, const SystemFont& b) {
    if (const int order = CompareIgnoringCase(a.family, b.family)) return order < 0;
    // Plain is 0, bold 1, italic 2, and both 3. Within a rank the shorter style name goes first,
    // so "Bold" precedes "Condensed Bold".
    const auto rank = [](const SystemFont& f) { return f.bold + 2 * f.italic; };
    return std::tuple(rank(a), a.style.size(), a.style) <
           std::tuple(rank(b), b.style.size(), b.style);
  });
  return fonts;
}

std::vector<std::string> FamiliesLike(std::string_view family) {
  // Fallbacks for any font at all are bound weakly.
  constexpr int kForPattern = 0, kWeakly = 0, kText = 3;
  const FontLibrary& library = Library();
  std::vector<std::string> families;
  if (!library.isThere) return families;
  const std::unique_ptr<Pattern, void (*)(Pattern*)> pattern(library.newPattern(),
                                                             library.dropPattern);
  library.addText(pattern.get(), "family", EncodeText(family, {}).c_str());
  // Applies the configured rules to the pattern, which adds further families to it in order of
  // preference.
  library.substitute(nullptr, pattern.get(), kForPattern);
  FontValue value;
  int binding = 0;
  // Result 0 means found; the first index past the last family ends the loop. The text belongs to
  // the pattern, so it is converted while that still exists.
  for (int i = 0; library.getWithBinding(pattern.get(), "family", i, &value, &binding) == 0; ++i)
    if (binding != kWeakly && value.type == kText) families.push_back(FromUtf8(value.text));
  return families;
}

}  // namespace vlt
