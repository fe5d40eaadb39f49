// DIM, LOCAL, REDIM, CLEAR, BEGIN and TRANSLATE.
#include <algorithm>

#include "core/code.h"
#include "core/control.h"
#include "core/inner_prompt.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/statements.h"
#include "core/string_snapshot.h"

namespace vlt {
namespace {

// Reads [n] or [low:high], with up to three dimensions. Numeric arrays may have them in parentheses.
Array Bounds(Interpreter& in, Cursor& c) {
  Array bounds;
  Token closing = c.Take() == Token::OpenSubscript ? Token::CloseSubscript : Token::CloseParen;
  int64_t count = 1;
  int d = 0;
  do {
    if (d == 3) RaiseError(in, Error::Range);
    int64_t low = 0, high = c.Integer();
    if (std::abs(high) > kMostElements) RaiseError(in, Error::Range);
    if (c.Accept(Token::Colon)) low = high, high = c.Integer();
    if (high < low || high - low >= kMostElements + 1) RaiseError(in, Error::Range);
    bounds.lower[d] = static_cast<int32_t>(low);
    bounds.sizes[d++] = static_cast<int32_t>(high - low + 1);
    count *= high - low + 1;
    if (count > kMostElements) RaiseError(in, Error::Range);
  } while (c.Accept(Token::Comma));
  c.Expect(closing);
  bounds.dimensions = d;
  return bounds;
}

// (length[,fill])
std::string Filling(Interpreter& in, Cursor& c) {
  c.Expect(Token::OpenParen);
  int32_t length = c.Integer();
  if (length < 0) RaiseError(in, Error::Range);
  char fill = ' ';
  if (c.Accept(Token::Comma)) {
    std::string_view text = c.Text();
    if (!text.empty()) fill = text.front();
  }
  c.Expect(Token::CloseParen);
  return std::string(length, fill);
}

void FillElements(Interpreter& in, Variable& variable, const std::string& filling) {
  std::vector<std::string>& texts = variable.array->texts;
  const int64_t bytes = static_cast<int64_t>(filling.size() * texts.size());
  // The memory limit is checked between statements. But a statement that exceeds it alone must fail
  // before it takes the memory.
  if (bytes > in.memory.limit && !in.parameters[param::kNoMemoryLimit])
    RaiseError(in, Error::MemoryLimit);
  std::fill(texts.begin(), texts.end(), filling);
  in.memory.Grow(in, bytes);
}

bool HasSubscripts(const Cursor& c, const Variable& variable) {
  return c.At(Token::OpenSubscript) || (variable.kind == Kind::Number && c.At(Token::OpenParen));
}

void Declare(Interpreter& in, Cursor& c, bool isLocal) {
  do {
    if (!c.At(Token::NumberName) && !c.At(Token::StringName)) RaiseError(in, Error::Syntax);
    Variable& variable = c.Name();
    if (variable.flags & kReadOnly) RaiseError(in, Error::Access);
    if (HasSubscripts(c, variable)) {
      Array bounds = Bounds(in, c);
      std::string filling;
      if (c.At(Token::OpenParen)) filling = Filling(in, c);
      if (isLocal) SaveLocal(in, variable, true);
      MakeArray(in, variable, bounds);
      if (!filling.empty()) FillElements(in, variable, filling);
    } else if (variable.kind == Kind::Text && c.Accept(Token::Colon)) {
      if (isLocal) SaveLocal(in, variable, false);
      in.channels->DefineTemplate(c, variable, isLocal);
    } else if (variable.kind == Kind::Text && c.At(Token::OpenParen)) {
      std::string filling = Filling(in, c);
      if (isLocal) SaveLocal(in, variable, false);
      BeforeChange(in, variable);
      variable.flags = (variable.flags & kProperty) | kAssigned;
      in.memory.Grow(in, static_cast<int64_t>(filling.size()));
      variable.text = std::move(filling);
    } else {
      if (isLocal)
        SaveLocal(in, variable, true);
      else
        FreeArray(in, variable);
    }
  } while (c.Accept(Token::Comma));
}

void LocalStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Dim)) return Declare(in, c, true);
  do {
    Variable& variable = c.Name();
    Value initial;
    bool hasValue = c.Accept(Token::Equal);
    if (hasValue) {
      // The value may use the outer variable of this name.
      initial = variable.kind == Kind::Text ? Value(in.scratch.Copy(c.Text())) : c.Any();
      if (initial.kind != variable.kind) RaiseError(in, Error::ValueKind);
    }
    if (variable.flags & kReadOnly) RaiseError(in, Error::Access);
    SaveLocal(in, variable, false);
    if (hasValue) Store(in, {&variable}, initial);
  } while (c.Accept(Token::Comma));
}

