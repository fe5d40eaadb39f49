// What X lets windows say to the desktop and to each other, and Qt has no words for.
#pragma once

#include <cstdint>

class QKeyEvent;
class QWidget;
struct xcb_connection_t;

namespace vlt::ui::qt {

class XWindows {
 public:
  static const XWindows* Here();  // null elsewhere: there the desktop sees to it

  void Focus(const QWidget& window) const;
  // Before it appears: the desktop's list of windows then leads to it.
  void MarkModal(const QWidget& window) const;

  // Where people type now, if that is a dialog of somebody else over this window, and else 0. The desktop's list leads to
  // it from then on.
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
