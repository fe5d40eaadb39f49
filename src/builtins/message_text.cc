// MSG: texts of errors, and texts that are stored under a key, with parameters inserted.
#include "base/characters.h"
#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/state.h"
#include "core/ports.h"

namespace vlt {
namespace {

constexpr size_t kMostParameters = 36;

// %0 to %9 and %A to %Z stand for the parameters; %0 is the key itself. % followed by any other
// character stands for that character.
template <class Add>
void ForEachPiece(std::string_view text, const std::vector<std::string_view>& parameters, Add add) {
  while (!text.empty()) {
    std::string_view plain = text.substr(0, text.find('%'));
    add(plain);
    text.remove_prefix(plain.size());
    if (text.size() < 2) break;
    char sign = Capital(text[1]);
    size_t index = IsDigit(sign) ? sign - '0' : sign - 'A' + 10;
    if (!IsDigit(sign) && !IsLetter(sign))
      add(text.substr(1, 1));
    else if (index < parameters.size())
      add(parameters[index]);
    text.remove_prefix(2);
  }
  add(text);
}

// Long parameters that occur often can exceed the limit of a string, so the size is computed first.
std::string PutIn(std::string_view text, const std::vector<std::string_view>& parameters) {
  size_t size = 0;
  ForEachPiece(text, parameters, [&](std::string_view piece) { size += piece.size(); });
  if (size > kTextLimit) Fail(Error::Length);
  std::string result;
  result.reserve(size);
  ForEachPiece(text, parameters, [&](std::string_view piece) { result += piece; });
  return result;
}

std::string FindText(Interpreter& in, std::string_view key) {
  const auto& own = in.builtins->messageTexts;
  if (auto text = own.find(key); text != own.end()) return text->second;
  return in.channels->LookUpText(key).value_or("%0:%1 %2 %3 %4 %5 %6 %7 %8 %9");
}

Value Msg(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Star)) return in.scratch.Copy(in.channels->LookupFiles());
  bool isText = c.Accept(Token::Equal);
  Value first = c.Any();
  if (!first.IsText()) {
    int64_t error = ToInt64(first.number);
    if (error < -1 || error > 512) RaiseError(in, Error::Range);
    return in.scratch.Copy(ErrorText(in, static_cast<int>(error)));
  }
  std::vector<std::string_view> parameters = {first.text};
  while (c.Accept(Token::Comma)) {
    if (parameters.size() == kMostParameters) RaiseError(in, Error::Function);
    parameters.push_back(c.Text());
  }
  return in.scratch.Copy(
      PutIn(isText ? std::string(first.text) : FindText(in, first.text), parameters));
}

}  // namespace

// DEF MSG(key,text). Without a text, the original one is restored. The key -1 stands for the
// library's text about the last error.
void DefineMessage(Interpreter& in, Cursor& c) {
  Value key = c.Any();
  std::optional<std::string> text;
  if (c.Accept(Token::Comma)) text = c.Text();
  c.Expect(Token::CloseParen);
  if (key.IsText()) {
    if (key.text.empty()) RaiseError(in, Error::Length);
    auto& texts = in.builtins->messageTexts;
    if (text)
      texts.insert_or_assign(std::string(key.text), *text);
    else if (auto old = texts.find(key.text); old != texts.end())
      texts.erase(old);
    return;
  }
  int number = ToInt32(key.number);
  if (number == -1) {
    in.errors.texts.NoteLibrary(text.value_or(""));
  } else if (number < 0) {
    RaiseError(in, Error::Range);
  } else if (text) {
    in.messageTexts[number] = *text;
  } else {
    in.messageTexts.erase(number);
  }
}

void RegisterMessageText(HandlerTables& t) {
  t.Set(Token::FnMsg, Msg, Kind::Text);
}

}  // namespace vlt