// Moves the elements whose subscripts exist in both arrays.
template <class T>
void MoveElements(const Array& from, std::vector<T>& old, const Array& to, std::vector<T>& now) {
  if (old.empty()) return;  // of the other kind
  std::array<int32_t, 3> first, last;
  for (int d = 0; d < 3; ++d) {
    first[d] = std::max(from.lower[d], to.lower[d]);
    last[d] = std::min(from.lower[d] + from.sizes[d], to.lower[d] + to.sizes[d]);
  }
  auto at = [](const Array& a, int64_t i, int64_t j, int64_t k) {
    return ((i - a.lower[0]) * a.sizes[1] + j - a.lower[1]) * a.sizes[2] + k - a.lower[2];
  };
  for (int64_t i = first[0]; i < last[0]; ++i)
    for (int64_t j = first[1]; j < last[1]; ++j)
      for (int64_t k = first[2]; k < last[2]; ++k)
        now[at(to, i, j, k)] = std::move(old[at(from, i, j, k)]);
}

// Returns true if only the end of the first dimension changes. Then all elements keep their places in the array.
bool KeepsPlaces(const Array& array, const Array& bounds) {
  return array.lower == bounds.lower && array.sizes[1] == bounds.sizes[1] &&
         array.sizes[2] == bounds.sizes[2];
}

// Growing an array one by one is as cheap as growing it at once, since the vector allocates ahead.
template <class T>
void Resize(std::vector<T>& elements, size_t count) {
  constexpr size_t kFewLeft = 4;
  elements.resize(count);
  if (count < elements.capacity() / kFewLeft) elements.shrink_to_fit();
}

void ResizeArray(Interpreter& in, Variable& variable, const Array& bounds) {
  Array& array = *variable.array;
  const int64_t count = bounds.Count(), added = count - array.Count();
  if (variable.kind == Kind::Text)
    Resize(array.texts, count);
  else
    Resize(array.numbers, count);
  array.sizes = bounds.sizes;
  array.dimensions = bounds.dimensions;
  // Drops increments of elements that are due after the statement, as from A[1]++.
  GiveArray(in, variable, std::move(variable.array), true);
  if (added > 0) in.memory.Grow(in, added * static_cast<int64_t>(sizeof(Number)));
}

void RedimStatement(Interpreter& in, Cursor& c) {
  do {
    Variable& variable = c.Name();
    const Array bounds = Bounds(in, c);
    if (!variable.array) RaiseError(in, Error::Subscript);
    if (variable.flags & kReadOnly) RaiseError(in, Error::Access);
    if (KeepsPlaces(*variable.array, bounds)) {
      ResizeArray(in, variable, bounds);
      continue;
    }
    Variable fresh(variable.kind, {});
    MakeArray(in, fresh, bounds);
    Array &from = *variable.array, &to = *fresh.array;
    MoveElements(from, from.numbers, to, to.numbers);
    MoveElements(from, from.texts, to, to.texts);
    FreeArray(in, variable);
    variable.array = std::move(fresh.array);
  } while (c.Accept(Token::Comma));
}

