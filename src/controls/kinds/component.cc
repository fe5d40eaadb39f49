/*
 * Connects programs to objects in the OCX library, which is loaded when the first object is made.
 * Programs use numbers that HandleOf turns into the library's handles, and a member is read or
 * written by filling a CommandBlock that Run passes on. In the other direction, Notify delivers
 * events and carries out commands, NewWidget puts a widget into the window, and handlers are
 * queued at the wait point. After a member is read or written, ServeWhatIsDue runs what has been
 * queued meanwhile.
 */
#include "controls/kinds/component.h"

#include <array>
#include <cmath>
#include <cstring>

#include "base/foreign_number.h"
#include "base/number_field.h"
#include "base/text.h"
#include "builtins/commands/command_entry.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "channels/named_pictures.h"
#include "controls/kinds/widget.h"
#include "controls/statements.h"
#include "core/file_names.h"
#include "core/inner_run.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/signals.h"
#include "platform/wait.h"
#include "terminal/dialogs.h"
#include "terminal/forms.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

constexpr int32_t kFirstNumber = 32001, kLastNumber = 32767;
constexpr int kMostNotifications = 64;  // nested

// Chooses the type by the value: 3.00 becomes the integer 3, 2.50 the real 2.5, and 3000000000 a
// real too, because it exceeds 32 bits but a double holds it exactly. Whole numbers beyond 2^53 go
// as kLong.
void PutNumber(Number number, ocx::BlockValue& argument) {
  constexpr int64_t kMostExact = int64_t{1} << 53;  // exactly representable as a double
  // A number without decimals is sent as an integer, even if it was written with some.
  for (; number.scale > 0 && number.mantissa % 10 == 0; --number.scale) number.mantissa /= 10;
  const int64_t whole = number.mantissa;
  if (number.scale == 0 && whole == static_cast<int32_t>(whole)) {
    argument.type = ocx::kInteger;
    argument.integer = static_cast<int32_t>(whole);
  } else if (number.scale == 0 && (whole > kMostExact || whole < -kMostExact)) {
    argument.type = ocx::kLong;
    argument.whole = whole;
  } else {
    argument.type = ocx::kReal;
    argument.real = ToForeign(number);
  }
}

void PutValue(const Value& value, ocx::BlockValue& argument) {
  if (!value.IsText()) return PutNumber(value.number, argument);
  // The argument points to the text without copying it, so the text must live until the command
  // has run.
  argument.type = ocx::kText;
  argument.length = static_cast<uint32_t>(value.text.size());
  argument.text = value.text.data();
}

}  // namespace

Components::Components(Interpreter& in) : in_(in) {
  in.builtins->counters[121] = &notified_;
}

Components::~Components() {
  if (functions_.terminate) functions_.terminate();
}

void Components::Load() {
  // One entry of the table serves as the mark that the library is loaded. The table is filled in
  // one go after all entries are found, so a missing library or function leaves it empty and the
  // next call tries again.
  if (functions_.version) return;
  // Never unloaded: unloading all its libraries would take a large part of a small program's run time.
  static Libraries& libraries = *new Libraries;
  const int64_t library = libraries.Load(OwnLibrary("libvltocx64.so"));
  if (!library)
    RaiseError(in_, Error::NoFile,
               "Unable to load/locate OCX Control Dll library: " + libraries.LastFailure());
  constexpr size_t kCount = std::size(ocx::kFunctionNames);
  // The table is filled as raw memory, so its members must be pointers in the same order as
  // kFunctionNames.
  static_assert(sizeof(ocx::Functions) == kCount * sizeof(void*));
  std::array<void*, kCount> entries;
  for (size_t i = 0; i < kCount; ++i)
    if (!(entries[i] = libraries.Find(library, ocx::kFunctionNames[i])))
      RaiseError(in_, Error::NoLibraryEntry, ocx::kFunctionNames[i]);
  std::memcpy(&functions_, entries.data(), sizeof functions_);
  if (!functions_.initialize()) RaiseError(in_, Error::NoObject);
}

// Numbers
// ------------------------------------------------------------------------------------------------

