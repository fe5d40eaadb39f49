/*
 * Sends requests to the X server over the connection that Qt already has, to set the focus, mark
 * dialogs as modal and pass on keys. The xcb functions are looked up by name at run time, and Here
 * returns the only instance, or null if one of them is missing or Qt doesn't run on xcb. Requests
 * wait in a buffer, so methods whose effect is needed at once flush it. Structures here must match
 * the byte layout of the X protocol.
 */
#include "ui/qt/x_windows.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QWidget>
#include <QWindow>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/library.h"

namespace vlt::ui::qt {
namespace {

constexpr uint32_t kAtomType = 4, kWindowType = 33, kTransientFor = 68;  // predefined atoms

// Replies of the X server. Each begins with one byte for the type, one of data, a sequence number and a
// length.
struct AtomReply {
  uint32_t head[2], atom;
};
struct FocusReply {
  uint32_t head[2], window;
};
struct TreeReply {
  uint32_t head[2], root, parent;
};
// The fields before value fill the 32 bytes of the fixed part. The value follows only if the
// property has one, so count must be checked before value is read.
struct PropertyReply {
  uint32_t head[2], type, left, count, pad[3], value;
};

// A key event as the server expects it. Fields with defaults aren't filled in by Send.
struct KeyMessage {
  uint8_t type, code;
  uint16_t number = 0;
  uint32_t time, root = 0, window, child = 0;
  int16_t place[4] = {};
  uint16_t state;
  uint8_t isOnScreen = 1, pad = 0;
};
struct ClientMessage {
  uint8_t type = 33, format = 32;
  uint16_t number = 0;
  uint32_t window, kind, data[5];
};
// xcb_send_event takes no size and reads 32 bytes from the pointer.
static_assert(sizeof(KeyMessage) == 32 && sizeof(ClientMessage) == 32);

// xcb allocates replies with malloc and leaves it to the caller to free them.
struct Freed {
  void operator()(void* reply) const { std::free(reply); }
};

// The window must already have a native window, because windowHandle() is null before that.
uint32_t IdOf(const QWidget& window) {
  return static_cast<uint32_t>(window.windowHandle()->winId());
}

}  // namespace

// The first call decides for the rest of the process, so the QGuiApplication must exist by then.
const XWindows* XWindows::Here() {
  static const XWindows windows;
  return windows.isComplete_ ? &windows : nullptr;
}

XWindows::XWindows() {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  // The offscreen platform of tests implements only a part of it.
  if (!x11 || QGuiApplication::platformName() != "xcb") return;
  connection_ = x11->connection();
  // Static, because the functions found in the library are called long after the constructor has
  // ended.
  static Libraries libraries;
  const int64_t xcb = libraries.Load("libxcb.so.1");
  isComplete_ = true;
  // The cast takes its type from the member that is passed, so the compiler can't notice a member
  // whose signature differs from the xcb function. A single missing function clears isComplete_
  // for good.
  const auto find = [&](auto& function, const char* name) {
    function =
        reinterpret_cast<std::remove_reference_t<decltype(function)>>(libraries.Find(xcb, name));
    isComplete_ = isComplete_ && function;
  };
  find(setFocus_, "xcb_set_input_focus");
  find(flush_, "xcb_flush");
  find(changeProperty_, "xcb_change_property");
  find(internAtom_, "xcb_intern_atom");
  find(atomReply_, "xcb_intern_atom_reply");
  find(getFocus_, "xcb_get_input_focus");
  find(focusReply_, "xcb_get_input_focus_reply");
  find(queryTree_, "xcb_query_tree");
  find(treeReply_, "xcb_query_tree_reply");
  find(getProperty_, "xcb_get_property");
  find(propertyReply_, "xcb_get_property_reply");
  find(sendEvent_, "xcb_send_event");
}

// Blocks until the server has answered the request. Error details are dropped, so a failure shows
// only as a null pointer, which callers must check.
template <typename Reply>
auto XWindows::Answer(TakeReply take, unsigned request) const {
  return std::unique_ptr<Reply, Freed>(static_cast<Reply*>(take(connection_, request, nullptr)));
}

uint32_t XWindows::Atom(const char* name) const {
  const auto length = static_cast<uint16_t>(std::strlen(name));
  // The 0 asks the server to create the atom if it doesn't exist yet.
  const auto reply = Answer<AtomReply>(atomReply_, internAtom_(connection_, 0, length, name));
  return reply ? reply->atom : 0;
}

void XWindows::Focus(const QWidget& window) const {
  constexpr uint8_t kToParent = 2;
  setFocus_(connection_, kToParent, IdOf(window), 0);
  flush_(connection_);
}

// Appends to the list of states, so that those already set are kept.
void XWindows::MarkModal(const QWidget& window) const {
  constexpr uint8_t kAppend = 2, kItemBits = 32;
  const uint32_t modal = Atom("_NET_WM_STATE_MODAL");
  changeProperty_(connection_, kAppend, IdOf(window), Atom("_NET_WM_STATE"), kAtomType, kItemBits,
                  1, &modal);
}

// Climbs from the focused window through its parents to one that is transient for the owner, and
// asks the window manager to make that one modal. Returns the focused window, which may lie deep
// inside the dialog, or 0 if there is no such dialog.
uint32_t XWindows::DialogOver(const QWidget& owner) const {
  constexpr uint32_t kToDesktop = 0x180000, kAdd = 1;
  const auto focus = Answer<FocusReply>(focusReply_, getFocus_(connection_));
  const uint32_t typedInto = focus ? focus->window : 0;
  for (uint32_t window = typedInto; window > 1;) {  // 1: PointerRoot, the window below the mouse
    const auto over = Answer<PropertyReply>(
        propertyReply_, getProperty_(connection_, 0, window, kTransientFor, kWindowType, 0, 1));
    const auto tree = Answer<TreeReply>(treeReply_, queryTree_(connection_, window));
    // Without a reply, for example because the window has just been closed, there is no parent to
    // go on with.
    if (!tree) return 0;
    if (over && over->count == 1 && over->value == IdOf(owner)) {
      const ClientMessage message{.window = window,
                                  .kind = Atom("_NET_WM_STATE"),
                                  .data = {kAdd, Atom("_NET_WM_STATE_MODAL"), 0, 1, 0}};
      // Goes to the root window, where the window manager listens, because it keeps the states of
      // windows that are already shown.
      sendEvent_(connection_, 0, tree->root, kToDesktop, &message);
      flush_(connection_);
      return typedInto;
    }
    window = tree->parent;
  }
  return 0;
}

// Repeats the key with its native code and modifiers, so the event must come from the X server and
// not be made up by the program. With an event mask of 0, it goes to the client that created the
// window.
void XWindows::Send(const QKeyEvent& key, uint32_t window) const {
  const KeyMessage message{.type = static_cast<uint8_t>(key.type() == QEvent::KeyPress ? 2 : 3),
                           .code = static_cast<uint8_t>(key.nativeScanCode()),
                           .time = static_cast<uint32_t>(key.timestamp()),
                           .window = window,
                           .state = static_cast<uint16_t>(key.nativeModifiers())};
  sendEvent_(connection_, 0, window, 0, &message);
  flush_(connection_);
}

}  // namespace vlt::ui::qt
