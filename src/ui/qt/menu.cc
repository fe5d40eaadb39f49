// Menus as programs describe them. The desktop's style draws them, with the program's background colours and
// with room for its larger pictures.
#include <QMenu>
#include <QProxyStyle>
#include <QStyleOptionMenuItem>
#include <algorithm>

#include "drawing/readable.h"
#include "ui/qt/text.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {
namespace {

constexpr int kMostPicture = 64;

int SizeOf(const Picture& picture) {
  return static_cast<int>(std::max(picture.width, picture.height) / picture.scale);
}

class MenuStyle : public QProxyStyle {
 public:
  MenuStyle(QMenu& menu, const Menu& items) : items_(items) {
    setParent(&menu);
    for (const MenuItem& item : items) pictureSize_ = std::max(pictureSize_, SizeOf(item.picture));
  }
  static bool IsNeededFor(const Menu& items) {
    const int usual = QApplication::style()->pixelMetric(PM_SmallIconSize);
    return std::ranges::any_of(items, [usual](const MenuItem& item) {
      return item.behind || item.margin || SizeOf(item.picture) > usual;
    });
  }

  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override {
    const int usual = QProxyStyle::pixelMetric(metric, option, widget);
    return metric == PM_SmallIconSize ? std::clamp(pictureSize_, usual, kMostPicture) : usual;
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    const auto* given = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    const MenuItem* item = element == CE_MenuItem && given ? At(given->rect, widget) : nullptr;
    if (!item || given->state & State_Selected)
      return QProxyStyle::drawControl(element, option, painter, widget);
    constexpr int kSpace = 8;
    QStyleOptionMenuItem look = *given;
    if (item->behind) {
      painter->fillRect(look.rect, ToQt(*item->behind));
      const Rgb text = ReadableOn(*item->behind, FromQt(look.palette.color(QPalette::Text)));
      for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
        look.palette.setColor(QPalette::Active, role, ToQt(text));
    }
    if (item->margin) {
      const int width = proxy()->pixelMetric(PM_SmallIconSize, option, widget) + kSpace;
      painter->fillRect(look.rect.x(), look.rect.y(), width, look.rect.height(),
                        ToQt(*item->margin));
    }
    QProxyStyle::drawControl(element, &look, painter, widget);
  }

 private:
  const MenuItem* At(const QRect& place, const QWidget* widget) const {
    const auto* menu = qobject_cast<const QMenu*>(widget);
    const QAction* action = menu ? menu->actionAt(place.center()) : nullptr;
    const qsizetype index = action ? menu->actions().indexOf(action) : -1;
    return index < 0 ? nullptr : &items_[static_cast<size_t>(index)];
  }

  const Menu items_;
  int pictureSize_ = 0;
};

bool IsSameItem(const MenuItem& a, const MenuItem& b) {
  return a.code == b.code && a.text == b.text && a.keys == b.keys &&
         a.picture.pixels == b.picture.pixels && a.bold == b.bold && a.behind == b.behind &&
         a.margin == b.margin && HasSameItems(a.items, b.items);
}

void ShowState(QAction& action, const MenuItem& item) {
  action.setEnabled(item.enabled);
  action.setCheckable(item.checked);
  action.setChecked(item.checked);
}

}  // namespace

bool HasSameItems(const Menu& a, const Menu& b) {
  return std::ranges::equal(a, b, IsSameItem);
}

void ShowStates(const QList<QAction*>& actions, const Menu& menu) {
  for (size_t i = 0; i < menu.size(); ++i) {
    QAction& action = *actions[static_cast<qsizetype>(i)];
    if (action.isSeparator()) continue;
    ShowState(action, menu[i]);
    if (action.menu()) ShowStates(action.menu()->actions(), menu[i].items);
  }
}

QMenu* MakeMenu(const Menu& menu, QWidget* parent, std::function<void(int)> chosen) {
  auto* result = new QMenu(parent);
  for (const MenuItem& item : menu) {
    QAction* action;
    if (!item.items.empty()) {
      QMenu* inner = MakeMenu(item.items, result, chosen);
      action = result->addMenu(inner);
    } else if (item.text.empty() && item.code == 0) {
      result->addSeparator();
      continue;
    } else {
      action = result->addAction(QString());
      QObject::connect(action, &QAction::triggered, [chosen, code = item.code] { chosen(code); });
    }
    // The shortcut is only displayed: the program gets it like any other key.
    action->setText(ToQt(item.text + (item.keys.empty() ? "" : "\t" + item.keys)));
    ShowState(*action, item);
    if (!item.picture.IsEmpty()) action->setIcon(QPixmap::fromImage(ToQt(item.picture)));
    if (!item.bold) continue;
    QFont font = result->font();
    font.setBold(true);
    action->setFont(font);
  }
  if (!menu.empty()) result->setProperty(kIsNote, menu.front().isNote);
  if (MenuStyle::IsNeededFor(menu)) result->setStyle(new MenuStyle(*result, menu));
  return result;
}

}  // namespace vlt::ui::qt
