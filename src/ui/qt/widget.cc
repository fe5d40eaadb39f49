// Widgets by class name: Qt's own ones, and plug-ins in the folder "designer" next to the interpreter.
#include <QApplication>
#include <QEvent>
#include <QFileInfo>
#include <QImageReader>
#include <QKeyEvent>
#include <QLabel>
#include <QMetaProperty>
#include <QTextBrowser>
#include <deque>
#include <set>

#include "base/scoped_value.h"
#include "platform/library.h"
#include "ui/qt/controls.h"
#include "ui/qt/widget_values.h"
#include "ui/qt/widgets/widget_maker.h"

namespace vlt::ui::qt {

// Lets programs use Qt widgets by class name, through Qt's meta-objects instead of code for each
// class. NewWidget gets a widget from the plug-in library's maker, or from ShowFile, and wraps it
// in a QtWidget. There, Parts filters keys and focus, and WidgetObject lists the properties,
// methods and signals and carries out the program's access to them. A signal goes from Signals to
// WidgetObject::Note, which stores its arguments and queues kSignalled; the program then fetches
// them with TakeEvent.
WidgetMaker* LoadWidgetMaker() {
  // Loaded at the first call. A failure is kept as well: later calls return null without another
  // attempt.
  static WidgetMaker* const maker = [] {
    // Static because the maker's code lies in the loaded library and is used long after this
    // function has returned.
    static Libraries libraries;
    const int64_t library = libraries.Load(OwnLibrary("libvltwidgets.so"));
    const auto get = reinterpret_cast<GetWidgetMaker>(libraries.Find(library, kGetWidgetMakerName));
    return get ? get() : nullptr;
  }();
  return maker;
}

namespace {

// Receives all signals of one object by their index, without generated code, and passes them to a function.
class Signals : public QObject {
 public:
  using Note = std::function<void(int signal, void** arguments)>;
  explicit Signals(Note note) : note_(std::move(note)) {}

  void Listen(QObject& sender, int signal, bool on) {
    // Slots are numbered after QObject's own methods, because the base qt_metacall subtracts their
    // count. If QObject had 5 methods, signal 12 would get slot 17, and qt_metacall would turn
    // that back into 12.
    const int slot = QObject::staticMetaObject.methodCount() + signal;
    if (on)
      QMetaObject::connect(&sender, signal, this, slot, Qt::DirectConnection);
    else
      QMetaObject::disconnect(&sender, signal, this, slot);
  }

  int qt_metacall(QMetaObject::Call call, int slot, void** arguments) override {
    slot = QObject::qt_metacall(call, slot, arguments);
    // A negative number means that QObject has handled the call itself.
    if (slot < 0 || call != QMetaObject::InvokeMetaMethod) return slot;
    // The arguments point to values of the emitting code and are valid only during this call, so
    // the receiver must copy what it keeps.
    note_(slot, arguments);
    return -1;
  }

 private:
  const Note note_;
};

// Filters the events of the widget and all its children. Tab moves through the children before it leaves the
// widget.
class Parts : public QObject {
 public:
  Parts(EventQueue& queue, Id id) : queue_(queue), id_(id) {}
  void Watch(QWidget& widget) {
    whole_ = &widget;
    WatchAll(widget);
  }
  // If false, keys other than Tab are swallowed. Tab still works, so that the focus can't get
  // stuck here.
  bool takesInput = true;
  int told = 0;  // number of signals sent to the program

 protected:
  bool eventFilter(QObject* part, QEvent* event) override {
    switch (event->type()) {
      // Catches children that are created later. At ChildAdded, a child may not be fully
      // constructed yet.
      case QEvent::ChildPolished:
        if (QObject* child = static_cast<QChildEvent*>(event)->child(); child->isWidgetType())
          WatchAll(static_cast<QWidget&>(*child));
        return false;
      // A click moves the focus without the program's knowledge, so it is reported. FocusNext and
      // QtWidget::Change give Tab or Backtab as the reason and cause no event.
      case QEvent::FocusIn:
        if (static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason)
          queue_.Add({.kind = Event::kFocus, .source = id_});
        return false;
      case QEvent::KeyPress: {
        auto& key = static_cast<QKeyEvent&>(*event);
        // Qt reports Shift+Tab as a key of its own; the program gets it as Tab with the modifier
        // kShift.
        const bool back = key.key() == Qt::Key_Backtab;
        if (key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter) return TakeEnter(*part, key);
        if (key.key() != Qt::Key_Tab && !back) return !takesInput;
        // At the last child, or the first one when going back, the program gets the key and can
        // move the focus to another view.
        if (!FocusNext(static_cast<QWidget&>(*part), back))
          queue_.Add({.kind = Event::kKey,
                      .source = id_,
                      .code = kKeyTab,
                      .modifiers = back ? kShift : 0});
        // Also true if the focus moved, because Qt would otherwise move it once more.
        return true;
      }
      default:
        return false;
    }
  }

