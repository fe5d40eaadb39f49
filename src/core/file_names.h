// Names of files as programs write them, and the places where they are looked for.
//
// A name is first prepared: blanks at its end go, characters are replaced and folded as the
// settings say, a leading "*" means the library. Then it is looked for in one place after the
// other, and the first where it can be opened (or created, or erased) is the file:
//
//   for (FileName name(in, text); name.Next();)
//     if (FindFile(name.Path())) ...
//
// The places, in their order: the library folder (names that begin with "*"), the eleven prefixes
// of the PREFIX statement, the current folder. A name with "/" or "\" in front, or with a drive, is
// looked for only where it says.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace vlt {

class Interpreter;
struct Step;

struct FilePrefix {
  std::string text;  // see FileName::TakePiece for what it may hold
  bool enabled = true;
};

struct FileNameSettings {
  std::array<FilePrefix, 11> prefixes;  // the last one is the programs' own
  std::string libraryFolder;            // empty: there is none
  std::string substitutions;            // pairs of characters, from and to; VLTFLMAP
  std::string lastPath;                 // the place tried last, for error reports
  const Step* lookedFor = nullptr;      // by this statement
  std::string magic = "[Vlt";           // begins every native file; VLT__ID
};

class FileName {
 public:
  // Error::FileName when the name is empty or has 512 characters and more.
  FileName(Interpreter& in, std::string_view typed);

  // Goes on to the next place to look in; false behind the last.
  bool Next();
  const std::string& Path() const { return path_; }
  // Begins again with the first place.
  void Restart();
  // The same for a new file: the library comes last.
  void RestartForCreation();

  const std::string& Prepared() const { return prepared_; }
  // Devices, databases and the like ("[odb]...", "*memory*"): the name is all there is.
  bool IsSpecial() const { return special_; }
  const std::string& ShortName() const { return shortName_; }  // always 12 characters
  // What the prefix file wants to be added to the OPT= text of the file.
  const std::string& OpenOptions() const { return openOptions_; }

 private:
  bool TakeSpecialName(std::string_view name);
  void Prepare(std::string_view name);
  bool NextInPrefixes();
  bool TakePiece(std::string_view& entry, std::string& place) const;

  Interpreter& in_;
  std::string prepared_, shortName_, openOptions_, path_;
  bool special_ = false;
  bool inLibrary_ = false;     // the name began with "*"
  bool searched_ = true;       // in the prefixes
  bool hasPathMarks_ = false;  // . / \ or :
  bool libraryFirst_ = false, libraryLast_ = false, typedFirst_ = false, typedLast_ = false;
  size_t prefix_ = 0, position_ = 0;  // where the search in the prefixes stands
};

}  // namespace vlt
