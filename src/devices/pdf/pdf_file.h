// The objects of a PDF file (version 1.4), written one after the other. Lines end with CR LF.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "devices/page/page_file.h"
#include "devices/pdf/pdf_document.h"
#include "drawing/colour.h"

namespace vlt {

// Return a string object of a PDF file, with its parentheses. PdfText is for text that people read:
// it converts Windows-1252 to PDF's own encoding, or to UTF-16 if that lacks a character.
std::string PdfString(std::string_view bytes);
void AppendPdfString(std::string& to, std::string_view bytes);
std::string PdfText(std::string_view text);
// Formats a number with `count` decimals, whatever the locale is.
std::string Decimals(double value, int count = 3);
std::string ShortDecimal(double value);  // up to 3 decimals, without trailing zeros
// Return an operation such as "10 20 m", and the operands of "rg".
std::string Operation(std::initializer_list<PdfPoint> operands, std::string_view name);
std::string ColourOperands(Rgb colour);

class PdfFile {
 public:
  explicit PdfFile(PageFile& file);

  int Begin();  // returns the number of the new object
  void Line(std::string_view line);
  void End();
  // Writes the stream that follows an object's dictionary, and ends the object.
  void EndWithData(std::string_view bytes);

  int count() const { return static_cast<int>(offsets_.size()); }
  void Finish(int catalog);

 private:
  PageFile& file_;
  std::vector<uint64_t> offsets_;  // where each object begins
};

}  // namespace vlt
