/*
 * Paints what surrounds the text of a window: paper beyond and below the outermost cells, then a
 * title bar and a border. The paper takes its colour from the window's own cells, the title bar
 * and border from the desktop. Callers must paint the paper before the frame, which covers part of
 * it.
 */
#include "window/window_frame.h"

#include <algorithm>

#include "drawing/pictures.h"

namespace vlt {

static void Fill(Canvas& canvas, Box box, Rgb colour) {
  canvas.Shape({.box = box}, {.style = Pen::kNone}, {.pattern = Brush::kSolid, .colour = colour});
}

// The first cell of the last line stands for the whole window, so the window needs at least one
// line.
static Rgb PaperOf(const TextWindow& window, const ShownColours& colours) {
  return colours.Of(window.At(0, window.place.height - 1).attributes).ground;
}

void DrawPaperAround(Canvas& canvas, const TextWindow& window, Size text, Size room,
                     const ShownColours& colours) {
  // The strips don't overlap: the right one includes the corner. With text of 640 x 400 in a room
  // of 700 x 450, they are 60 x 450 and 640 x 50.
  const Rgb paper = PaperOf(window, colours);
  if (room.width > text.width)
    Fill(canvas, {text.width, 0, room.width - text.width, std::max(room.height, text.height)},
         paper);
  if (room.height > text.height)
    Fill(canvas, {0, text.height, text.width, room.height - text.height}, paper);
}

void DrawFramePaper(Canvas& canvas, const TextWindow& window, Size cells, Size cell,
                    const ShownColours& colours) {
  const int width = cells.width * cell.width;
  // The side strips lie between the top and bottom lines. For 25 lines of 16 points, bottom is 384
  // and inside is 368.
  const int bottom = (cells.height - 1) * cell.height, inside = bottom - cell.height;
  const Rgb paper = PaperOf(window, colours);
  Fill(canvas, {0, 0, width, cell.height}, paper);
  Fill(canvas, {0, bottom, width, cell.height}, paper);
  Fill(canvas, {0, cell.height, cell.width, inside}, paper);
  Fill(canvas, {width - cell.width, cell.height, cell.width, inside}, paper);
}

// On light desktops the background stays white, whatever colour the desktop's windows have.
ColourPair OwnColours(const ui::Desktop& desktop) {
  constexpr double kClear = 7;
  const ColourPair own{desktop.isDark ? desktop.faceText : desktop.fieldText,
                       desktop.isDark ? desktop.face : kWhite};
  // Desktop colours with a contrast below 7 are dropped for the default pair.
  return Contrast(own.text, own.ground) >= kClear ? own : ColourPair{};
}

// Uses a pale selection colour, so that the frame doesn't distract from selected items in the window.
static Rgb BarColour(const WindowFrame& frame, const ui::Desktop& desktop) {
  constexpr int kShare = 30;  // percent
  const Rgb ground = OwnColours(desktop).ground;
  return frame.isCurrent ? Blend(desktop.selection, ground, kShare) : desktop.face;
}

Rgb TitleColour(const WindowFrame& frame, const ui::Desktop& desktop) {
  const Rgb text = frame.isCurrent ? OwnColours(desktop).text : desktop.faceText;
  // The bar is tinted, so the contrast checked in OwnColours doesn't hold for it and is ensured
  // again.
  return WithContrast(text, BarColour(frame, desktop));
}

void DrawWindowFrame(Canvas& canvas, const WindowFrame& frame, const ui::Desktop& desktop) {
  const Box whole{0, 0, frame.size.width, frame.size.height};
  const Box bar{0, 0, whole.width, frame.barHeight};
  const Rgb edge = frame.isCurrent ? desktop.selection : desktop.border;
  Fill(canvas, bar, BarColour(frame, desktop));
  TextLook look{.font = desktop.menuFont, .colour = TitleColour(frame, desktop)};
  // Must be set before measuring, as bold text has another width.
  look.font.bold = frame.isCurrent;
  const Size title = canvas.Measure(frame.title, look.font);
  const int room = bar.width - frame.buttons, least = frame.barHeight / 4;
  canvas.Clip({0, 0, room, bar.height});
  // Centred on the whole bar, but moved left to keep clear of the buttons. With a bar of 400,
  // buttons of 90 and a bar height of 20, a title of 250 starts at 60 instead of 75. One of 350
  // starts at 5 and is clipped at 310.
  canvas.Text(
      {std::clamp((bar.width - title.width) / 2, least, std::max(room - title.width, least)),
       (bar.height - title.height) / 2},
      frame.title, look);
  canvas.Clip({});
  canvas.Shape({.box = whole}, {.colour = edge}, {});
}

}  // namespace vlt