int32_t Components::HandleOf(int32_t number) const {
  if (!functions_.version) return 0;
  // The limit of -INT32_MAX keeps abs from overflowing on the lowest integer. From kFirstHandle
  // on, a number is a handle already; a lower one must be in handles_, otherwise the result is 0.
  if (in_.parameters[param::kNegativeHandles]) number = std::abs(std::max(number, -INT32_MAX));
  if (number >= ocx::kFirstHandle) return number;
  const auto known = handles_.find(number);
  return known == handles_.end() ? 0 : known->second;
}

int32_t Components::Number(int32_t handle) const {
  return in_.parameters[param::kNegativeHandles] ? -handle : handle;
}

// Gives out the lowest free number, so 32001 is used again once it has been dropped. When all 767
// are taken, the program gets the handle itself, which HandleOf accepts from kFirstHandle on.
int32_t Components::NewNumber(int32_t handle) {
  int32_t number = kFirstNumber;
  while (handles_.contains(number)) ++number;
  if (number > kLastNumber) return Number(handle);
  handles_[number] = handle;
  return Number(number);
}

// Making and dropping
// ------------------------------------------------------------------------------------------------

int32_t Components::Make(Interpreter& in, const NewObjectRequest& request) {
  if (request.name.empty()) {  // for an existing object
    const int32_t handle = HandleOf(request.control);
    if (!handle) RaiseError(in, Error::Object);
    // The object loses its earlier numbers. The new one may be the same again, because the erased
    // ones are free.
    std::erase_if(handles_, [&](const auto& known) { return known.second == handle; });
    return NewNumber(handle);
  }
  if (BeginsIgnoringCase(request.name, "[rmt]")) return 0;  // refers to a remote terminal
  Load();
  // Cuts a long name to leave room for the final zero and fills the rest of the buffer with zeros,
  // because create gets no length.
  std::string name(request.name.substr(0, ocx::kNameSize - 1));
  name.resize(ocx::kNameSize);
  const auto& place = request.place;
  const int32_t handle =
      functions_.create(name.data(), place[0], place[1], place[2], place[3], this);
  // If a widget was made during create, Show has left its control here. It is taken out before the
  // check for failure, so that the next object can't get it.
  WidgetControl* const widget = std::exchange(newWidget_, nullptr);
  if (!handle) RaiseError(in, Error::NoFile, name.c_str());
  const int32_t number = NewNumber(handle);
  if (widget) {
    widget->number = number;
    widget->onEnd = [this, handle] { DropHandle(handle); };
  }
  return number;
}

// Removes the numbers and the event connections first, so that they no longer lead to the handle
// when the library destroys it.
void Components::DropHandle(int32_t handle) {
  std::erase_if(handles_, [&](const auto& known) { return known.second == handle; });
  ProgramsOf(in_).objects.events.ForgetOther(handle);
  functions_.destroy(static_cast<uint32_t>(handle));
}

bool Components::Drop(Interpreter&, int32_t number) {
  const int32_t handle = HandleOf(number);
  if (handle) DropHandle(handle);
  return handle != 0;
}

// Members
// ------------------------------------------------------------------------------------------------

void Components::ReadArguments(Cursor& c, ocx::CommandBlock& block) {
  while (!c.At(Token::CloseParen) && !c.At(Token::OptErr)) {
    if (block.count == ocx::kMostArguments) RaiseError(in_, Error::Arguments);
    ocx::BlockValue& argument = block.arguments[block.count++];
    // A star marks an object: its number is replaced by its handle, or passed unchanged if it is
    // unknown. A star with nothing after it takes up a place in the block but sets no value.
    if (!c.Accept(Token::Star)) {
      PutValue(c.Any(), argument);
    } else if (!c.At(Token::Comma) && !c.At(Token::CloseParen) && !c.At(Token::OptErr)) {
      const int32_t number = ToInt32(c.Number());
      const int32_t handle = HandleOf(number);
      argument.type = ocx::kHandle;
      argument.integer = handle ? handle : number;
    }
    if (!c.Accept(Token::Comma)) break;
  }
  c.ErrClause();
  c.Expect(Token::CloseParen, Error::Syntax);
}

// The verb must be set already; this adds the position in a chain of members to it. If the command
// fails, a text in the answer becomes the message of the error.
void Components::Run(ocx::CommandBlock& block, const MemberRequest& request) {
  if (request.isFirst) block.verb |= ocx::kBeginsChain;
  if (request.isFollowed) block.verb |= ocx::kMemberFollows;
  const std::string name(request.name);
  block.name = name.c_str();
  if (functions_.command(&block)) return;
  const ocx::BlockValue& why = block.answer;
  RaiseError(in_, Error::NoMember,
             why.type == ocx::kText ? std::string_view(why.text, why.length) : std::string_view());
}

