#include "vltocx64/program_object.h"

#include <algorithm>

#include "vltocx64/buses.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/type_names.h"

namespace vlt::ocx {
namespace {

constexpr int kDeepest = 64;
constexpr uint32_t kAttachProxy = 20;

}  // namespace

// Members of the class
// ------------------------------------------------------------------------------------------------

ProxyObject& ProgramObject::proxy() const {
  if (!proxy_ || !boundTo_) throw Failure{kRefused, kObjectIsGone, type_.name};
  return *proxy_;
}

void ProgramObject::Bind(int32_t object) {
  if (object == boundTo_) return;
  boundTo_ = object;
  type_ = {};
  forms_.clear();
  if (!object) return;
  type_.name = Ask("_CLASS$");
  const auto add = [&](const char* name, const char* parameters, const char* result) {
    ComponentMember member{name, true};
    for (const char* type = parameters; *type; ++type)
      member.parameters.push_back({"", *type == 'a' ? "av" : std::string(1, *type)});
    member.result = result;
    type_.members.push_back(std::move(member));
  };
  add("AsObject", "i", "o");
  add("Invoke", "sia", "vav");
  add("Execute", "s", "v");
  add("Evaluate", "s", "v");
  forms_.resize(kOwnMembers);
  for (const std::string& item : SplitList(Ask("_TYPE$"))) AddForm(item);
}

std::string ProgramObject::Ask(const char* property) {
  Failure why;
  try {
    return BytesOf(Do(VLT_GET, property, {}));
  } catch (const Failure&) {
    return {};
  }
}

void ProgramObject::AddForm(const std::string& item) {
  const size_t end = std::min(item.find_first_of("$%("), item.size());
  if (end == 0) return;
  const std::string name = item.substr(0, end);
  Form form{item.substr(0, std::min(item.find('('), item.size()))};
  if (const size_t open = item.find('('); open != item.npos) {
    form.isMethod = true;
    for (size_t at = open + 1; at < item.size() && item[at] != ')';) {
      form.parameters += item[at];
      at = std::min(item.find_first_of(",)", at), item.size());
      if (at < item.size() && item[at] == ',') ++at;
    }
  }
  // A name may stand for a property and a method.
  size_t member = 0;
  while (member < type_.members.size() && !(type_.members[member].isMethod == form.isMethod &&
                                            EqualIgnoringCase(type_.members[member].name, name)))
    ++member;
  if (member < kOwnMembers && member < type_.members.size()) return;
  if (member == type_.members.size()) {
    ComponentMember fresh{name, form.isMethod};
    fresh.result = form.written.ends_with('$') ? "s" : "v";
    if (form.parameters != "*")
      for (char letter : form.parameters) fresh.parameters.push_back({std::string(1, letter), "v"});
    type_.members.push_back(std::move(fresh));
    forms_.emplace_back();
  } else if (type_.members[member].result != (form.written.ends_with('$') ? "s" : "v")) {
    type_.members[member].result = "v";  // a string or a number
  }
  constexpr size_t kMostForms = 16;
  if (forms_[member].size() < kMostForms) forms_[member].push_back(std::move(form));
}

const ComponentType* ProgramObject::type(Failure& why) {
  if (boundTo_ && proxy_) return &type_;
  why.Set(kRefused, kObjectIsGone);
  return nullptr;
}

// Commands
// ------------------------------------------------------------------------------------------------

Variant ProgramObject::Do(uint32_t code, const std::string& name,
                          std::span<const Variant> arguments, Variant* changed) {
  const std::shared_ptr<Object> held = proxy().library().Find(proxy().handle);
  Library& library = proxy().library();
  if (library.proxyCalls == kDeepest)
    throw Failure{kRefused, "Recursive stack limit of 64 has been reached.", type_.name};
  struct Depth {
    int& depth;
    ~Depth() { --depth; }
  } depth{++library.proxyCalls};

  VltBlock block = {};
  const ObjectArguments values(library, proxy(), block, arguments);
  block.code = code;
  block.handle = code >= VLT_EXECUTE ? 0 : boundTo_;
  block.name = name.c_str();
  if (changed)
    for (int32_t i = 0; i < block.count; ++i) block.arguments[i].status = VLT_BY_REFERENCE;
  const int done = proxy().host->Notify(0, block);
  if (!done) {
    std::string text = TextOf(block.answer);
    if (text.empty()) text = "Unknown error returned from Varlenta.";
    throw Failure{kRefused, std::move(text), type_.name};
  }
  if (changed) {
    std::vector<Variant> now;
    for (int32_t i = 0; i < block.count; ++i)
      now.push_back(block.arguments[i].type == VLT_OBJECT ? arguments[static_cast<size_t>(i)]
                                                          : ValueOf(block.arguments[i]));
    *changed = ListOf(std::move(now));
  }
  if (block.answer.type == VLT_OBJECT) return Child(block.answer.v.integer);
  return ValueOf(block.answer);
}

bool ProgramObject::Fits(const Form& form, std::span<const Variant> arguments,
                         bool isOnlyForm) const {
  if (form.parameters == "*") return true;
  if (form.parameters.size() != arguments.size()) return false;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const bool isText = arguments[i].type == VariantType::kText;
    if (form.parameters[i] == 'N' && isText) return false;
    if (form.parameters[i] == 'S' && !isText && !isOnlyForm) return false;
  }
  return true;
}

