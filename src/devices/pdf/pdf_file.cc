/*
 * Writes the numbered objects of a PDF file and the table that tells readers where they are, and
 * formats the strings and numbers inside them. An object is opened with Begin, filled with Line,
 * and closed by either End or EndWithData. Begin notes the offset at which the object starts, and
 * Finish turns these offsets into the table, so it has to come last. The trailer names object 1 as
 * the document's information, so that object must be begun first.
 */
#include "devices/pdf/pdf_file.h"

#include <algorithm>
#include <charconv>

#include "base/encoding.h"

namespace vlt {
namespace {

// True if the character is the same in Windows-1252 and in PDF's own encoding.
bool IsSameInPdf(char c) {
  const uint8_t byte = static_cast<uint8_t>(c);
  // From 0x80 to 0xA0 the encodings differ, so a euro sign (0x80) makes PdfText choose UTF-16.
  return (byte >= 0x20 && byte < 0x7F) || (byte > 0xA0 && byte != 0xAD);
}

std::string OffsetLine(uint64_t offset) {
  // Entries must be exactly 20 bytes long: 18 here and 2 for the CR LF of Line. Offset 17 gives
  // "0000000017 00000 n".
  std::string digits = std::to_string(offset);
  return digits.insert(0, 10 - std::min<size_t>(digits.size(), 10), '0') + " 00000 n";
}

}  // namespace

void AppendPdfString(std::string& to, std::string_view bytes) {
  to += '(';
  while (!bytes.empty()) {
    // A bare CR inside a string would be read as a line feed, so it is escaped like the
    // parentheses and the backslash.
    const auto special = std::ranges::find_if(
        bytes, [](char c) { return c == '(' || c == ')' || c == '\\' || c == '\r'; });
    to.append(bytes.begin(), special);
    bytes = {special, bytes.end()};
    if (bytes.empty()) break;
    to += '\\';
    to += bytes[0] == '\r' ? 'r' : bytes[0];
    bytes.remove_prefix(1);
  }
  to += ')';
}

std::string PdfString(std::string_view bytes) {
  std::string text;
  AppendPdfString(text, bytes);
  return text;
}

std::string PdfText(std::string_view text) {
  if (std::ranges::all_of(text, IsSameInPdf)) return PdfString(text);
  // These two bytes announce UTF-16 with the high byte first.
  std::string wide = "\xFE\xFF";
  for (char c : text) {
    const uint16_t unit = static_cast<uint16_t>(ToUnicode(c));
    wide += static_cast<char>(unit >> 8);
    wide += static_cast<char>(unit);
  }
  return PdfString(wide);
}

std::string Decimals(double value, int count) {
  char digits[64];
  const auto end =
      std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, count);
  return std::string(digits, end.ptr);
}

std::string ShortDecimal(double value) {
  std::string digits = Decimals(value);
  // Needs the decimal point, or 100 would become 1. 2.500 gives "2.5", 3.000 gives "3", and
  // -0.0001 ends as "-0", hence the last line.
  digits.erase(digits.find_last_not_of('0') + 1);
  if (digits.back() == '.') digits.pop_back();
  return digits == "-0" ? "0" : digits;
}

std::string Operation(std::initializer_list<PdfPoint> operands, std::string_view name) {
  std::string text;
  for (const PdfPoint& operand : operands)
    text.append(ShortDecimal(operand.x)).append(" ").append(ShortDecimal(operand.y)).append(" ");
  return text.append(name);
}

std::string ColourOperands(Rgb colour) {
  return Decimals(colour.red / 255.0) + " " + Decimals(colour.green / 255.0) + " " +
         Decimals(colour.blue / 255.0);
}

PdfFile::PdfFile(PageFile& file) : file_(file) {
  Line("%PDF-1.4");
}

void PdfFile::Line(std::string_view line) {
  file_.Write(line);
  file_.Write("\r\n");
}

int PdfFile::Begin() {
  // Stored before the header line is written. As count() includes it, numbers start at 1.
  offsets_.push_back(file_.size());
  Line(std::to_string(count()) + " 0 obj");
  return count();
}

void PdfFile::End() {
  Line("endobj");
}

void PdfFile::EndWithData(std::string_view bytes) {
  Line("stream");
  file_.Write(bytes);
  Line("\nendstream");
  End();
}

void PdfFile::Finish(int catalog) {
  const uint64_t table = file_.size();
  // One more than the objects, for entry 0, which heads the list of free ones.
  const std::string size = std::to_string(count() + 1);
  Line("xref");
  Line("0 " + size);
  Line("0000000000 65535 f");
  for (uint64_t offset : offsets_) Line(OffsetLine(offset));
  Line("trailer");
  Line("<< /Size " + size);
  Line("/Root " + std::to_string(catalog) + " 0 R");
  Line("/Info 1 0 R");
  Line(">>");
  Line("startxref");
  Line(std::to_string(table));
  Line("%%EOF");
}

}  // namespace vlt
