// File names as programs write them, and where to look for the files.
//
// A name is prepared first: blanks at its end are removed, and characters are replaced and converted
// to upper or lower case as the settings say. A leading "*" means the library. Then the caller tries
// one place after the other. The file is the first one that it can open (or create, or erase):
//
//   for (FileName name(in, text); name.Next();)
//     if (FindFile(name.Path())) ...
//
// The places, in this order: the library folder (for names that begin with "*"), the eleven prefixes of the PREFIX
// statement, the current folder. A name that begins with "/" or "\", or has a drive, is only tried as it is.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace vlt {

class Interpreter;
struct Step;

struct FilePrefix {
  std::string text;  // syntax: see FileName::TakePiece
  bool enabled = true;
};

struct FileNameSettings {
  std::array<FilePrefix, 11> prefixes;  // the last one is that of PREFIX PROGRAM
  std::string libraryFolder;            // empty if there is none
  std::string substitutions;            // pairs of characters, from and to; VLTFLMAP
  std::string lastPath;                 // the last place that was tried, for error reports
  const Step* lookedFor = nullptr;      // the statement that tried it
  std::string magic = "[Vlt";           // first bytes of every native file; VLT__ID
};

class FileName {
 public:
  // Raises Error::FileName if the name is empty or has more than 511 characters.
  FileName(Interpreter& in, std::string_view typed);

  // Moves to the next place. Returns false after the last one.
  bool Next();
  const std::string& Path() const { return path_; }
  // Starts again before the first place.
  void Restart();
  // The same for a new file: the library comes after the prefixes.
  void RestartForCreation();

  const std::string& Prepared() const { return prepared_; }
  // Returns true for devices, databases and the like ("[odb]...", "*memory*"): their names aren't looked for anywhere.
  bool IsSpecial() const { return special_; }
  const std::string& ShortName() const { return shortName_; }  // always 12 characters
  // Options that the prefix file adds to the OPT= of the file.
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
  bool searched_ = true;       // the prefixes are tried
  bool hasPathMarks_ = false;  // . / \ or :
  bool libraryFirst_ = false, libraryLast_ = false, typedFirst_ = false, typedLast_ = false;
  size_t prefix_ = 0, position_ = 0;  // the current place in the prefixes
};

}  // namespace vlt
