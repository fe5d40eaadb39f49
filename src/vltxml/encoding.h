// The encoding of a document's file, and new text written in it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vlt::xml {

// Whether all of it is ASCII without control characters, as most texts are.
bool IsPlainAscii(std::string_view text);

class Encoding {
 public:
  // By the first bytes of a file and what its declaration says. Nothing for an encoding that is
  // neither Unicode nor has one byte for each character.
  static std::optional<Encoding> Find(std::string_view file, std::string_view declared);

  int UnitSize() const { return unit_; }  // bytes of a blank, say
  // The unit at a place of the file; 0 behind its end.
  char16_t UnitAt(std::string_view file, size_t at) const;
  void AppendUnit(std::string& out, char16_t unit) const;

  // Adds the byte that programs have for a character of a document. Without one, its base letter or "?" is added.
  void AppendByteFor(std::string& out, char32_t character) const;

  // Text of programs. False, with a part of it written, when the encoding lacks a character.
  bool Append(std::string& out, std::string_view bytes) const;
  // The same with < & and whatever else would be read as something else written as references.
  void AppendText(std::string& out, std::string_view bytes, bool isAttribute) const;

 private:
  enum class Kind { kUtf8, kUtf16, kSingleByte };

  bool AppendCharacter(std::string& out, char32_t character) const;

  Kind kind_ = Kind::kUtf8;
  int unit_ = 1;
  bool isBigEndian_ = false;
  // Files that say ISO-8859-1 often hold Windows-1252: the bytes that only that one uses stay the same.
  bool keepsBytes_ = false;
  std::array<int32_t, 256> characters_{};  // of a single-byte set
};

}  // namespace vlt::xml