// Converts a result. The $ after the member's name determines whether the program gets a string.
Value Components::ValueOf(const ocx::BlockValue& answer, Kind kind) {
  Value value;
  switch (answer.type) {
    case ocx::kText: {
      // For a string result the text is copied. For a numeric one it must read as a number,
      // otherwise the program gets an error.
      const std::string_view text(answer.text, answer.length);
      if (kind == Kind::Text) return in_.scratch.Copy(text);
      if (!ReadStoredNumber(in_.arithmetic, text, value.number)) RaiseError(in_, Error::ValueKind);
      return value;
    }
    case ocx::kReal:
      value = FromForeign(in_.arithmetic, answer.real);
      break;
    case ocx::kUnsigned:
      value = static_cast<int64_t>(answer.natural);
      break;
    case ocx::kHandle:
      value = Number(answer.integer);
      break;
    default:
      value = answer.integer;
  }
  return kind == Kind::Text ? Value(NumberText(in_, value.number)) : value;
}

bool Components::Read(Interpreter&, const MemberRequest& request, Value& value) {
  ocx::CommandBlock block;
  block.handle = HandleOf(request.handle);
  if (!block.handle) return false;
  // Releases the temporary object even if an argument raises an error.
  struct Passing {
    // A handle in passing_ is the result of the previous member in a chain. If an argument fails
    // before Run, the object is destroyed here; otherwise only its entry is removed.
    Components& components;
    int32_t handle;
    bool isUsed = false;
    ~Passing() {
      if (components.passing_.erase(handle) && !isUsed)
        components.functions_.destroy(static_cast<uint32_t>(handle));
    }
  };
  std::optional<Passing> passing;
  if (!request.isFirst) passing.emplace(*this, block.handle);
  block.verb = request.arguments ? 3 : 1;
  block.answer.type = request.kind == Kind::Text ? ocx::kText : ocx::kInteger;
  if (request.arguments) ReadArguments(*request.arguments, block);
  if (passing) passing->isUsed = true;
  Run(block, request);
  if (request.isFollowed && block.answer.type == ocx::kHandle)
    passing_.insert(block.answer.integer);
  // Converts the answer before serving events, because their handlers may run further commands.
  value = ValueOf(block.answer, request.kind);
  ServeWhatIsDue();
  return true;
}

bool Components::Write(Interpreter&, const MemberRequest& request, const Value& value) {
  ocx::CommandBlock block;
  block.handle = HandleOf(request.handle);
  if (!block.handle) return false;
  if (!request.isFirst) passing_.erase(block.handle);
  block.verb = 2;
  block.count = 1;
  ocx::BlockValue& argument = block.arguments[0];
  PutValue(value, argument);
  // An integer may also be the number of an object, so the block carries both: for 32001, the
  // integer itself and, in length, its handle. Length is 0 if there is no such object.
  if (argument.type == ocx::kInteger)
    argument.length = static_cast<uint32_t>(HandleOf(argument.integer));
  Run(block, request);
  ServeWhatIsDue();
  return true;
}

// Events
// ------------------------------------------------------------------------------------------------

int32_t Components::EventSource(Interpreter&, int32_t handle) {
  return HandleOf(handle);
}

void Components::Connect(Interpreter& in, int32_t source, int32_t object) {
  std::array<char, 256> text = {};
  if (!functions_.sink(static_cast<uint32_t>(source), static_cast<uint32_t>(object), text.data(),
                       text.size()))
    RaiseError(in, Error::NoMember, text.data());
}

void Components::Attend(Interpreter& in, int32_t source, std::string_view event, bool on) {
  constexpr size_t kLongestName = 255;
  if (event.size() > kLongestName) RaiseError(in, Error::Length);
  std::array<char, 256> text = {};
  const std::string name(event);
  if (!functions_.sinkEvent(static_cast<uint32_t>(source), name.c_str(), on, text.data(),
                            text.size()))
    RaiseError(in, Error::NoMember, "Event " + name + ":" + text.data());
}

