// Menus on a text terminal.
#include <algorithm>
#include <utility>

#include "terminal/key_definitions.h"
#include "terminal/popup.h"
#include "terminal/terminal.h"
#include "terminal/text_dialogs.h"

namespace vlt {
namespace {

constexpr int kBeside = 2;  // the menu was closed by a click elsewhere

bool IsLine(const ui::MenuItem& item) {
  return item.text.empty() && item.items.empty();
}
bool CanBeChosen(const ui::MenuItem& item) {
  return item.enabled && !IsLine(item);
}

// Returns the item with that access key, if it can be chosen.
std::optional<size_t> ItemOf(const ui::Menu& menu, int letter) {
  const auto found = std::ranges::find_if(menu, [letter](const ui::MenuItem& item) {
    return letter && CanBeChosen(item) && Caption(item.text).IsMeant(letter);
  });
  if (found == menu.end()) return std::nullopt;
  return static_cast<size_t>(found - menu.begin());
}

// Returns the next item in that direction that can be chosen. Wraps around.
size_t Step(const ui::Menu& menu, size_t from, int by) {
  for (size_t tries = 0; tries < menu.size(); ++tries) {
    from = (from + menu.size() + static_cast<size_t>(by + 1) - 1) % menu.size();
    if (CanBeChosen(menu[from])) break;
  }
  return from;
}

// An open menu with its items one below the other. A long menu scrolls.
class OpenMenu {
 public:
  OpenMenu(Screen& screen, const ui::Menu& menu, Point corner)
      : menu_(menu),
        corner_(corner),
        width_(WidthOf(menu)),
        popup_(screen, {corner.x + 1, corner.y + 1, width_, static_cast<int>(menu.size())}, ""),
        at_(Step(menu, menu.size() - 1, 1)) {}

  void Show() {
    const auto height = static_cast<size_t>(popup_.height());
    top_ = std::clamp(top_, at_ >= height ? at_ - height + 1 : 0, at_);
    for (size_t row = 0; row < height && top_ + row < menu_.size(); ++row) {
      const ui::MenuItem& item = menu_[top_ + row];
      const Caption caption(item.text);
      std::string text = (item.checked ? "* " : "  ") + caption.shown;
      text.resize(static_cast<size_t>(popup_.width()) - 2, ' ');
      text += item.items.empty() ? "  " : "> ";
      if (IsLine(item)) text.assign(static_cast<size_t>(popup_.width()), '-');
      popup_.WriteLine(static_cast<int>(row), text,
                       top_ + row == at_   ? Popup::kMarked
                       : CanBeChosen(item) ? Popup::kPlain
                                           : Popup::kPale,
                       caption.letter < 0 ? -1 : caption.letter + 2);
    }
  }

  const ui::MenuItem& marked() const { return menu_[at_]; }
  Point CornerBeside() const {  // position of the submenu of the selected item
    return {corner_.x + width_, corner_.y + static_cast<int>(at_ - top_)};
  }

  void Move(int key) {
    if (key == kSpecial + kKeyUp) at_ = Step(menu_, at_, -1);
    if (key == kSpecial + kKeyDown) at_ = Step(menu_, at_, 1);
    if (key == kSpecial + kKeyHome) at_ = Step(menu_, menu_.size() - 1, 1);
    if (key == kSpecial + kKeyEnd) at_ = Step(menu_, 0, -1);
  }
  bool ScrollsBy(int key) const {
    const bool isLong = static_cast<size_t>(popup_.height()) < menu_.size();
    return isLong && (key == kSpecial + kKeyUp || key == kSpecial + kKeyDown ||
                      key == kSpecial + kKeyHome || key == kSpecial + kKeyEnd);
  }
  // These two functions select an item. They return false if there is none, or it can't be chosen.
  bool TakeLetter(int letter) {
    const std::optional<size_t> meant = ItemOf(menu_, letter);
    at_ = meant.value_or(at_);
    return meant.has_value();
  }
  bool TakeClick(Point place) {
    const size_t clicked = top_ + static_cast<size_t>(place.y);
    if (clicked >= menu_.size() || !CanBeChosen(menu_[clicked])) return false;
    at_ = clicked;
    return true;
  }
  std::optional<Point> PlaceOf(const MouseState& mouse) const {  // nothing if the mouse is outside
    const Point place = popup_.PlaceOf(mouse);
    const bool isInside =
        place.x >= 0 && place.x < popup_.width() && place.y >= 0 && place.y < popup_.height();
    return isInside ? std::optional(place) : std::nullopt;
  }

 private:
  static int WidthOf(const ui::Menu& menu) {
    int width = 0;
    for (const ui::MenuItem& item : menu) width = std::max(width, Caption(item.text).width() + 4);
    return width;
  }

