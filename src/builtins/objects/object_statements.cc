#include "builtins/objects/object_statements.h"

#include "base/text.h"
#include "builtins/objects/member_access.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"
#include "core/control.h"
#include "core/ports.h"

namespace vlt {
namespace {

constexpr std::string_view kThere = "[rmt]";

Objects& ObjectsOf(Interpreter& in) {
  return ProgramsOf(in).objects;
}

// Classes
// ------------------------------------------------------------------------------------------------

void DefClass(Interpreter& in, Cursor& c) {
  RequireProgram(in);
  c.Expect(Token::WordClass);
  ObjectsOf(in).DefineClass(c);
  in.jump = FirstStep(in, c.InLine().program->After(c.InLine()));
}

std::string ClassName(Interpreter& in, Cursor& c, Error ifEmpty) {
  std::string name(c.Text());
  if (name.empty()) RaiseError(in, ifEmpty);
  if (name.find(';') != name.npos) RaiseError(in, Error::ClassDefinition);
  return name;
}

void LoadClass(Interpreter& in, Cursor& c) {
  constexpr size_t kLongestName = 512;
  c.Expect(Token::WordClass);
  std::string name = ClassName(in, c, Error::ClassDefinition);
  std::string file = name + ".vtc";
  if (c.Accept(Token::WordFrom)) file = c.Text();
  c.ErrClause();
  if (file.empty() || file.size() > kLongestName) RaiseError(in, Error::FileName);
  if (ObjectsOf(in).FindLoaded(name)) RaiseError(in, Error::ClassInUse);
  ObjectsOf(in).LoadClass(name, file, false);
}

void DropClass(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordClass);
  std::string name = ClassName(in, c, Error::ClassInUse);
  c.ErrClause();
  ClassDef* type = ObjectsOf(in).FindLoaded(name);
  if (!type) RaiseError(in, Error::NoClass);
  ObjectsOf(in).DropClass(*type, name);
}

void RenameClass(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordClass);
  std::string name(c.Text());
  c.Take();
  std::string newName = ClassName(in, c, Error::Length);
  c.ErrClause();
  ClassDef& type = ObjectsOf(in).FindClass(name);
  if (ObjectsOf(in).FindLoaded(newName)) RaiseError(in, Error::ClassInUse);
  ObjectsOf(in).NameClass(type, newName);
}

// METHOD END: returns from a method whose code is inside its class.
void EndMethod(Interpreter& in, Cursor& c) {
  c.Take();
  if (!ObjectsOf(in).CurrentIndex() || !in.objects->LeaveProgram(nullptr))
    RaiseError(in, Error::ClassDefinition);
}

void ClassOnly(Interpreter& in, Cursor&) {
  RaiseError(in, Error::ClassDefinition);
}

// Objects
// ------------------------------------------------------------------------------------------------

Value New(Interpreter& in, Cursor& c) {
  Objects& objects = ObjectsOf(in);
  Value of = c.Any();
  if (!of.IsText()) return objects.Copy(objects.Need(ToInt32(of.number)));
  if (of.text.empty()) RaiseError(in, Error::Length);
  if (BeginsIgnoringCase(of.text, kThere)) {
    RemoteObjects* const distant = ProgramsOf(in).distant.get();
    if (!distant) RaiseError(in, Error::NoClass);
    const std::string type(of.text.substr(kThere.size()));
    RemoteArguments arguments(in, *distant);
    c.Accept(Token::Comma);
    return distant->New(type, arguments.Read(c));
  }
  return objects.Make(objects.FindClass(of.text), c);
}

Value Reference(Interpreter& in, Cursor& c) {
  int by = c.Accept(Token::Add) ? 1 : c.Accept(Token::Drop) ? -1 : 0;
  if (!by) c.Accept(Token::Read);
  const int32_t handle = c.Integer();
  RemoteObjects* const distant = ProgramsOf(in).distant.get();
  if (distant && distant->Has(handle)) return distant->ChangeReferences(handle, by);
  Object& object = ObjectsOf(in).Need(handle);
  return by ? ObjectsOf(in).ChangeReferences(object, by) : object.references;
}