 private:
  void WatchAll(QWidget& widget) {
    // ChildPolished can come for a widget that is watched already. Removing the filter first keeps
    // it installed just once.
    widget.removeEventFilter(this);
    widget.installEventFilter(this);
    for (QWidget* child : widget.findChildren<QWidget*>()) {
      child->removeEventFilter(this);
      child->installEventFilter(this);
    }
  }

  // If Enter causes a signal that the program gets, it doesn't get the key as well.
  bool TakeEnter(QObject& part, QKeyEvent& key) {
    // The signals are connected directly, so `told` has already changed when event() returns. If
    // the program attends only returnPressed of a line edit, Enter raises it from 3 to 4, and the
    // key is accepted.
    const int before = told;
    // Calls the handler directly: sending the event through the application would lead back into
    // this filter without end.
    if (takesInput) part.event(&key);
    if (told != before) key.accept();
    return true;  // a key that isn't accepted goes to the terminal
  }

  bool FocusNext(QWidget& part, bool back) {
    const auto next = [&](QWidget* w) {
      return back ? w->previousInFocusChain() : w->nextInFocusChain();
    };
    // The focus chain is a ring through the whole window. The walk ends at the first widget
    // outside whole_, or when it is back at `part`. A widget isn't its own ancestor, so reaching
    // whole_ itself ends the walk too.
    for (QWidget* w = next(&part); w != &part && whole_->isAncestorOf(w); w = next(w)) {
      // The line edit in a spin box passes the focus back to the box.
      if (!(w->focusPolicy() & Qt::TabFocus) || !w->isVisible() || !w->isEnabled() ||
          w->focusProxy())
        continue;
      w->setFocus(back ? Qt::BacktabFocusReason : Qt::TabFocusReason);
      return true;
    }
    return false;
  }

  EventQueue& queue_;
  const Id id_;
  QWidget* whole_ = nullptr;
};

// The widget as a component for programs. It may be destroyed at any time, with its parent window.
class WidgetObject : public Component {
 public:
  WidgetObject(QWidget& widget, Parts& parts, std::function<void()> tell)
      : widget_(&widget),
        parts_(&parts),
        tell_(std::move(tell)),
        signals_([this](int signal, void** arguments) { Note(signal, arguments); }) {
    // The indexes that programs pass to Get, Put, Call and Attend refer to the lists filled here,
    // which don't change afterwards.
    Describe();
  }

  const ComponentType* type(Failure& why) override { return IsThere(why) ? &type_ : nullptr; }

  uint32_t Get(size_t member, Variant& value, Failure& why) override {
    if (!IsThere(why)) return why.code;
    const QMetaProperty property = Meta().property(numbers_[member]);
    // Enumerations are passed as plain integers, which matches the type letter "i" from Describe.
    value = property.isEnumType() ? Variant::Integer(property.read(widget_).toInt())
                                  : FromQt(property.read(widget_));
    return kDone;
  }

  uint32_t Put(size_t member, const Variant& value, Failure& why) override {
    if (!IsThere(why)) return why.code;
    const QMetaProperty property = Meta().property(numbers_[member]);
    // For a method, the number above is a method index and says nothing about a property, so
    // methods are refused before the property is used.
    if (type_.members[member].isMethod || !property.isWritable()) return why.Set(kNoMember);
    QVariant converted;
    const bool fits = property.isEnumType() ? ToEnumeration(value, property.enumerator(), converted)
                                            : ToQt(value, property.metaType(), converted);
    // Signals that the widget sends during the write are thereby marked as caused by the program
    // itself; see Note.
    const ScopedValue used(isUsed_, true);
    if (!fits || !property.write(widget_, converted)) return why.Set(kWrongType);
    return kDone;
  }

  uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                Failure& why) override {
    if (!IsThere(why)) return why.code;
    // The member only supplies the name. The number of arguments then selects the overload, which
    // may be a different method from the listed one.
    const QMetaMethod method = FormFor(numbers_[member], static_cast<int>(arguments.size()));
    if (!method.isValid()) return why.Set(kWrongCount);
    std::vector<QVariant> values(arguments.size());
    // Qt expects an array of pointers: the place for the result first, then the arguments. Two
    // arguments thus need three places.
    std::vector<void*> places(arguments.size() + 1);
    // Created with the method's return type, so that it has storage into which the method can
    // write its result.
    QVariant returned(method.returnMetaType());
    places[0] = method.returnMetaType().id() == QMetaType::Void ? nullptr : returned.data();
    // The vector has its final size before pointers into it are taken; growing it here would
    // invalidate them. Errors count arguments from 1, so a mismatch at i = 1 is reported for
    // argument 2.
    for (size_t i = 0; i < arguments.size(); ++i) {
      const QMetaType type = method.parameterMetaType(static_cast<int>(i));
      // An omitted value becomes the default value of the parameter's type, such as 0 or an empty
      // string.
      if (arguments[i].IsEmpty() && type.isValid())
        values[i] = QVariant(type);
      else if (!type.isValid() || !ToQt(arguments[i], type, values[i]))
        return why.Set(kWrongType, {}, static_cast<int>(i) + 1);
      // A parameter of type QVariant needs the address of the variant itself, other types that of
      // the value within.
      places[i + 1] = type.id() == QMetaType::QVariant ? &values[i] : values[i].data();
    }
    const ScopedValue used(isUsed_, true);
    QMetaObject::metacall(widget_, QMetaObject::InvokeMetaMethod, method.methodIndex(),
                          places.data());
    result = FromQt(returned);
    return kDone;
  }

  void Attend(size_t event, bool on) override {
    // Connects or disconnects only on a change. A second connection would deliver every signal
    // twice.
    if (widget_ && on != attended_.contains(event)) signals_.Listen(*widget_, events_[event], on);
    if (on)
      attended_.insert(event);
    else
      attended_.erase(event);
  }

  // Returns the oldest signal first. It can return false even after a kSignalled event, because
  // Note stores nothing when the queue is full.
  bool TakeEvent(size_t& event, std::vector<Variant>& arguments) override {
    if (waiting_.empty()) return false;
    event = waiting_.front().first;
    arguments = std::move(waiting_.front().second);
    waiting_.pop_front();
    return true;
  }

  // Reading the flag also clears it, so a second call returns false until the program causes
  // another signal.
  bool HasCausedEvents() override { return std::exchange(hasCausedEvents_, false); }

  bool IsWidget() const override { return true; }
  Box Area() const override {
    if (!widget_) return {};
    return {widget_->x(), widget_->y(), widget_->width(), widget_->height()};
  }
  void Move(Box place) override {
    if (widget_) widget_->setGeometry(ToQt(place));
  }
  bool IsVisible() const override { return widget_ && widget_->isVisible(); }
  void Show(bool on) override {
    if (widget_) widget_->setVisible(on);
  }
  void Focus() override {
    if (widget_) widget_->setFocus();
  }
  bool TakesInput() const override { return !widget_ || parts_->takesInput; }
  void TakeInput(bool on) override {
    if (!widget_) return;
    // The flag stops keys in Parts and the attribute stops the mouse, so the two must change
    // together. The widget isn't disabled and doesn't turn grey.
    parts_->takesInput = on;
    widget_->setAttribute(Qt::WA_TransparentForMouseEvents, !on);
  }

  std::vector<std::pair<std::string, Variant>> Changes() override;

 private:
  const QMetaObject& Meta() const { return *widget_->metaObject(); }
  bool IsThere(Failure& why) const {
    if (!widget_) why.Set(kReleased);
    return widget_;
  }

  void Describe();
  void AddMethod(const QMetaMethod& method);

  // Finds the overload for that number of arguments. Trailing arguments may be omitted if the class has
  // defaults for them.
  QMetaMethod FormFor(int number, int count) const {
    // For default arguments, Qt lists shortened copies of a method: f(int, int = 0) also appears
    // as f(int). AddMethod leaves these copies out, but here they are found, so a call with one
    // argument works. Among overloads with equally many parameters, the first in the class's order
    // is taken.
    const QByteArray name = Meta().method(number).name();
    for (int i = 0; i < Meta().methodCount(); ++i) {
      const QMetaMethod method = Meta().method(i);
      if (method.name() == name && method.parameterCount() == count) return method;
    }
    return {};
  }