// Tries each form that fits until one isn't refused.
Variant ProgramObject::Try(size_t member, uint32_t code, std::span<const Variant> arguments) {
  Failure why{kWrongCount};
  const std::vector<Form> forms = forms_[member];  // the program may bind it to another object
  for (const Form& form : forms) {
    std::vector<Variant> fitted(arguments.begin(), arguments.end());
    if (code == VLT_CALL) {
      if (!Fits(form, arguments, forms.size() == 1)) continue;
      for (size_t i = 0; i < fitted.size() && i < form.parameters.size(); ++i)
        if (form.parameters[i] == 'S')
          if (const std::optional<Variant> text = ToText(fitted[i])) fitted[i] = *text;
    } else if (code == VLT_SET) {
      const bool isText = arguments[0].type == VariantType::kText;
      if (form.written.ends_with('$') != isText) continue;
      if (form.written.ends_with('%') && arguments[0].HasReal()) continue;
    }
    try {
      return Do(code, form.written, fitted);
    } catch (const Failure& failure) {
      why = failure;
    }
  }
  throw why;
}

uint32_t ProgramObject::Get(size_t member, Variant& value, Failure& why) {
  return Guarded(why, [&] { value = Try(member, VLT_GET, {}); });
}

uint32_t ProgramObject::Put(size_t member, const Variant& value, Failure& why) {
  return Guarded(why, [&] { Try(member, VLT_SET, {&value, 1}); });
}

uint32_t ProgramObject::Call(size_t member, std::span<const Variant> arguments, Variant& result,
                             Failure& why) {
  return Guarded(why, [&] {
    proxy();
    result = member < kOwnMembers ? CallOwn(member, arguments) : Try(member, VLT_CALL, arguments);
  });
}

// Members that every object has
// ------------------------------------------------------------------------------------------------

Variant ProgramObject::CallOwn(size_t member, std::span<const Variant> arguments) {
  if (member == kInvoke) return Invoke(arguments);
  if (arguments.size() != 1) throw Failure{kWrongCount};
  const bool isText = arguments[0].type == VariantType::kText;
  if (isText == (member == kAsObject)) throw Failure{kWrongType};
  if (member == kAsObject) return Child(static_cast<int32_t>(ToReal(arguments[0]).value_or(0)));
  return Do(member == kExecute ? VLT_EXECUTE : VLT_EVALUATE, "", arguments);
}

// The arguments are the name as the program writes it, 1 to read, 2 to set or 3 to call, and a list
// of arguments. Their values after the call are returned with the result, because the bus passes
// none by reference.
Variant ProgramObject::Invoke(std::span<const Variant> arguments) {
  if (arguments.size() < 2) throw Failure{kWrongCount};
  const std::optional<double> verb = ToReal(arguments[1]);
  if (arguments[0].type != VariantType::kText || !verb) throw Failure{kWrongType};
  if (*verb < 1 || *verb > 3)
    throw Failure{
        kRefused,
        "Invalid Invoke flag of (" + RealText(*verb) + "). Value must be between 1 and 3.",
        type_.name};
  std::vector<Variant> passed(arguments.begin() + 2, arguments.end());
  if (passed.size() == 1 && passed[0].array) {
    const std::shared_ptr<VariantArray> list = passed[0].array;
    passed.clear();
    for (size_t i = 0; i < list->Count(); ++i) passed.push_back(list->At(i));
  }
  Variant changed;
  Variant result = Do(static_cast<uint32_t>(*verb), BytesOf(arguments[0]), passed, &changed);
  return ListOf({std::move(result), std::move(changed)});
}

// An object that the program returns several times has a single proxy.
Variant ProgramObject::Child(int32_t object) {
  Library& library = proxy().library();
  for (int32_t handle : library.Handles()) {
    const std::shared_ptr<Object> other = library.Find(handle);
    if (object && other->boundTo() == object && dynamic_cast<ProxyObject*>(other.get()))
      return other->AsValue();
  }
  auto fresh = std::make_shared<ProxyObject>(library);
  const int32_t handle = library.EnterChild(proxy(), "Child", fresh);
  VltBlock block = {};
  block.code = kAttachProxy;
  block.handle = object;
  const int attached = fresh->host->Notify(handle, block);
  if (!attached) {
    library.Release(handle);
    throw Failure{kWrongType};
  }
  fresh->Bind(object);
  return fresh->AsValue();
}

// Offering and releasing
// ------------------------------------------------------------------------------------------------

// A proxy that was created for an object that a method returned is released with that object.
void ProxyObject::Bind(int32_t object) {
  program_->Bind(object);
  if (!object && parent) library_.Release(handle);
}

Answer ProxyObject::MakeGlobal(Command& command) {
  const std::string name = command.Text(0);
  if (!global_.empty()) command.Refuse(kNameTaken);
  global_ = OfferGlobally(library_.buses().User(*host), name, program_);
  return Variant::Boolean(true);
}

void ProxyObject::Leave() {
  if (!global_.empty()) WithdrawGlobal(library_.buses().User(*host), global_);
  program_->Leave();
}

}  // namespace vlt::ocx
