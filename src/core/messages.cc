/*
 * Cuts texts and letter tables out of a file held in memory, and finds the wording for an error
 * number by asking several sources in turn, the first that has one winning.
 */
#include "core/messages.h"

#include <cstdint>
#include <cstring>

#include "base/text.h"
#include "core/interpreter.h"
#include "platform/os_error.h"

namespace vlt {

std::string_view Messages::Text(int record) const {
  size_t place = static_cast<size_t>(record) * kRecord;
  // A negative record gives a huge offset, so it is rejected before the offset is used.
  if (record < 0 || place >= file_.size()) return {};
  return TrimRight(std::string_view(file_).substr(place, kRecord), '\0');
}

bool Messages::ReadTable(int record, std::array<uint8_t, 256>& table) const {
  constexpr size_t kPart = 64;
  if ((record + 4) * kRecord > file_.size()) return false;
  // Only the first 64 of each record's 80 bytes belong to the table: table byte 64 is byte 0 of
  // the second record.
  for (size_t part = 0; part < 4; ++part)
    std::memcpy(table.data() + part * kPart, file_.data() + (record + part) * kRecord, kPart);
  return true;
}

std::string ErrorText(Interpreter& in, int error) {
  if (error == -1) return in.errors.texts.Library();
  auto own = in.messageTexts.find(error);
  if (own != in.messageTexts.end()) return own->second;
  if (const std::string* text = in.errors.texts.Own(error)) return *text;
  if (error == static_cast<int>(Error::IsDirectory)) return "Is a directory";
  constexpr int kSystem = static_cast<int>(Error::SystemBase);
  // The system's own codes are shifted up by SystemBase, which is taken off again here.
  if (error >= kSystem) return OsErrorText(error - kSystem);
  std::string_view text = in.messages.Text(error);
  if (!text.empty()) return std::string(text);
  return "Error:" + ZeroPadded(error, 3);
}

}  // namespace vlt
