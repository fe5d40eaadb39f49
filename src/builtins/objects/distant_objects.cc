/*
 * Turns the arguments of a call into source text that the client can compile. Read evaluates each
 * argument here and writes its value as a constant, except that a whole array is first rebuilt on
 * the client by SendArray and then passed by its name there. The names collect in sent_, from
 * which the destructor removes the arrays, so the object must live until the call has been sent.
 */
#include "builtins/objects/distant_objects.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"
#include "core/code.h"
#include "core/expression_nodes.h"

namespace vlt {
namespace {

constexpr int kMostArrays = 99;
constexpr size_t kLongestText = 3996, kLongestPiece = 1000;

std::string Hex(std::string_view bytes) {
  return "$" + BytesToHex(bytes) + "$";
}

// The client compiles the result. So numbers have a decimal point, whatever the settings are. A constant has no room
// for more than 14 digits.
std::string CodeOf(Interpreter& in, const Value& value) {
  // The smallest mantissa of 15 digits. 99,999,999,999,999 is written as a constant, one more goes
  // through NUM.
  constexpr int64_t kTooLong = 100'000'000'000'000;
  if (!value.IsText()) {
    const int64_t digits = value.number.mantissa;
    if (digits < kTooLong && digits > -kTooLong) return NumberToText({}, {}, value.number);
    return "NUM(\"" + std::string(NumberText(in, value.number)) + "\")";
  }
  // A quote or a byte outside printable ASCII would break the literal, so such text is sent in
  // hexadecimal: a"b becomes $612262$. Empty text becomes $$.
  const bool isPlain =
      std::ranges::all_of(value.text, [](char c) { return c >= ' ' && c <= '~' && c != '"'; });
  if (value.text.empty() || !isPlain) return Hex(value.text);
  return '"' + std::string(value.text) + '"';
}

}  // namespace

// An error here is ignored: it may hide an earlier one, and only leaves an array on the client.
RemoteArguments::~RemoteArguments() {
  if (sent_.empty()) return;
  try {
    // Two arrays give, for example, "DIM _1[0],_2$[0]".
    objects_.Execute("DIM " + sent_);
  } catch (const ValueError&) {
  }
}

std::string RemoteArguments::Read(Cursor& c) {
  std::string text;
  while (!c.Accept(Token::CloseParen)) {
    if (c.ErrClause()) continue;
    if (c.Accept(Token::Comma)) {
      text += ',';
    } else if (c.Accept(Token::Star)) {
      text += '*';
    } else if (const uint8_t* behind = SkipToken(c.Code(), c.InLine().End());
               (c.At(Token::NumberName) || c.At(Token::StringName)) && IsAt(behind, Token::All)) {
      text += SendArray(c.Name()) + "[ALL]";
    } else {
      text += CodeOf(in_, c.Any());
    }
  }
  return text;
}

// Sends the bounds, then all elements that are set, in strings of limited length.
std::string RemoteArguments::SendArray(const Variable& variable) {
  if (count_ == kMostArrays) RaiseError(in_, Error::Nesting);
  const bool isText = variable.kind == Kind::Text;
  const std::string name = "_" + std::to_string(++count_) + (isText ? "$" : "");
  // Noted before anything is sent, so the destructor also removes an array whose transfer failed
  // halfway.
  sent_ += (sent_.empty() ? "" : ",") + name + "[0]";
  const Array& array = ArrayOf(in_, variable);
  std::string text = "DIM " + name + "[";
  for (size_t d = 0; d < 3; ++d)
    text += (d ? "," : "") + std::to_string(array.lower[d]) + ":" +
            std::to_string(array.lower[d] + array.sizes[d] - 1);
  text += "]";
  // Sends what has gathered before a statement would exceed the limit. The DIM is first in the
  // text, so it runs before any assignment.
  const auto add = [&](const std::string& statement) {
    if (text.size() + statement.size() > kLongestText) objects_.Execute(std::exchange(text, {}));
    text += (text.empty() ? "" : ";") + statement;
  };
  // Advances for skipped elements too, with the last dimension fastest, to stay in step with the
  // storage.
  size_t index = 0;
  for (int i = 0; i < array.sizes[0]; ++i)
    for (int j = 0; j < array.sizes[1]; ++j)
      for (int k = 0; k < array.sizes[2]; ++k, ++index) {
        const std::string element = name + "[" + std::to_string(array.lower[0] + i) + "," +
                                    std::to_string(array.lower[1] + j) + "," +
                                    std::to_string(array.lower[2] + k) + "]";
        if (!isText) {
          const Number& number = array.numbers[index];
          if (!number.IsZero()) add(element + "=" + CodeOf(in_, number));
          continue;
        }
        std::string_view rest = array.texts[index];
        // A text of 2500 bytes is sent as "=" with 1000 bytes, then "+=" with 1000 and with 500.
        for (const char* sign = "="; !rest.empty(); sign = "+=") {
          add(element + sign + Hex(rest.substr(0, kLongestPiece)));
          rest.remove_prefix(std::min(kLongestPiece, rest.size()));
        }
      }
  // Never empty here: it holds at least the DIM or the last statement added.
  objects_.Execute(text);
  return name;
}

}  // namespace vlt
