// The system's texts in one language: messages of errors, names of months and days, and the tables
// for upper case, lower case and case-insensitive comparison.
//
// They are read from the file "_mlfile." plus a language code: records of 80 bytes, padded with
// zeros. Record N begins at offset N x 80.
//   0-127    messages of errors             129-135  names of months, days and halves of the day
//   128      the question at a page's end   136      the names that ERR("*") lists
//   140-143, 144-147, 148-151               upper case, lower case and folded letters, 64 bytes each
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace vlt {

class Messages {
 public:
  static constexpr size_t kRecord = 80;

  Messages() = default;
  explicit Messages(std::string file) : file_(std::move(file)) {}

  bool IsOpen() const { return !file_.empty(); }
  std::string_view Text(int record) const;  // empty if there is none
  // Reads one of the three tables of letters, given by its first record. Returns false if the file
  // is too short.
  bool ReadTable(int record, std::array<uint8_t, 256>& table) const;

 private:
  std::string file_;
};

}  // namespace vlt
