#include "builtins/global_strings.h"

#include "base/error.h"
#include "builtins/functions.h"
#include "builtins/state.h"

namespace vlt {

GlobalStrings::Entries::iterator GlobalStrings::At(std::string_view name) const {
  auto place = places_.find(name);
  if (place == places_.end()) Fail(Error::Name);
  return place->second;
}

const std::string* GlobalStrings::Find(std::string_view name) const {
  auto place = places_.find(name);
  return place == places_.end() ? nullptr : &place->second->value;
}

void GlobalStrings::Set(std::string_view name, std::string_view value) {
  auto place = places_.find(name);
  if (place == places_.end()) {
    entries_.push_front({std::string(name), std::string(value)});
    places_.emplace(entries_.front().name, entries_.begin());
  } else {
    place->second->value = value;
    entries_.splice(entries_.begin(), entries_, place->second);
  }
}

int64_t GlobalStrings::Size() const {
  size_t size = 0;
  for (const Entry& entry : entries_) size += sizeof entry + entry.name.size() + entry.value.size();
  return static_cast<int64_t>(size);
}

void GlobalStrings::Remove(std::string_view name) {
  Entries::iterator entry = At(name);
  places_.erase(entry->name);
  entries_.erase(entry);
}

void GlobalStrings::ClearUpTo(Entries::iterator end) {
  for (auto entry = entries_.begin(); entry != end;) {
    auto next = std::next(entry);
    if (entry->name[0] != '!') {
      places_.erase(entry->name);
      entries_.erase(entry);
    }
    entry = next;
  }
}

void GlobalStrings::Clear() {
  ClearUpTo(entries_.end());
}
void GlobalStrings::ClearTo(std::string_view name) {
  ClearUpTo(std::next(At(name)));
}

std::string GlobalStrings::ListUpTo(Entries::const_iterator end) const {
  constexpr size_t kMostList = 32700;
  std::string names;
  for (auto entry = entries_.begin(); entry != end; ++entry) {
    if (names.size() > kMostList) Fail(Error::Length);
    names.append(entry->name) += '\0';
  }
  return names;
}

std::string GlobalStrings::List() const {
  return ListUpTo(entries_.end());
}
std::string GlobalStrings::ListTo(std::string_view name) const {
  return ListUpTo(std::next(At(name)));
}

namespace {

std::string_view TakeName(Interpreter& in, Cursor& c) {
  std::string_view name = c.Text();
  if (name.empty() || name.size() > 255) RaiseError(in, Error::Name);
  return name;
}

void Delete(Interpreter& in, Cursor& c) {
  GlobalStrings& globals = in.builtins->globals;
  if (c.Accept(Token::Star))
    globals.Clear();
  else if (c.Accept(Token::To))
    globals.ClearTo(TakeName(in, c));
  else
    globals.Remove(TakeName(in, c));
}

std::string List(Interpreter& in, Cursor& c) {
  const GlobalStrings& globals = in.builtins->globals;
  if (c.Accept(Token::Star)) return globals.List();
  if (c.Accept(Token::To)) return globals.ListTo(TakeName(in, c));
  std::string name(TakeName(in, c));
  if (!globals.Find(name)) RaiseError(in, Error::Name);
  return name += '\0';
}

Value Global(Interpreter& in, Cursor& c) {
  GlobalStrings& globals = in.builtins->globals;
  if (c.Accept(Token::Delete)) {
    Delete(in, c);
    return std::string_view();
  }
  if (c.Accept(Token::List)) return in.scratch.Copy(List(in, c));

  // The older syntax passes the commands as names.
  std::string_view name = TakeName(in, c);
  if (!c.Accept(Token::Comma)) {
    if (name == "!LIST") return in.scratch.Copy(globals.List());
    if (name == "!CLEARALL") {
      globals.Clear();
      return std::string_view();
    }
    const std::string* value = globals.Find(name);
    if (!value) RaiseError(in, Error::Name);
    return in.scratch.Copy(*value);
  }
  if (name == "!CLEARTO") {
    if (c.Accept(Token::Star))
      globals.Clear();
    else
      globals.ClearTo(TakeName(in, c));
    return std::string_view();
  }
  if (name == "!CLEAR") {
    Delete(in, c);
    return std::string_view();
  }
  std::string_view value = c.Text();
  globals.Set(name, value);
  return value;
}

}  // namespace

void RegisterGlobalStrings(HandlerTables& t) {
  t.Set(Token::FnGlobal, Global, Kind::Text);
}

}  // namespace vlt