  void Note(int signal, void** arguments) {
    // Limits the memory if a program doesn't fetch its signals. Beyond this number, new ones are
    // dropped and the stored ones stay.
    constexpr size_t kMostWaiting = 100'000;
    const QMetaMethod method = Meta().method(signal);
    std::vector<Variant> values;
    // arguments[0] is the place for a return value, so parameter i is at i + 1. The QVariant
    // copies the value, which is gone after the signal.
    for (int i = 0; i < method.parameterCount(); ++i)
      values.push_back(FromQt(QVariant(method.parameterMetaType(i), arguments[i + 1])));
    // Turns the method index into the event's position in type_.events. It is always found,
    // because Attend connects only signals from events_.
    const auto event = std::find(events_.begin(), events_.end(), signal) - events_.begin();
    if (waiting_.size() < kMostWaiting) waiting_.emplace_back(event, std::move(values));
    hasCausedEvents_ |= isUsed_;
    tell_();
  }

  QPointer<QWidget> widget_;
  // A program can hold this object longer than the QtWidget that owns the Parts.
  QPointer<Parts> parts_;
  const std::function<void()> tell_;
  ComponentType type_;
  // Parallel to type_.members: property indexes first, then method indexes. With 60 properties,
  // member 59 is the last property and member 60 the first method accepted by AddMethod.
  std::vector<int> numbers_;  // indexes of the members in the class
  std::vector<int> events_;   // indexes of the events in the class
  std::set<size_t> attended_;
  bool isUsed_ = false, hasCausedEvents_ = false;
  std::deque<std::pair<size_t, std::vector<Variant>>> waiting_;
  // Declared last and so destroyed first: this cuts the connections before the lists that Note
  // uses are gone.
  Signals signals_;
};

void WidgetObject::AddMethod(const QMetaMethod& method) {
  // Programs can't delete the widget: the program's record owns it.
  if (method.access() != QMetaMethod::Public || method.name() == "deleteLater" ||
      method.attributes() & QMetaMethod::Cloned)
    return;
  std::vector<ComponentValue> parameters;
  const QList<QByteArray> names = method.parameterNames();
  for (int i = 0; i < method.parameterCount(); ++i)
    parameters.push_back({names[i].toStdString(), TypeLetter(method.parameterMetaType(i))});
  const std::string name = method.name().toStdString();
  if (method.methodType() == QMetaMethod::Signal) {
    type_.events.push_back({name, std::move(parameters)});
    // Must grow together with type_.events, since one position is used for both lists.
    events_.push_back(method.methodIndex());
  } else {
    ComponentMember member{name, true, true, false, std::move(parameters)};
    member.result = TypeLetter(method.returnMetaType());
    type_.members.push_back(std::move(member));
    numbers_.push_back(method.methodIndex());
  }
}

void WidgetObject::Describe() {
  const QMetaObject& meta = Meta();
  type_.name = meta.className();
  for (int i = 0; i < meta.propertyCount(); ++i) {
    const QMetaProperty property = meta.property(i);
    ComponentMember member{property.name(), false, property.isReadable(), property.isWritable()};
    member.result = property.isEnumType() ? "i" : TypeLetter(property.metaType());
    type_.members.push_back(std::move(member));
    numbers_.push_back(i);
  }
  for (int i = 0; i < meta.methodCount(); ++i) AddMethod(meta.method(i));
  for (int i = meta.enumeratorCount(); i-- > 0;) {  // derived classes first
    const QMetaEnum values = meta.enumerator(i);
    for (int k = 0; k < values.keyCount(); ++k)
      type_.constants.emplace_back(values.key(k), values.value(k));
  }
}

// Compares the properties with those of a new widget with the same parent.
std::vector<std::pair<std::string, Variant>> WidgetObject::Changes() {
  // These describe where the widget is and whether it is shown, which differs from a new widget in
  // any case.
  static const std::set<std::string> kPlace = {
      "geometry", "x", "y", "pos", "size", "width", "height", "visible", "modal", "objectName"};
  std::vector<std::pair<std::string, Variant>> changes;
  if (!widget_) return changes;
  // With the same parent, inherited values such as the font are equal and don't count as changes.
  // The new widget is deleted on return.
  const std::unique_ptr<QWidget> fresh(
      LoadWidgetMaker() ? LoadWidgetMaker()->Make(Meta().className(), widget_->parentWidget())
                        : nullptr);
  if (!fresh) return changes;
  for (int i = 0; i < Meta().propertyCount(); ++i) {
    const QMetaProperty property = Meta().property(i);
    if (!property.isWritable() || !property.isStored() || kPlace.contains(property.name()))
      continue;
    const QVariant value = property.read(widget_);
    // If a spin box starts with the minimum 0 and now has 5, the result contains "minimum" with 5;
    // an unchanged maximum is left out.
    if (value == property.read(fresh.get())) continue;
    const Variant plain = property.isEnumType() ? Variant::Integer(value.toInt()) : FromQt(value);
    // Values without a plain equivalent, and arrays, are omitted.
    if (!plain.IsEmpty() && !plain.array) changes.emplace_back(property.name(), plain);
  }
  return changes;
}

// --- Creation ---

// Displays a text, HTML, Markdown or image file.
QWidget* ShowFile(const QString& path, QWidget* parent) {
  if (!QFileInfo(path).isFile()) return nullptr;
  // Images are tried first, by what the reader accepts; everything else is treated as text.
  if (QImageReader(path).canRead()) {
    auto* picture = new QLabel(parent);
    picture->setPixmap(QPixmap(path));
    return picture;
  }
  auto* text = new QTextBrowser(parent);
  text->setOpenExternalLinks(true);
  text->setSource(QUrl::fromLocalFile(path));
  // An empty document counts as a failure, whether the file is empty or couldn't be loaded. The
  // browser must be deleted here, or it would stay behind as a child of the parent.
  if (!text->document()->isEmpty()) return text;
  delete text;
  return nullptr;
}

class QtWidget : public QtControl<WidgetView, QWidget> {
 public:
  QtWidget(EventQueue& queue, QWidget* widget, Box place)
      : QtControl(queue, [](const QKeyEvent&) { return true; }), parts_(queue, id_) {
    widget_ = widget;
    // QtSystem::FindWidget looks for this property to get from an id to the widget.
    widget->setProperty(kViewId, id_);
    parts_.Watch(*widget);
    Place(place);
    // Runs for every attended signal: the count tells Parts::TakeEnter that Enter had an effect,
    // and the event tells the program to call TakeEvent.
    object_ = std::make_shared<WidgetObject>(*widget, parts_, [this] {
      ++parts_.told;
      Note({.kind = Event::kSignalled});
    });
  }
  std::shared_ptr<Component> object() override { return object_; }
  // If one of its children was clicked, that child keeps the focus.
  void Change(const ViewState& state) override {
    ViewState change = state;
    if (change.focused == ViewState::kOn && widget_->isAncestorOf(QApplication::focusWidget()))
      change.focused = ViewState::kKeep;
    // With the reason Tab, spin boxes select their contents, so that typing replaces them.
    if (change.focused == ViewState::kOn) widget_->setFocus(Qt::TabFocusReason);
    QtControl::Change(change);
  }
  void SetColours(const Colours& colours) override {
    // Default colours are not applied, so that the widget keeps its own palette.
    if (colours != Colours()) QtControl::SetColours(colours);
  }

 private:
  Parts parts_;
  std::shared_ptr<WidgetObject> object_;
};

}  // namespace

std::unique_ptr<WidgetView> QtMaker::NewWidget(std::string_view name, Box place) {
  constexpr std::string_view kFile = "[file]";
  QWidget* widget = nullptr;
  // The rest of the name is the path: "[file]/tmp/a.png" shows /tmp/a.png. Other names are class
  // names for the maker.
  if (name.starts_with(kFile))
    widget = ShowFile(ToQt(name.substr(kFile.size())), parent_);
  else if (WidgetMaker* maker = LoadWidgetMaker())
    widget = maker->Make(ToQt(name), parent_);
  // Null for an unreadable file, for a class that the maker doesn't create, or without the plug-in
  // library.
  if (!widget) return nullptr;
  return std::make_unique<QtWidget>(queue_, widget, place);
}

std::vector<std::string> QtMaker::WidgetNames() {
  std::vector<std::string> names;
  if (WidgetMaker* maker = LoadWidgetMaker())
    for (const QString& name : maker->Names()) names.push_back(FromQt(name));
  return names;
}

}  // namespace vlt::ui::qt
