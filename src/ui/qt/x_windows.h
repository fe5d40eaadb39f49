// X11 requests and window properties that Qt doesn't offer.
#pragma once

#include <cstdint>

class QKeyEvent;
class QWidget;
struct xcb_connection_t;

namespace vlt::ui::qt {

class XWindows {
 public:
  static const XWindows* Here();  // null on other platforms, where the desktop handles this itself

  void Focus(const QWidget& window) const;
  // Call it before the window appears: the task list of the desktop then activates this window instead of the
  // one below.
  void MarkModal(const QWidget& window) const;

  // If the focus is in another process's dialog over this window, returns the X11 window that has the focus,
  // else 0. The desktop's task list activates that dialog from then on.
  uint32_t DialogOver(const QWidget& owner) const;
  void Send(const QKeyEvent& key, uint32_t window) const;

 private:
  using Connection = xcb_connection_t*;
  using TakeReply = void* (*)(Connection, unsigned request, void** error);

  XWindows();
  template <typename Reply>
  auto Answer(TakeReply take, unsigned request) const;
  uint32_t Atom(const char* name) const;

  Connection connection_ = nullptr;
  bool isComplete_ = false;
  unsigned (*setFocus_)(Connection, uint8_t revertTo, uint32_t window, uint32_t time) = nullptr;
  int (*flush_)(Connection) = nullptr;
  unsigned (*changeProperty_)(Connection, uint8_t mode, uint32_t window, uint32_t property,
                              uint32_t type, uint8_t format, uint32_t count,
                              const void* data) = nullptr;
  unsigned (*internAtom_)(Connection, uint8_t onlyIfThere, uint16_t length,
                          const char* name) = nullptr;
  unsigned (*getFocus_)(Connection) = nullptr;
  unsigned (*queryTree_)(Connection, uint32_t window) = nullptr;
  unsigned (*getProperty_)(Connection, uint8_t erases, uint32_t window, uint32_t property,
                           uint32_t type, uint32_t from, uint32_t count) = nullptr;
  unsigned (*sendEvent_)(Connection, uint8_t goesUp, uint32_t window, uint32_t kinds,
                         const void* event) = nullptr;
  TakeReply atomReply_ = nullptr, focusReply_ = nullptr, treeReply_ = nullptr,
            propertyReply_ = nullptr;
};

}  // namespace vlt::ui::qt
