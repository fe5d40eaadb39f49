// What a program holds by a handle, and one command for it.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "vltocx64/command_block.h"

namespace vlt::ocx {

class Library;
class Object;

// How a member can be used. A suffix of its name asks for one of them: X'Item.PUT(3,5).
enum Use : uint8_t { kCall = 1, kGet = 2, kPut = 4, kPutReference = 8 };

struct Member {
  std::string_view name;
  int id;
  int uses;
};

struct FoundMember {
  int id = 0;
  int uses = 0;
  bool isBuiltIn = false;
};

// A member's answer: a value, or an object that it has entered itself.
struct Answer {
  Variant value;
  int32_t handle = 0;

  Answer() = default;
  Answer(Variant v) : value(std::move(v)) {}
  static Answer Of(int32_t handle) {
    Answer answer;
    answer.handle = handle;
    return answer;
  }
};

struct Command {
  enum Form { kPlain, kBytes, kVariant };  // kBytes: texts as they lie in memory

  Library& library;
  Object& object;
  std::string_view name;
  std::span<const BlockValue> arguments;
  uint8_t use = 0;     // what is to be done
  uint8_t forced = 0;  // by a suffix
  Form form = kPlain;
  bool wantsText = false;

  size_t count() const { return arguments.size(); }
  void NeedCount(size_t number) const;
  bool IsText(size_t i) const { return arguments[i].type == kText; }
  std::string Text(size_t i) const;  // kWrongType for anything else and an empty text
  int32_t Index(size_t i) const;     // kWrongType for anything but a whole number
  int32_t Integer(size_t i) const;   // rounded, also a text that is a number
  bool Truth(size_t i) const;        // 0, "", "0", "no" and "false" are not
  Variant Value(size_t i) const;     // to be kept
  Variant Passed(size_t i) const;    // to be handed on: Empty where it was left out
  Object* ObjectAt(size_t i) const;  // null for anything that is no handle of one
  // To be handed on where an object is wanted: the number that a program has for one stands for it.
  Variant PassedObject(size_t i) const;
  [[noreturn]] void Refuse(uint32_t code) const { throw Failure{code}; }
};

// Whatever a member refuses it throws as a Failure.
class Object {
 public:
  Object(Library& library, std::string className)
      : className(std::move(className)), library_(library) {}
  virtual ~Object() = default;
  Object(const Object&) = delete;

  int32_t handle = 0;
  int32_t parent = 0;
  int level = 0;
  bool hasChildren = false;
  bool isPassing = false;  // made on the way through a chain: goes when its member has answered
  ComponentHost* host = nullptr;
  std::string className;
  std::string rest;  // of a long text, for 'VltExtData
  uint32_t lastError = 0;
  std::string lastText;

  std::optional<FoundMember> Find(std::string_view name);
  void AddAlias(std::string_view name, std::string_view newName);
  std::vector<std::string> Names(bool withBuiltIns);
  Answer Do(Command& command, const FoundMember& member);

  virtual std::string_view kindName() const = 0;  // 'VltISA
  virtual std::optional<FoundMember> FindOwn(std::string_view name);
  // By a name as it was written; those of a program arrive in capitals.
  virtual std::optional<FoundMember> FindExactly(std::string_view name) { return Find(name); }
  virtual std::span<const Member> members() const { return {}; }
  virtual void ListOwn(std::vector<std::string>& names);
  virtual Answer Get(Command& command, int) { command.Refuse(kNoMember); }
  virtual void Put(Command& command, int) { command.Refuse(kNoMember); }
  virtual Answer Call(Command& command, int) { command.Refuse(kNoMember); }
  virtual Answer PutReference(Command& command, int member) {
    Put(command, member);
    return {};
  }

  // As an argument, and as a value that is kept.
  virtual Variant AsValue() { return {}; }
  virtual Variant AsKeptValue() { throw Failure{kWrongType}; }
  virtual void Leave() {}  // before it is forgotten

  // Built-in members that not everybody has
  virtual Answer ForEach(Command& command) { command.Refuse(kNoInterface); }
  virtual Answer Constants(Command& command) { command.Refuse(kNoInterface); }
  virtual std::string Records() { return {}; }
  virtual Answer AllocateRecord(Command& command) { command.Refuse(kWrongType); }
  virtual std::vector<std::string> Describe(std::string_view) { throw Failure{kNoInterface}; }
  virtual Answer MakeGlobal(Command& command) { command.Refuse(kNoInterface); }
  virtual Answer Save(Command& command) { command.Refuse(kWrongType); }
  virtual std::shared_ptr<Component> widget() { return nullptr; }
  virtual int32_t boundTo() const { return 0; }
  virtual std::string Events() const { return {}; }
  virtual void Bind(int32_t /*object*/) { throw Failure{kWrongType}; }
  virtual void Attend(std::string_view /*event*/, bool) { throw Failure{kWrongType}; }

 protected:
  Library& library_;

 private:
  std::map<std::string, FoundMember, LessIgnoringCase> aliases_;
};

// The members that all objects have; their names begin with "Vlt".
std::span<const Member> BuiltInMembers();
Answer GetBuiltIn(Command& command, int member);
void PutBuiltIn(Command& command, int member);
Answer CallBuiltIn(Command& command, int member);

std::string JoinSorted(std::vector<std::string> names);  // each with a comma behind it
std::string TextOf(const Failure& failure);

}  // namespace vlt::ocx