int Components::Notify(int32_t sender, VltBlock& block) {
  ++notified_;
  if (notifying_ == kMostNotifications) return 0;
  // Lowers the depth again on every way out, including exceptions.
  struct Nesting {
    int& depth;
    ~Nesting() { --depth; }
  } nesting{++notifying_};
  constexpr uint32_t kAttachProxy = 20;
  if (block.code == kAttachProxy) {
    Object* const object = ProgramsOf(in_).objects.Find(block.handle);
    if (!object) return 0;
    object->isEventTarget = true;
    ProgramsOf(in_).objects.events.Follow(sender, block.handle);
    return 1;
  }
  // A block with both a sender and a name is an event for the program's methods. Other blocks are
  // commands, carried out below in an inner run.
  if (sender && block.name) {
    Arguments arguments;
    for (int32_t i = 0; i < block.count; ++i) {
      const Value value = vlt::ValueOf(in_, block.arguments[i]);
      arguments.push_back(value.IsText() ? Argument(value.text) : Argument(value.number));
    }
    return ProgramsOf(in_).objects.events.PerformOther(in_, sender, block.name,
                                                       std::move(arguments));
  }
  try {
    // The inner run goes out of scope before an exception is handled below. After either of the
    // two exceptions, the caller gets 0.
    InnerRun inner(in_);
    return CarryOut(in_, block);
  } catch (const Resume&) {
    EndWaitingRun(in_);
  } catch (const ValueError&) {  // too deeply nested
  }
  return 0;
}

bool Components::HasMethod(int32_t sender, const std::string& event) {
  return ProgramsOf(in_).objects.events.HasMethod(sender, event);
}

// The wait point
// ------------------------------------------------------------------------------------------------

int Components::OnReadable(int descriptor, std::function<void()> handler) {
  return in_.host->waitPoint().OnReadable(descriptor, std::move(handler));
}

int Components::Soon(std::function<void()> handler) {
  // Makes the next ServeWhatIsDue serve the wait point, even if the program itself never waits.
  // After leaves this mark alone, so a timer doesn't cause it.
  isDue_ = true;
  return in_.host->waitPoint().After(0, std::move(handler));
}

int Components::ScheduleCallback(CallbackSource source, std::function<void()> handler,
                                 std::string from) {
  isDue_ = true;
  return in_.host->waitPoint().ScheduleCallback(std::move(source), std::move(handler),
                                                std::move(from));
}

int Components::After(int milliseconds, std::function<void()> handler) {
  return in_.host->waitPoint().After(milliseconds, std::move(handler));
}

// Delivers events that arrived with an answer, or were caused by using a widget, before the next statement
// checks for them.
void Components::ServeWhatIsDue() {
  // Clears the mark before serving, so that a handler queued meanwhile sets it again for a later
  // call.
  if (std::exchange(isDue_, false)) in_.host->waitPoint().Serve(0);
  std::erase_if(widgets_, [](const auto& widget) { return widget.expired(); });
  // Program code may create other widgets.
  const std::vector<std::weak_ptr<Component>> widgets = widgets_;
  for (const std::weak_ptr<Component>& widget : widgets) {
    // The lock keeps the widget alive during its handler. The handler is copied, so it may even
    // replace onEvents while it runs.
    const std::shared_ptr<Component> known = widget.lock();
    if (!known || !known->HasCausedEvents()) continue;
    if (const auto tell = known->onEvents) tell();
  }
}

void Components::Forget(int number) {
  in_.host->waitPoint().Forget(number);
}

// On Ctrl+C, clears the interrupt and returns false. A request to end the program stays pending.
bool Components::Serve(const std::string& answerOf) {
  const WaitPoint::ForAnswer awaited(in_.host->waitPoint(), answerOf);
  bool wasServed = false;
  // The condition is false when first asked and true from then on, so that the wait ends after one
  // round of serving.
  if (in_.host->WaitFor([&] { return std::exchange(wasServed, true); }, -1)) return true;
  if (!EndRequested()) ClearInterrupt();
  return false;
}

// A program without a user served only others, so it ends like every service of that bus.
void Components::ServiceIsOver() {
  if (ControlsOf(in_).terminal().kind() != Terminal::Kind::kStream) return;
  in_.host->Warn("The message bus has ended, so no client can reach this program");
  in_.exitCode = 1;
  RequestEnd();
}

// Widgets and pictures
// ------------------------------------------------------------------------------------------------

