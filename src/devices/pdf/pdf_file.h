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

// What a PDF file calls a string, with its parentheses. Texts that people read are Windows-1252 here; the
// file has them in its own encoding, or in UTF-16 where that lacks a character.
std::string PdfString(std::string_view bytes);
void AppendPdfString(std::string& to, std::string_view bytes);
std::string PdfText(std::string_view text);
// A number with so many decimals, whatever the machine's language says.
std::string Decimals(double value, int count = 3);
std::string ShortDecimal(double value);  // up to 3 of them, as many as it needs
// "10 20 m", and what stands in front of "rg".
std::string Operation(std::initializer_list<PdfPoint> operands, std::string_view name);
std::string ColourOperands(Rgb colour);

class PdfFile {
 public:
  explicit PdfFile(PageFile& file);

  int Begin();  // the number of the new object
  void Line(std::string_view line);
  void End();
  // What follows the lines of an object's dictionary, and its end.
  void EndWithData(std::string_view bytes);

  int count() const { return static_cast<int>(offsets_.size()); }
  void Finish(int catalog);

 private:
  PageFile& file_;
  std::vector<uint64_t> offsets_;  // where each object begins
};

}  // namespace vlt
