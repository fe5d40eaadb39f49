// Implements ui::System with Qt. Only this folder uses Qt.
#pragma once

#include <QApplication>
#include <QMenu>
#include <QSocketNotifier>
#include <map>
#include <optional>
#include <vector>

#include "ui/qt/input.h"
#include "ui/qt/questions.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {

// Owns the Qt application and the event queue that views, menus, dialogs and input handling share.
// Sleep sends pending drawing to the display and runs Qt's event loop until an event is queued, a
// watched descriptor is ready or the time is over; NextEvent then hands out what was queued. Views
// get a reference to the queue, so this object must outlive them.
class QtSystem : public System {
 public:
  QtSystem();
  ~QtSystem() override;

  void StartNoBus() override;
  void Sleep(std::span<Watched> descriptors, int milliseconds) override;
  bool NextEvent(Event& next) override;
  void HoldKeys(bool on) override { input_.Hold(on); }
  void ForgetKeys() override { input_.Forget(); }
  void Play(const Event& event) override;

  std::unique_ptr<Frame> NewFrame(const FrameLook& look, Frame* owner) override;
  std::unique_ptr<Pane> NewPane(View& inside, Box place) override;
  std::unique_ptr<Port> NewPort(View& inside, Box place) override;
  std::unique_ptr<ControlMaker> NewMaker(View& inside) override;
  Id Open(const Menu& menu, View& inside, Point at) override;
  Id Ask(const AnyQuestion& question, Id owner) override;
  void Close(Id menuOrDialog) override;

  const Desktop& desktop() const override;
  void ChooseFonts(const Font& captions, const Font& tips) override;
  std::string Clipboard() override;
  void SetClipboard(std::string_view text) override;
  void ShowLight(bool on) override;
  void HoldSession(std::string_view reason) override;
  void AwaitHelp() override;
  Picture CaptureScreen() override;
  void Beep() override { QApplication::beep(); }

 private:
  struct OpenMenu {
    Id id;
    QPointer<QMenu> menu;  // null if the parent view was destroyed first
    // Set when an item is chosen. If the menu vanishes while this is still false, NoteClosedMenus
    // queues a kChosen event without a code.
    bool answered = false;
  };
  Desktop ReadDesktop() const;
  void ShowChanges();
  void NoteClosedMenus();
  QWidget* FindWidget(Id view) const;

  // QApplication keeps references to the count and the array, so these members must stand before
  // application_.
  int argumentCount_ = 1;
  char name_[9] = "varlenta";
  char* arguments_[2] = {name_, nullptr};
  QApplication application_;
  EventQueue queue_;
  Keyboard keyboard_;
  DeferredInput input_;
  Questions questions_;
  // Empty until desktop() is first called. Later changes of colours or fonts read it again only if
  // it was filled before.
  mutable std::optional<Desktop> desktop_;
  Font captionFont_;  // replaces the desktop's font
  std::vector<OpenMenu> menus_;
  std::string held_;  // D-Bus path of the request that inhibits logout; empty: none
  // Keyed by descriptor and direction (true: reading). Sleep reuses the entries, disables them
  // before it returns and drops those its caller didn't list.
  std::map<std::pair<int, bool>, std::unique_ptr<QSocketNotifier>> notifiers_;
};

}  // namespace vlt::ui::qt
