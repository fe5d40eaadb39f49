/*
 * Splits a connection name at its semicolons into host, port and options, and refuses combinations
 * that can't be served. Each word is cut from the front of the same view, so the order of the
 * TakeWord calls is the order of the fields. The check at the end needs all options, because a
 * later one can replace an earlier one.
 */
#include "devices/tcp/tcp_name.h"

#include <charconv>

#include "base/error.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr size_t kPrefix = 5;  // [tcp]

std::string_view TakeWord(std::string_view& text) {
  return TrimLeft(TrimRight(TakePart(text, ";")));
}

// An empty text gives 0 without an error. Otherwise all of it must be a number from 0 to `most`:
// with 65535 as the limit, "80x", "-1" and "70000" fail.
int ReadNumber(std::string_view text, int most) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  const bool isAll = end == text.data() + text.size() && error == std::errc();
  if (!text.empty() && (!isAll || number < 0 || number > most)) Fail(Error::FileName);
  return number;
}

}  // namespace

TcpName ReadTcpName(std::string_view text) {
  TcpName name;
  // Requires that the caller has recognised the prefix: a shorter text would make this undefined.
  text.remove_prefix(kPrefix);
  if (text.find(';') == text.npos) Fail(Error::FileName);
  std::string_view host = TakeWord(text);
  if (host.starts_with('#')) host.remove_prefix(1);
  name.host = host;
  name.port = ReadNumber(TakeWord(text), UINT16_MAX);

  struct Switch {
    std::string_view word;
    bool TcpName::*on;
  };
  struct Setting {
    std::string_view word;
    std::string TcpName::*value;
  };
  static constexpr Switch kSwitches[] = {{"SINGLE", &TcpName::single},
                                         {"NODELAY", &TcpName::noDelay},
                                         {"KEEPALIVE", &TcpName::keepAlive},
                                         {"SECURE", &TcpName::secure}};
  static constexpr Setting kSettings[] = {{"SECURE=", &TcpName::certificate},
                                          {"CA=", &TcpName::authorities},
                                          {"BINDTO=", &TcpName::bindTo}};
  bool checksNobody = false;
  while (!text.empty()) {
    const std::string_view word = TakeWord(text);
    for (const Switch& s : kSwitches)
      if (EqualIgnoringCase(word, s.word)) name.*s.on = true;
    for (const Setting& s : kSettings)
      if (BeginsIgnoringCase(word, s.word)) name.*s.value = word.substr(s.word.size());
    // If the value is missing, for example because a setting is empty, the connection must not
    // become a plain one.
    name.secure |= BeginsIgnoringCase(word, "SECURE=") || BeginsIgnoringCase(word, "CA=");
    checksNobody |= BeginsIgnoringCase(word, "CA=") && name.authorities.empty();
    if (BeginsIgnoringCase(word, "SOCKET=")) name.socket = ReadNumber(word.substr(7), INT32_MAX);
  }
  // A server that is told to check clients must name real authorities, so CA=* and an empty CA=
  // are refused. "CA=;CA=file" passes, because the second setting fills the value.
  const bool trustsAnybody = name.authorities == "*" || (checksNobody && name.authorities.empty());
  const bool isEverybody = name.host == "255.255.255.255";
  if (name.IsServer() ? trustsAnybody : name.single || isEverybody) Fail(Error::FileName);
  return name;
}

}  // namespace vlt