  const ui::Menu& menu_;
  const Point corner_;
  const int width_;
  Popup popup_;
  size_t at_, top_ = 0;
};

}  // namespace

int TextDialogs::Choose(const ui::Menu& menu, const Point* cell) {
  const TextWindow& w = terminal_.screen().window();
  int ignored = 0;
  const int column = cell ? cell->x : w.column(), line = cell ? cell->y : w.line() + 1;
  const Opened opened{*this};
  return ChooseIn(menu,
                  {w.place.column + w.area().column + column, w.place.line + w.area().line + line},
                  ignored);
}

// Returns the code of the chosen item, or 0. `leftBy`: -1 or 1 if the user has left the whole menu to the
// left or right, or kBeside.
int TextDialogs::ChooseIn(const ui::Menu& menu, Point corner, int& leftBy) {
  leftBy = 0;
  if (std::none_of(menu.begin(), menu.end(), CanBeChosen)) return 0;
  OpenMenu open(terminal_.screen(), menu, corner);
  for (;;) {
    open.Show();
    const Key key = ReadKey(-1);
    if (menu.front().isNote && key.IsTypedOn() && !open.ScrollsBy(key.code)) {
      reported_ += key.bytes;
      return 0;
    }
    bool isChosen = key.code == kEnter || open.TakeLetter(key.letter);
    switch (key.code) {
      case 0:
      case kEscapeKey:
      case kInterrupt:
        return 0;
      case kClick: {
        const std::optional<Point> place = open.PlaceOf(terminal_.mouse());
        if (!place) return leftBy = kBeside, 0;
        isChosen = open.TakeClick(*place);
        break;
      }
      case kSpecial + kKeyLeft:
        return leftBy = -1, 0;
      case kSpecial + kKeyRight:
        if (open.marked().items.empty()) return leftBy = 1, 0;
        isChosen = true;
        break;
      default:
        open.Move(key.code);
    }
    if (!isChosen) continue;
    const ui::MenuItem& item = open.marked();
    if (item.items.empty()) return item.code;
    int beyond = 0;
    const int code = ChooseIn(item.items, open.CornerBeside(), beyond);
    if (code != 0) return code;
    if (beyond == kBeside) terminal_.ring().PutBack(kClickBytes);  // the click may be on this menu
    if (beyond == 1) return leftBy = 1, 0;
  }
}

bool TextDialogs::OpenMenuOf(char letter) {
  const std::optional<size_t> meant = ItemOf(bar_, letter);
  if (meant) OpenMenuBar(meant);
  return meant.has_value();
}

// Keys in the ring are for the menu. The chosen item is placed before the remaining keys.
void TextDialogs::OpenMenuBar(std::optional<size_t> open) {
  const ui::Menu bar = bar_;  // an event handler may replace the menu bar
  if (std::none_of(bar.begin(), bar.end(), CanBeChosen)) return;
  const Opened opened{*this};
  const int code = ChooseInBar(bar, open);
  if (code != 0 && onChosen) terminal_.ring().Before([&] { return onChosen(code), true; });
}

// The menu bar covers the top line while it is open.
int TextDialogs::ChooseInBar(const ui::Menu& bar, std::optional<size_t> open) {
  Screen& screen = terminal_.screen();
  Popup line(screen, {0, 0, screen.columns(), 1});
  size_t at = open.value_or(Step(bar, bar.size() - 1, 1));
  for (bool isOpen = open.has_value();;) {
    line.WriteLine(0, "");
    int column = 1, openAt = 0;
    std::vector<int> ends;  // right end of each menu title
    for (size_t i = 0; i < bar.size(); ++i) {
      const Caption caption(bar[i].text);
      if (i == at) openAt = column - 1;
      line.Write(column, 0, " " + caption.shown + " ", i == at ? Popup::kMarked : Popup::kPlain);
      column += caption.width() + 3;
      ends.push_back(column - 1);
    }
    if (isOpen) {
      if (bar[at].items.empty()) return bar[at].code;
      int by = 0;
      const int code = ChooseIn(bar[at].items, {openAt, 1}, by);
      if (by == 0) return code;
      if (by == kBeside) terminal_.ring().PutBack(kClickBytes);  // the click may be on the menu bar
      if (by != kBeside) at = Step(bar, at, by);
      isOpen = by != kBeside && !bar[at].items.empty();
      continue;
    }
    const Key key = ReadKey(-1);
    if (key.code == 0 || key.code == kEscapeKey || key.code == kInterrupt) return 0;
    if (key.code == kSpecial + kKeyLeft) at = Step(bar, at, -1);
    if (key.code == kSpecial + kKeyRight) at = Step(bar, at, 1);
    isOpen = key.code == kEnter || key.code == kSpecial + kKeyDown;
    if (const std::optional<size_t> meant = ItemOf(bar, key.letter)) at = *meant, isOpen = true;
    if (key.code == kClick) {
      const auto [x, y] = line.PlaceOf(terminal_.mouse());
      const auto clicked = static_cast<size_t>(std::ranges::upper_bound(ends, x) - ends.begin());
      if (y != 0 || clicked >= bar.size() || !CanBeChosen(bar[clicked])) return 0;
      at = clicked;
      isOpen = true;
    }
  }
}

}  // namespace vlt
