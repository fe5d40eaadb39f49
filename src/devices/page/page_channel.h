// Channels that print pages: a grid of cells with mnemonics, which is drawn run by run.
//
// A run is the text between two moves, mnemonics or ends of statements. Each run begins exactly at
// its column, so a proportional font never shifts the grid. Numbers can be made to end ('JR'), or
// to have their decimal point ('JD'), where they would in cells.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "channels/channel.h"
#include "devices/page/page_target.h"
#include "drawing/mnemonic_stream.h"
#include "drawing/palette.h"

namespace vlt {

class PageChannel : public Channel, private TextSink {
 public:
  PageChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<PageTarget> target,
              const Font& font);

  void PutText(std::string_view text) override { stream_.Write(text, *this); }
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  int Column() override { return column_; }
  int Line() override { return line_; }
  void EndText(const Request&) override { PrintRun(); }
  Answer Write(const Request&, std::string_view record) override;
  DeviceFacts AsDevice() override;
  void Resize(int columns, int lines) override;
  Size TextSize(std::string_view text, std::string_view font, int width) override;
  std::string Fonts(std::string_view query) override { return target_->Fonts(query); }
  int page() const { return page_; }  // a different number for each channel that is opened

 protected:
  void PrintRun();
  PageTarget& target() { return *target_; }
  bool IsAborted() const { return isAborted_; }

 private:
  enum class Justify { kLeft, kRight, kCentre, kDecimal };
  struct Pitch {  // letters of another width, until EndPitch
    Font font;
    int fineCell;
    int lower;
    bool endsWithLine;
  };

  void Print(std::string_view text) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;

  const Font& font() const { return pitch_ ? pitch_->font : font_; }
  // Returns the cell width of the letters that are printed now.
  int FineCell() const { return pitch_ ? pitch_->fineCell : fineCellWidth_; }
  void SetCell(int fineWidth);
  int Across(size_t cells) const;
  Point Place(int column) const;
  PageState State() const {
    return {palette_, look_, fineCellWidth_, fineLineHeight_, font_.height, Place(column_)};
  }
  int FineLineGap() const;
  void MeasureFont();
  void MeasureGrid();
  void SetPitch(const Font& font, bool endsWithLine);
  void ScalePitch(uint16_t code, int up, int down);
  void EndPitch();
  void EndLine();
  void EndPage();
  bool SetLook(uint16_t code);
  bool SetJustification(uint16_t code);
  bool RunDefinition(uint16_t code);
  void SetColour(bool behind, std::string_view data);
  void PrintLineCharacters(Point at, const TextLook& look);
  bool PrintSeparator(Point at, const TextLook& look);
  int JustifiedX(int x, const Font& font) const;

  const int page_;
  std::unique_ptr<PageTarget> target_;
  MnemonicStream stream_;
  Palette palette_;
  std::string run_;  // ends at column_
  int column_ = 0, line_ = 0;
  int printedTo_ = 0;  // the highest column on this line
  int fineCellWidth_ = 0, fineLineHeight_ = 0, columns_ = 0, lines_ = 0;
  int64_t fineShift_ = 0;  // how far the letters of a pitch have fallen behind the grid
  Attributes look_{0x70000};
  Font font_;
  std::optional<Pitch> pitch_;
  Justify justify_ = Justify::kLeft;
  bool isNumeric_ = false;        // JN
  bool drawsSeparators_ = false;  // +S
  bool isAborted_ = false;
};

}  // namespace vlt
