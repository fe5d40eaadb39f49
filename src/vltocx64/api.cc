// The library's ten functions. No exception leaves them.
#include <cstring>

#include "vltocx64/library.h"
#include "vltocx64/small_objects.h"

namespace vlt::ocx {
namespace {

constexpr int32_t kInterfaceVersion = 3;

// Exists between VltInitializeOcx and VltUnInitializeOcx. If the process ends without the latter,
// nothing is destroyed, because what the objects stand for may be gone by then.
std::unique_ptr<Library>& TheLibrary() {
  static auto* const library = new std::unique_ptr<Library>;
  return *library;
}

void CopyText(std::string_view text, char* buffer, int32_t size) {
  if (!buffer || size <= 0) return;
  const size_t length = std::min(text.size(), static_cast<size_t>(size) - 1);
  std::memcpy(buffer, text.data(), length);
  buffer[length] = '\0';
}

// Small handles are positions in the table, counted from 1.
std::shared_ptr<Object> ObjectOf(uint32_t handle) {
  if (handle < kFirstHandle) handle += kFirstHandle - 1;
  std::shared_ptr<Object> object =
      TheLibrary() ? TheLibrary()->Find(static_cast<int32_t>(handle)) : nullptr;
  if (!object) throw Failure{kReleased};
  return object;
}

template <typename Action>
int32_t Try(char* text, int32_t size, Action action) {
  Failure failure;
  const bool failed = Guarded(failure, action);
  if (failed && TheLibrary()) TheLibrary()->Note(failure);
  CopyText(failed ? TextOf(failure) : "Done", text, size);
  return !failed;
}

}  // namespace
}  // namespace vlt::ocx

using namespace vlt;
using namespace vlt::ocx;

#define VLT_EXPORT extern "C" __attribute__((visibility("default")))

VLT_EXPORT int32_t VltOcxVer() {
  return kInterfaceVersion;
}

VLT_EXPORT int32_t VltInitializeOcx() {
  if (!TheLibrary()) TheLibrary() = std::make_unique<Library>();
  return 1;
}

VLT_EXPORT void VltUnInitializeOcx() {
  if (!TheLibrary()) return;
  TheLibrary()->ReleaseAll();
  TheLibrary().reset();
}

VLT_EXPORT int32_t VltCreateOcx(char* name, int32_t x, int32_t y, int32_t width, int32_t height,
                                ComponentHost* host) {
  if (!TheLibrary()) return 0;
  std::string why;
  const int32_t handle = TheLibrary()->Create(name, *host, {x, y, width, height}, why);
  if (!handle) CopyText(why, name, kNameSize);
  return handle;
}

// Returns the widget of an object, or null if it has none.
VLT_EXPORT Component* VltObjectWindow(int32_t handle) {
  Component* widget = nullptr;
  Try(nullptr, 0, [&] { widget = ObjectOf(static_cast<uint32_t>(handle))->widget().get(); });
  return widget;
}

VLT_EXPORT void VltDestroyOcx(uint32_t handle) {
  if (TheLibrary()) TheLibrary()->Release(static_cast<int32_t>(handle));
}

VLT_EXPORT int32_t VltAddNamedObject(const char* name, Component* component, ComponentHost* host) {
  if (!TheLibrary() || !component) return 0;
  return TheLibrary()->Enter(
      std::make_shared<ComponentObject>(*TheLibrary(), name, component->shared_from_this()), host);
}

VLT_EXPORT int32_t VltOcxCommand(CommandBlock* block) {
  return TheLibrary() && TheLibrary()->Run(*block);
}

// From now on, `object` receives the events; 0: none does.
VLT_EXPORT int32_t VltSink(uint32_t handle, uint32_t object, char* text, int32_t size) {
  return Try(text, size, [&] { ObjectOf(handle)->Bind(static_cast<int32_t>(object)); });
}

VLT_EXPORT int32_t VltSinkEvent(uint32_t handle, const char* event, int32_t enable, char* text,
                                int32_t size) {
  return Try(text, size, [&] { ObjectOf(handle)->Attend(event, enable != 0); });
}
