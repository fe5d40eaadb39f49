// An object that a program has by a handle, and a command to it.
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

// A member's answer: a value, or an object that the member has added to the library itself.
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
  enum Form { kPlain, kBytes, kVariant };  // kBytes: strings as they are in memory

  Library& library;
  Object& object;
  std::string_view name;
  std::span<const BlockValue> arguments;
  uint8_t use = 0;     // what to do
  uint8_t forced = 0;  // the use that a suffix asks for
  Form form = kPlain;
  bool wantsText = false;

  size_t count() const { return arguments.size(); }
  void NeedCount(size_t number) const;
  bool IsText(size_t i) const { return arguments[i].type == kText; }
  std::string Text(size_t i) const;  // throws kWrongType for anything else and an empty string
  int32_t Index(size_t i) const;     // throws kWrongType for anything but a whole number
  int32_t Integer(size_t i) const;   // rounded, also from a string that is a number
  bool Truth(size_t i) const;        // false for 0, "", "0", "no" and "false"
  Variant Value(size_t i) const;     // to be stored
  Variant Passed(size_t i) const;    // to be passed on: Empty if it was omitted
  Object* ObjectAt(size_t i) const;  // null if it is no handle of an object
  // To be passed on where an object is wanted: the number by which a program knows an object stands
  // for it.
  Variant PassedObject(size_t i) const;
  [[noreturn]] void Refuse(uint32_t code) const { throw Failure{code}; }
};

// Members throw a Failure for everything that they refuse.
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
  bool isPassing = false;  // created inside a chain: released when its member has answered
  ComponentHost* host = nullptr;
  std::string className;
  std::string rest;  // of a long string, for 'VltExtData
  uint32_t lastError = 0;
  std::string lastText;

  std::optional<FoundMember> Find(std::string_view name);
  void AddAlias(std::string_view name, std::string_view newName);
  std::vector<std::string> Names(bool withBuiltIns);
  Answer Do(Command& command, const FoundMember& member);

  virtual std::string_view kindName() const = 0;  // 'VltISA
  virtual std::optional<FoundMember> FindOwn(std::string_view name);
  // By a name as it was written; names in programs arrive in capitals.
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

  // As an argument, and as a value that is stored.
  virtual Variant AsValue() { return {}; }
  virtual Variant AsKeptValue() { throw Failure{kWrongType}; }
  virtual void Leave() {}  // called before it is released

  // Built-in members that only some objects have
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

std::string JoinSorted(std::vector<std::string> names);  // each followed by a comma
std::string TextOf(const Failure& failure);

}  // namespace vlt::ocx