void DropObject(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordObject);
  const int32_t handle = c.Integer();
  c.ErrClause();
  if (handle == 0) RaiseError(in, Error::NoObject);
  RemoteObjects* const distant = ProgramsOf(in).distant.get();
  if (distant && distant->Has(handle)) return distant->Drop(handle);
  Objects& objects = ObjectsOf(in);
  if (!objects.IsObjectHandle(handle)) {
    for (const auto& owner : ProgramsOf(in).memberOwners)
      if (owner->Drop(in, handle)) return;
    RaiseError(in, std::abs(int64_t{handle}) <= 32767 ? Error::NoObject : Error::Object);
  }
  Object& object = objects.Need(handle);
  if (object.index == objects.CurrentIndex()) RaiseError(in, Error::ClassInUse);
  objects.ChangeReferences(object, -1);
}

// DEF OBJECT X,"name" creates the system's own object, or one that another module provides.
void DefObject(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordObject);
  const Place place = c.Target();
  if (place.IsText()) RaiseError(in, Error::ValueKind);
  NewObjectRequest request;
  if (c.Accept(Token::Comma)) {
    if (c.Accept(Token::FnAt)) {
      for (int32_t& part : request.place) {
        part = c.Hundredths();
        c.Take();
      }
    }
    request.name = c.Text();
    if (request.name.empty() || EqualIgnoringCase(request.name, "[rmt]"))
      RaiseError(in, Error::FileName);
  } else {
    request.control = ToInt32(ValueAt(in, place).number);
    if (request.control == 0) RaiseError(in, Error::Object);
  }
  c.ErrClause();
  int32_t handle = 0;
  if (EqualIgnoringCase(request.name, "*system")) {
    handle = ObjectsOf(in).Make(ObjectsOf(in).FindClass(request.name), c);
  } else {
    for (const auto& owner : ProgramsOf(in).memberOwners)
      if ((handle = owner->Make(in, request))) break;
    if (!handle) RaiseError(in, Error::NotAvailable);
  }
  AssignNumber(in, place, handle);
}

void AddProperty(Interpreter& in, Cursor& c) {
  ObjectsOf(in).AddProperties(c);
}

void EnableEvent(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordEvent);
  ObjectsOf(in).events.Enable(in, c, true);
}

void OnEvent(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordEvent);
  ObjectsOf(in).events.Bind(in, c);
}

void DisableEvent(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordEvent);
  ObjectsOf(in).events.Enable(in, c, false);
}

}  // namespace

void RegisterObjectStatements(HandlerTables& t) {
  t.Set(Token::Def, Token::WordClass, DefClass);
  t.Set(Token::Def, Token::WordObject, DefObject);
  t.Set(Token::Load, Token::WordClass, LoadClass);
  t.Set(Token::Drop, Token::WordClass, DropClass);
  t.Set(Token::Drop, Token::WordObject, DropObject);
  t.Set(Token::Delete, Token::WordObject, DropObject);
  t.Set(Token::Rename, Token::WordClass, RenameClass);
  t.Set(Token::On, Token::WordEvent, OnEvent);
  t.Set(Token::Enable, Token::WordEvent, EnableEvent);
  t.Set(Token::Disable, Token::WordEvent, DisableEvent);
  t.Set(Token::AddProperty, AddProperty);
  t.Set(Token::Method, Token::End, EndMethod);
  for (Token word : {Token::Property, Token::Method, Token::Get, Token::Set})
    t.Set(word, ClassOnly);
  t.Set(Token::FnNew, New, Kind::Number);
  t.Set(Token::FnReference, Reference, Kind::Number);
}

}  // namespace vlt
