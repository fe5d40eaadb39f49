// The encoding of a document's file: converts it to the programs' own, and new strings back.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vlt::xml {

// True if all of it is ASCII without control characters, as most strings are.
bool IsPlainAscii(std::string_view text);

class Encoding {
 public:
  // Determines the encoding by the first bytes of a file and its declaration. Returns nullopt if
  // the encoding is neither Unicode nor has one byte per character.
  static std::optional<Encoding> Find(std::string_view file, std::string_view declared);

  int UnitSize() const { return unit_; }  // bytes of a code unit
  // Returns the code unit at an offset of the file; 0 after its end.
  char16_t UnitAt(std::string_view file, size_t at) const;
  void AppendUnit(std::string& out, char16_t unit) const;

  // Appends the byte that programs have for a character. Without one, appends its base letter or
  // "?".
  void AppendByteFor(std::string& out, char32_t character) const;

  // Appends a program's string. Returns false, with a part of it written, if the encoding lacks a
  // character.
  bool Append(std::string& out, std::string_view bytes) const;
  // The same, with <, & and everything else that a parser would read differently as references.
  void AppendText(std::string& out, std::string_view bytes, bool isAttribute) const;

 private:
  enum class Kind { kUtf8, kUtf16, kSingleByte };

  bool AppendCharacter(std::string& out, char32_t character) const;

  Kind kind_ = Kind::kUtf8;
  int unit_ = 1;
  bool isBigEndian_ = false;
  // Files that claim to be ISO-8859-1 often contain Windows-1252: the bytes that only the latter
  // uses are kept.
  bool keepsBytes_ = false;
  std::array<int32_t, 256> characters_{};  // of a single-byte encoding
};

}  // namespace vlt::xml
