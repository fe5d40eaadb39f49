// handle'member: reading, setting and calling members from outside.
#pragma once

#include "core/expression.h"
#include "core/interpreter.h"

namespace vlt {

// A member of something that is no object of a class: a control, a document, a component. Their
// rooms enter what they answer for.
struct MemberRequest {
  int32_t handle;
  Kind kind;
  std::string_view name;        // without the $ of a text
  size_t& place;                // for its owner: where it found the name the last time, 0 at first
  Cursor* arguments = nullptr;  // behind the opening parenthesis; the owner reads the closing one
  bool isFirst = true;          // of X'A'B: A, which another one follows
  bool isFollowed = false;
};
// DEF OBJECT X,@(column,line,width,height),name; without a name an object for a control.
struct NewObjectRequest {
  std::string_view name;
  int32_t control = 0;
  int32_t place[4] = {0, 0, -10000, -10000};  // hundredths of a cell
};

class MemberOwner {
 public:
  virtual ~MemberOwner() = default;
  // False when the handle is none of its own.
  virtual bool Read(Interpreter& in, const MemberRequest& request, Value& value) = 0;
  virtual bool Write(Interpreter& in, const MemberRequest& request, const Value& value) = 0;
  virtual bool Drop(Interpreter&, int32_t /*handle*/) { return false; }
  virtual int32_t Make(Interpreter&, const NewObjectRequest&) { return 0; }  // 0 when it makes none

  // Events. By this number the owner tells of those of a handle; 0 when that is none of its own.
  virtual int32_t EventSource(Interpreter&, int32_t /*handle*/) { return 0; }
  // All of them may lead to that object from now on; 0: to none.
  virtual void Connect(Interpreter&, int32_t /*source*/, int32_t /*object*/) {}
  // One of them is wanted, or no longer. Error::NoMember when there is none of that name.
  virtual void Attend(Interpreter&, int32_t /*source*/, std::string_view /*event*/, bool /*on*/) {}
};

void MemberStatement(Interpreter& in, Cursor& c);  // behind the 250

void RegisterMembers(HandlerTables& t);

}  // namespace vlt
