// handle'member: reads, sets and calls members from outside the object.
#pragma once

#include "core/expression.h"
#include "core/interpreter.h"

namespace vlt {

// Access to a member of something that isn't an object of a class: a control, a document, a
// component. The modules that own them are registered as MemberOwner.
struct MemberRequest {
  int32_t handle;
  Kind kind;
  std::string_view name;  // without the $ of a string
  size_t& place;          // cache for the owner: index where it last found the name; 0 at first
  Cursor* arguments = nullptr;  // after the opening parenthesis; the owner reads the closing one
  bool isFirst = true;          // the A in X'A'B
  bool isFollowed = false;
};
// DEF OBJECT X,@(column,line,width,height),name. Without a name, it makes an object for the
// control.
struct NewObjectRequest {
  std::string_view name;
  int32_t control = 0;
  int32_t place[4] = {0, 0, -10000, -10000};  // hundredths of a cell
};

class MemberOwner {
 public:
  virtual ~MemberOwner() = default;
  // Read, Write and Drop return false if the handle doesn't belong to this owner.
  virtual bool Read(Interpreter& in, const MemberRequest& request, Value& value) = 0;
  virtual bool Write(Interpreter& in, const MemberRequest& request, const Value& value) = 0;
  virtual bool Drop(Interpreter&, int32_t /*handle*/) { return false; }
  // 0: it makes no such object.
  virtual int32_t Make(Interpreter&, const NewObjectRequest&) { return 0; }

  // Returns the number under which this owner reports the events of a handle, or 0 if the handle
  // doesn't belong to it.
  virtual int32_t EventSource(Interpreter&, int32_t /*handle*/) { return 0; }
  // All events of the source may go to this object from now on; 0: to none.
  virtual void Connect(Interpreter&, int32_t /*source*/, int32_t /*object*/) {}
  // Starts or stops reporting one event. Throws Error::NoMember if there is no event of this name.
  virtual void Attend(Interpreter&, int32_t /*source*/, std::string_view /*event*/, bool /*on*/) {}
};

void MemberStatement(Interpreter& in, Cursor& c);  // Requires: the cursor is after byte 250.

void RegisterMembers(HandlerTables& t);

}  // namespace vlt
