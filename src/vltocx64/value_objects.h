// Objects that hold a value for programs: *VARIANT, *VARARRAY and *RECORD.
#pragma once

#include "vltocx64/library.h"

namespace vlt::ocx {

// A value of an exact type.
class VariantObject : public Object {
 public:
  VariantObject(Library& library, Variant value)
      : Object(library, "*VARIANT"), value_(std::move(value)) {}

  std::string_view kindName() const override { return "Variant"; }
  std::span<const Member> members() const override;
  Answer Get(Command& command, int member) override;
  void Put(Command& command, int member) override;
  Answer Call(Command& command, int member) override;
  Answer PutReference(Command& command, int member) override;
  Variant AsValue() override { return value_; }
  Variant AsKeptValue() override { return CopyOf(value_); }

  bool SetType(std::string_view letter);
  bool byReference = true, explicitly = false;  // stored for programs; without effect here
  Variant& value() { return value_; }

 private:
  void Add(Command& command);
  void AddObject(Command& command);
  void AddBytes(Command& command);

  Variant value_;
};

// An array: each element has a type of its own, or all have the same.
class ArrayObject : public Object {
 public:
  ArrayObject(Library& library, Variant value)
      : Object(library, "*VARARRAY"), value_(std::move(value)) {}

  std::string_view kindName() const override { return "VarArray"; }
  std::span<const Member> members() const override;
  Answer Get(Command& command, int member) override;
  void Put(Command& command, int member) override;
  Answer Call(Command& command, int member) override;
  Answer ForEach(Command& command) override;
  Variant AsValue() override { return value_; }
  Variant AsKeptValue() override { return CopyOf(value_); }

 private:
  VariantArray& array() const { return *value_.array; }
  void Create(Command& command, VariantType element, size_t firstSize);
  void CreateBytes(Command& command);
  size_t Find(Command& command, size_t indices) const;
  Answer Bound(Command& command, bool upper) const;

  Variant value_;
  bool byReference_ = true;
};

// A dictionary with names: setting any name creates a field.
class RecordObject : public Object {
 public:
  RecordObject(Library& library, Variant value)
      : Object(library, "*RECORD"), value_(std::move(value)) {}

  std::string_view kindName() const override { return value_.record->type; }
  std::optional<FoundMember> FindOwn(std::string_view name) override;
  std::optional<FoundMember> FindExactly(std::string_view name) override { return NumberOf(name); }
  void ListOwn(std::vector<std::string>& names) override;
  Answer Get(Command& command, int member) override;
  void Put(Command& command, int member) override;
  std::vector<std::string> Describe(std::string_view name) override;
  Variant AsValue() override { return value_; }
  Variant AsKeptValue() override { return CopyOf(value_); }

 private:
  FoundMember NumberOf(std::string_view name);

  Variant value_;
  std::vector<std::string> names_;  // fields that were looked up, by their numbers
  bool byReference_ = true;
};

// Creates "*VARIANT;type=S" and "*VARARRAY"; returns null for any other name.
std::shared_ptr<Object> MakeValueObject(Library& library, const ObjectName& name);

}  // namespace vlt::ocx
