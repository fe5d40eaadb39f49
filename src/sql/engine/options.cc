#include "sql/engine/options.h"

#include <algorithm>
#include <cstdlib>

#include "base/error.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

// CONNECT= puts its value between delimiters, since it holds semicolons itself.
std::string TakeDelimited(std::string_view& text) {
  constexpr std::string_view kPairs = "[](){}<>";
  if (text.empty()) Fail(Error::FileName);
  const size_t pair = kPairs.find(text[0]);
  const char closing = pair != kPairs.npos && pair % 2 == 0 ? kPairs[pair + 1] : text[0];
  const size_t end = text.find(closing, 1);
  if (end == text.npos) Fail(Error::FileName);
  const std::string value(text.substr(1, end - 1));
  text = TrimLeft(text.substr(end + 1));
  if (!text.empty() && text[0] != ';') Fail(Error::FileName);
  return value;
}

bool IsYes(std::string_view value) {
  return !value.empty() && std::string_view("1Yy").find(value[0]) != std::string_view::npos;
}

void SetTextMax(Options& o, std::string_view value) {
  if (const int size = std::atoi(std::string(value).c_str()); size > 0) o.textMax = size;
}

void SetLayout(Options& o, std::string_view value) {
  if (!o.layout.empty()) Fail(Error::FileName);
  o.layout = value;
}

[[noreturn]] void NotYet(Options&, std::string_view) {
  Fail(Error::NotAvailable);
}

struct Word {
  std::string_view word;  // with "=" it has a value
  void (*set)(Options& options, std::string_view value);
};
// A word is found by its beginning, in this order.
constexpr Word kWords[] = {
    {"USER=", [](Options& o, std::string_view v) { o.user = v; }},
    {"PSWD=", [](Options& o, std::string_view v) { o.password = v; }},
    {"KEY=", [](Options& o, std::string_view v) { o.keys.emplace_back(v); }},
    {"KEYDATA=",
     [](Options& o, std::string_view v) {
       if (!o.keys.empty()) Fail(Error::FileName);
       o.keys.emplace_back(v);
       o.keyIsApart = true;
     }},
    {"IND=", [](Options& o, std::string_view v) { o.indexColumn = v; }},
    {"REC=", SetLayout},
    {"RECDATA=", SetLayout},
    {"NULLPADKEY", [](Options& o, std::string_view) { o.padsKeysWithZeros = true; }},
    {"NOSTRIP", [](Options& o, std::string_view) { o.keepsBlanks = true; }},
    {"STRIP", [](Options& o, std::string_view) { o.keepsBlanks = false; }},
    {"ORLANDATE", NotYet},
    {"KELTSDT", NotYet},
    {"TYP=", NotYet},
    {"DATEFMT=", NotYet},
    {"UNIQUE", [](Options& o, std::string_view) { o.isAlone = true; }},
    {"SHARED", [](Options& o, std::string_view) { o.isAlone = false; }},
    {"TSQL=", [](Options& o, std::string_view v) { o.statement = v; }},
    {"TEXTMAX=", SetTextMax},
    {"NONULLS=",
     [](Options& o, std::string_view v) {
       o.writesEmptyTexts = IsYes(v) || BeginsIgnoringCase(v, "P") || v.starts_with('2');
     }},
    {"IGNORE_NODATA=", [](Options& o, std::string_view v) { o.missesAreFine = IsYes(v); }},
    {"SCHEMA=", [](Options& o, std::string_view v) { o.schema = v; }},
};

// Others are for databases that need them, and have no meaning here.
void Set(Options& options, std::string_view text) {
  auto word = std::ranges::find_if(
      kWords, [text](const Word& known) { return BeginsIgnoringCase(text, known.word); });
  if (word != std::end(kWords)) word->set(options, text.substr(word->word.size()));
}

std::string_view TakeOption(std::string_view& text) {
  return TrimLeft(TakePart(text, ";"));
}

}  // namespace

Options ReadOptions(std::string_view text, const IniFile& settings, const Prefix& prefix) {
  constexpr std::string_view kConnect = "CONNECT=";
  Options options;
  options.keepsBlanks = prefix.keepsBlanks;
  for (const std::string& key : settings.Keys(prefix.section)) {
    const std::string value = settings.Text(prefix.section, key);
    Set(options, key + '=' + value);
    if (IsYes(value)) Set(options, key);
  }
  options.source = TakeOption(text);
  if (prefix.namesDatabase) options.database = TakeOption(text);
  options.table = TakeOption(text);
  if (const size_t point = options.table.find('.'); prefix.namesSchema && point != text.npos) {
    options.schema = options.table.substr(0, point);
    options.table.erase(0, point + 1);
  }
  while (!text.empty()) {
    text = TrimLeft(text);
    if (BeginsIgnoringCase(text, kConnect)) {
      if (!options.connection.empty()) Fail(Error::FileName);
      text.remove_prefix(kConnect.size());
      options.connection = TakeDelimited(text);
    } else {
      Set(options, TakeOption(text));
      continue;
    }
    TakeOption(text);
  }
  if (!options.indexColumn.empty()) {
    if (options.layout.empty() || !options.keys.empty()) Fail(Error::FileName);
    options.keys = {options.indexColumn};
    options.keyIsApart = true;
  }
  return options;
}

}  // namespace vlt::sql
