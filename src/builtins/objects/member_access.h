// handle'member: reading, setting and calling members from outside.
#pragma once

#include "core/expression.h"
#include "core/interpreter.h"

namespace vlt {

// A member of something that is no object of a class: a control, a document, a component. Their
// rooms enter what they answer for.
struct MemberRequest {
  int32_t handle = 0;
  Kind kind = Kind::Number;
  std::string_view name;        // without the $ of a text
  Cursor* arguments = nullptr;  // behind the opening parenthesis; the owner reads the closing one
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
};

void MemberStatement(Interpreter& in, Cursor& c);  // behind the 250

void RegisterMembers(HandlerTables& t);

}  // namespace vlt
