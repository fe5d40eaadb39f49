// "*bitmap*": a page that is a picture. Pictures show it by the name "#3" (its channel), SAVE FILE
// stores it.
//
//     WIDTH=8.5   LENGTH=11   DPI=120   MARGINS=left:top:right:bottom   FORCE6X10=Y   ORIENTATION=LANDSCAPE
#include <algorithm>

#include "base/characters.h"
#include "base/text.h"
#include "channels/channel_kind.h"
#include "channels/named_pictures.h"
#include "devices/page/page_channel.h"
#include "devices/print_backend/canvas_target.h"
#include "devices/printer/printer.h"
#include "devices/printer/settings.h"

namespace vlt {
namespace {

constexpr std::string_view kName = "*bitmap*";
constexpr int kLargestSide = 32767;

// Returns the number without its point, rounded to so many decimals; -1 if it is no number.
int FixedDecimal(std::string_view text, int decimals) {
  // place is 0 until the point is met, then the value of the next decimal. Blanks and commas are
  // skipped, a second point is an error, and an empty text gives 0.
  double value = 0, place = 0;
  for (char c : text) {
    if (c == '.' && place == 0) {
      place = 0.1;
    } else if (IsDigit(c)) {
      value = place > 0 ? value + (c - '0') * place : value * 10 + (c - '0');
      place /= 10;
    } else if (c != ' ' && c != ',') {
      return -1;
    }
  }
  for (int i = 0; i < decimals; ++i) value *= 10;
  // The limit keeps the value within an int. The tiny addition lifts halves that binary fractions
  // leave just too low. "8.5" with 2 decimals gives 850.
  return static_cast<int>(std::min(value, 1e8) + 0.5 + 1e-9);
}

class BitmapChannel : public PageChannel {
 public:
  BitmapChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<CanvasTarget> target,
                const Font& font)
      : PageChannel(i, k, std::move(target), font) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }
  Picture Shown() override {
    // Comes before the copy is taken, so that the picture includes whatever this still draws.
    PrintRun();
    // The cast holds because the constructor accepts no other kind of target.
    return static_cast<CanvasTarget&>(target()).sheet().Shown();
  }
};

}  // namespace

std::unique_ptr<Channel> OpenBitmap(Interpreter& in, Opening& opening) {
  int width = 850, height = 1100, dots = 120;  // hundredths of an inch
  bool isWide = false;
  // Settings may follow the name directly or come as options. Both are joined and read twice: by
  // PrinterSettings, and by the loop below for the size. If one is repeated, the last counts.
  std::string text = opening.path.substr(kName.size()) + ";" + opening.options;
  PrinterSettings settings;
  settings.Apply(text);
  for (std::string_view rest = text; !rest.empty();) {
    std::string_view value = TakePart(rest, ";");
    const std::string name = MapBytes(TakePart(value, "="), kUpperCase);
    if (name == "WIDTH") width = FixedDecimal(value, 2);
    if (name == "LENGTH") height = FixedDecimal(value, 2);
    if (name == "DPI") dots = FixedDecimal(value, 0);
    if (name == "ORIENTATION") isWide = BeginsIgnoringCase(value, "LAND");
  }
  // Also catches the -1 that FixedDecimal returns for a text that is no number.
  if (width < 1 || height < 1 || dots < 10) RaiseError(in, Error::Range);
  if (isWide) std::swap(width, height);
  // 850 hundredths at 120 dots per inch give 1020 dots. The product is taken in 64 bits, because
  // large settings would overflow an int before the check.
  const int64_t across = int64_t{width} * dots / 100, down = int64_t{height} * dots / 100;
  if (across > kLargestSide || down > kLargestSide) RaiseError(in, Error::SystemCall);

  // The fine sizes are thousandths of a dot. At 120 dots per inch, a cell is 12000, or 12 dots,
  // for ten letters per inch; a line is 20000, or 20 dots, for six lines per inch.
  const CanvasPage page{.sheet = {static_cast<int>(across), static_cast<int>(down)},
                        .sheetDotsPerInch = double(dots),
                        .namedMargins = settings.NamedMargins(),
                        .dotsPerInch = dots,
                        .font = {.face = "Courier New", .height = dots / 6.0, .ofLetters = true},
                        .fineCellWidth = dots * 100,
                        .fineLineHeight = dots * 1000 / 6,
                        .forces6x10 = settings.forces6x10,
                        .cellOf = CellLetter(in)};
  auto target = std::make_unique<CanvasTarget>(PaperOf(in).NewPicture(page.sheet), page, false);
  // Holds a reference to the interpreter, which must therefore outlive the target.
  target->loadPicture = [&in](std::string_view name, const PictureRoom& room) {
    return FindPicture(in, name, {.scale = 4, .room = room, .isFromText = true});
  };
  return std::make_unique<BitmapChannel>(in, *opening.kind, std::move(target), page.font);
}

}  // namespace vlt