// TRANSLATE A$,table[,base]. With a base, the table has the new bytes by position; without it,
// entries of old byte, count, new bytes.
void TranslateStatement(Interpreter& in, Cursor& c) {
  Place place = c.Target();
  if (!place.IsText()) RaiseError(in, Error::ValueKind);
  c.Take();
  const std::string table(c.Text());
  const bool hasBase = c.Accept(Token::Comma);
  Value base;
  if (hasBase) base = c.Any();
  std::string text(ValueAt(in, place).text);
  if (hasBase) {
    uint8_t first = base.IsText() ? base.text.empty() ? 0 : base.text[0] : ToInt32(base.number);
    for (char& byte : text) {
      uint8_t index = static_cast<uint8_t>(byte) - first;
      if (index < table.size()) byte = table[index];
    }
    return Store(in, place, std::string_view(text));
  }
  std::array<std::optional<std::string_view>, 256> entries;
  for (size_t i = 0; i < table.size();) {
    size_t count = i + 1 < table.size() ? static_cast<uint8_t>(table[i + 1]) : table.size();
    if (i + 2 + count > table.size()) RaiseError(in, Error::Length);
    auto& entry = entries[static_cast<uint8_t>(table[i])];
    if (!entry) entry = std::string_view(table).substr(i + 2, count);
    i += 2 + count;
  }
  std::string result;
  for (char byte : text) {
    const auto& entry = entries[static_cast<uint8_t>(byte)];
    if (entry)
      result += *entry;
    else
      result += byte;
  }
  Store(in, place, std::string_view(result));
}

void ClearListed(Interpreter& in, Cursor& c) {
  do {
    bool whole = false;
    Cursor ahead = c;
    Variable& variable = ahead.Name(&whole);
    if (whole) {
      FreeArray(in, variable);
      c = ahead;
      continue;
    }
    Place place = c.Target();
    Store(in, place, place.IsText() ? Value(std::string_view()) : Value(0));
  } while (c.Accept(Token::Comma));
}

// Swaps everything but isUsed, which belongs to the variable's place in its table.
void SwapValues(Variable& a, Variable& b) {
  std::swap(a, b);
  std::swap(a.isUsed, b.isUsed);
}

// CLEAR EXCEPT: clears everything that isn't listed. A keeps the variable, A{ALL} its elements.
void KeepListed(Interpreter& in, Cursor& c) {
  struct Kept {
    Variable copy;
    bool whole;
  };
  std::vector<std::pair<Variable*, bool>> listed;  // find all before the first one moves
  do {
    bool whole = false;
    Variable& variable = c.Name(&whole);
    listed.emplace_back(&variable, whole);
  } while (c.Accept(Token::Comma));
  std::vector<Kept> kept;
  kept.reserve(listed.size());
  for (auto [variable, whole] : listed) {
    Variable& copy = kept.emplace_back(Kept{Variable(variable->kind, variable->name), whole}).copy;
    if (!whole) SwapValues(copy, *variable);
    std::swap(copy.array, variable->array);
    in.objects->ValueMoved(*variable, copy);
  }
  ClearVariables(in);
  in.objects->ClearProperties();
  // Records first, because their fields are in them. Backwards, because the first copy has the
  // value if a variable is listed twice.
  std::ranges::stable_partition(kept, [](const Kept& each) { return each.copy.hasPoint; });
  for (auto last = kept.rbegin(); last != kept.rend(); ++last) {
    auto& [copy, whole] = *last;
    Variable& variable = FindVariable(in, copy.kind, copy.name);
    if (!whole) {
      std::swap(copy.array, variable.array);
      SwapValues(copy, variable);
    } else {
      variable.array = std::move(copy.array);
    }
  }
}

// At a prompt inside a function or method, its variables are in use.
void RefuseInside(Interpreter& in) {
  if (in.level->functionDepth || PromptOf(in)) RaiseError(in, Error::InFunction);
}

void ClearStatement(Interpreter& in, Cursor& c) {
  RefuseInside(in);
  ResetProgram(in);
  if (c.Accept(Token::Except)) return KeepListed(in, c);
  if (!c.AtEnd()) return ClearListed(in, c);
  ClearVariables(in);
  in.objects->ClearProperties();
}

void BeginStatement(Interpreter& in, Cursor& c) {
  RefuseInside(in);
  in.channels->RollBack();
  in.channels->CloseUserChannels();
  ClearStatement(in, c);
}

}  // namespace

void RegisterDeclareStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Dim, [](Interpreter& i, Cursor& c) { Declare(i, c, false); });
  t.Set(Token::Local, LocalStatement);
  t.Set(Token::Redim, RedimStatement);
  t.Set(Token::Translate, TranslateStatement);
  t.Set(Token::Clear, ClearStatement);
  t.Set(Token::Begin, BeginStatement);
}

}  // namespace vlt
