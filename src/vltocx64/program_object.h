// *PROXY: an object of a BASIC class, as other programs see it.
#pragma once

#include "vltocx64/block_values.h"
#include "vltocx64/library.h"

namespace vlt::ocx {

class ProxyObject;

// The members are those that the class declares, and four that every object has: AsObject, Invoke,
// Execute, Evaluate.
class ProgramObject : public Component {
 public:
  explicit ProgramObject(ProxyObject& proxy) : proxy_(&proxy) {}

  void Bind(int32_t object);
  void Leave() { proxy_ = nullptr, boundTo_ = 0; }
  int32_t boundTo() const { return boundTo_; }
  const std::string& className() const { return type_.name; }

  const ComponentType* type(Failure& why) override;
  uint32_t Get(size_t member, Variant& value, Failure& why) override;
  uint32_t Put(size_t member, const Variant& value, Failure& why) override;
  uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                Failure& why) override;

 private:
  // A form in which a class declares a name: TOTAL(N), NAME$, COUNT%. A name may have several.
  struct Form {
    std::string written;  // with $ or %
    bool isMethod = false;
    std::string parameters;  // N a number, S a string, * anything
  };
  enum Own { kAsObject, kInvoke, kExecute, kEvaluate, kOwnMembers };

  void AddForm(const std::string& item);
  bool Fits(const Form& form, std::span<const Variant> arguments, bool isOnlyForm) const;
  std::string Ask(const char* property);
  // Sends a command to the program and returns its answer.
  Variant Do(uint32_t code, const std::string& name, std::span<const Variant> arguments,
             Variant* changed = nullptr);
  Variant Try(size_t member, uint32_t code, std::span<const Variant> arguments);
  Variant CallOwn(size_t member, std::span<const Variant> arguments);
  Variant Invoke(std::span<const Variant> arguments);
  Variant Child(int32_t object);
  ProxyObject& proxy() const;

  ProxyObject* proxy_;
  int32_t boundTo_ = 0;
  ComponentType type_;
  std::vector<std::vector<Form>> forms_;  // of each member
};

class ProxyObject : public Object {
 public:
  explicit ProxyObject(Library& library)
      : Object(library, "*PROXY"), program_(std::make_shared<ProgramObject>(*this)) {}
  ~ProxyObject() override { program_->Leave(); }

  std::string_view kindName() const override { return "Proxy"; }
  Variant AsValue() override { return Variant::Object(program_); }
  Variant AsKeptValue() override { return AsValue(); }
  int32_t boundTo() const override { return program_->boundTo(); }
  void Bind(int32_t object) override;
  void Attend(std::string_view, bool) override {}
  Answer MakeGlobal(Command& command) override;
  void Leave() override;

  const std::shared_ptr<ProgramObject>& program() const { return program_; }
  Library& library() const { return library_; }

 private:
  std::shared_ptr<ProgramObject> program_;
  std::string global_;
};

}  // namespace vlt::ocx