// Connects the control in the window and the object in the library: if one is destroyed, so is the other.
std::shared_ptr<Component> Components::Show(std::unique_ptr<WidgetControl> control) {
  // Belongs to the holders of the returned pointer: when the last one lets go, the control is
  // removed from the window. If the control goes first, onGone clears the pointer, so that it
  // isn't removed twice.
  struct Link {
    Components& components;
    WidgetControl* control;
    std::shared_ptr<Component> object;
    ~Link() {
      if (control) ControlsOf(components.in_).Remove(*control);
    }
  };
  WidgetControl* const shown = control.get();
  ControlsOf(in_).Add(std::move(control), false);
  const std::shared_ptr<Link> link(new Link{*this, shown, shown->object()});
  // Holds the link weakly, because a control that owned its link would keep it from ever removing
  // the control.
  shown->onGone = [this, shown, held = std::weak_ptr<Link>(link)] {
    if (newWidget_ == shown) newWidget_ = nullptr;
    if (const std::shared_ptr<Link> known = held.lock()) known->control = nullptr;
  };
  shown->onSignal = [this, object = std::weak_ptr<Component>(link->object)] {
    // Tells the object later, at the wait point, instead of inside the signal. It may be gone by
    // then, hence the weak pointer.
    Soon([object] {
      const std::shared_ptr<Component> known = object.lock();
      if (known && known->onEvents) known->onEvents();
    });
  };
  newWidget_ = shown;
  widgets_.push_back(link->object);
  // Points to the object but shares ownership of the link, so that its holders keep the control
  // too.
  return {link, link->object.get()};
}

std::shared_ptr<Component> Components::NewWidget(std::string_view name, Box place, Failure& why) {
  ControlRequest request;
  request.area = {place.x, place.y, place.width, place.height};
  if (place.width < 0 || place.height < 0) {  // without a place, the widget is hidden
    request.area = {0, 0, 100, 100};
    request.options = "H";
  }
  if (WidgetNames().empty()) {
    const bool isDistant = ControlsOf(in_).terminal().kind() == Terminal::Kind::kRemote;
    why.Set(kNoClass, std::string(name) + " needs a window" +
                          (isDistant ? " on the machine where the program runs" : ""));
    return nullptr;
  }
  std::shared_ptr<Component> object;
  // An error while the control is made becomes a failure and a null result instead of an
  // exception.
  const std::optional<Error> failed = CatchError(in_, [&] {
    object = Show(std::make_unique<WidgetControl>(ControlsOf(in_), request, std::string(name)));
  });
  if (failed) why.Set(kNoClass);
  return object;
}

std::vector<std::string> Components::WidgetNames() {
  std::vector<std::string> names;
  // On an error, or on a terminal without forms, the list stays empty, which NewWidget takes as
  // having no window.
  CatchError(in_, [&] {
    Terminal& terminal = ControlsOf(in_).terminal();
    if (Forms* forms = terminal.forms())
      names = forms->MakerIn(terminal.screen().window())->WidgetNames();
  });
  return names;
}

std::string Components::Choose(const std::vector<std::string>& names) {
  // Codes count from 1, so that 0 is no choice: the third name has code 3 and is names[2].
  ui::Menu menu;
  for (const std::string& name : names)
    menu.push_back({.code = static_cast<int>(menu.size()) + 1, .text = name});
  if (menu.empty()) return {};
  const int chosen = ControlsOf(in_).terminal().dialogs().Choose(menu, nullptr);
  return chosen > 0 ? names[static_cast<size_t>(chosen) - 1] : "";
}

std::string Components::FilePath(std::string_view name, bool isNew) {
  std::string path;
  CatchError(in_, [&] {
    FileName places(in_, name);
    if (isNew) places.RestartForCreation();
    // Tries the places in order: an existing file must be found there, while a new one doesn't
    // have to exist. If no place fits or an error occurs, the path stays empty.
    while (path.empty() && places.Next())
      if (isNew || FindFile(places.Path())) path = PathOfEntry(NativePath(places.Path()));
  });
  return path;
}

Picture Components::FindPicture(std::string_view name, Failure& why) {
  Picture picture;
  if (const std::optional<Error> failed =
          CatchError(in_, [&] { picture = vlt::FindPicture(in_, name); }))
    why.Set(kNoParameter, ErrorText(in_, static_cast<int>(*failed)));
  return picture;
}

}  // namespace vlt::gui
