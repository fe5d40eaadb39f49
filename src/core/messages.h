// The texts of the system in one language: errors by their numbers, names of months and days, and the
// tables of capital, small and folded letters.
//
// The file "_mlfile." and a language code: records of 80 bytes, filled up with zeros, record N at N x 80.
//   0-127    the texts of the errors        129-135  names of months, days and halves of the day
//   128      the question at a page's end   136      the names that ERR("*") lists
//   140-143, 144-147, 148-151               capital, small and folded letters, 64 bytes each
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
  std::string_view Text(int record) const;  // empty when there is none
  // One of the three tables of letters, by its first record.
  bool ReadTable(int record, std::array<uint8_t, 256>& table) const;

 private:
  std::string file_;
};

}  // namespace vlt
