#include "sql/engine/options.h"

#include <algorithm>

#include "base/error.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

// CONNECT= puts its value between delimiters, since that contains semicolons itself.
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

void SetLayout(Options& o, std::string_view value) {
  if (!o.layout.empty()) Fail(Error::FileName);
  o.layout = value;
}

void SetUpdate(Options& o, std::string_view value) {
  if (!value.empty() && std::string_view("MmNnOo").find(value[0]) != std::string_view::npos)
    o.mustFind = value[0] == 'M' || value[0] == 'm';
}

void SetDateMask(Options& o, std::string_view value) {
  constexpr size_t kLongest = 22;
  if (value.size() > kLongest) Fail(Error::FileName);
  o.dateMask = value;
}

// The prefixes that have a word.
constexpr uint8_t kNone = 0, kOdb = 1, kAdo = 2, kDb2 = 4, kMySql = 8, kOci = 16, kAll = 31;

struct Word {
  std::string_view name;
  uint8_t inNames, inSettings;
  bool hasValue;  // in a name; in the settings all have
  void (*set)(Options& options, std::string_view value);
};
// A word in a name is recognised by its beginning, in this order.
constexpr Word kWords[] = {
    {"USER", kAll, kAll, true, [](Options& o, std::string_view v) { o.user = v; }},
    {"PSWD", kAll, kAll, true, [](Options& o, std::string_view v) { o.password = v; }},
    {"KEY", kAll, kNone, true, [](Options& o, std::string_view v) { o.keys.emplace_back(v); }},
    {"IDENTDELIM", kAdo, kAdo, true,
     [](Options& o, std::string_view v) { o.quotes = v.substr(0, 2); }},
    {"KEYDATA", kAll, kNone, true,
     [](Options& o, std::string_view v) {
       if (!o.keys.empty()) Fail(Error::FileName);
       o.keys.emplace_back(v);
       o.keyIsApart = true;
     }},
    {"IND", kAll, kNone, true, [](Options& o, std::string_view v) { o.indexColumn = v; }},
    {"KEYCACHETIME", kAdo, kAdo, true,
     [](Options& o, std::string_view v) {
       if (const int time = ToInt(v); time > 0) o.cacheTime = time;
     }},
    {"REC", kAll, kNone, true, SetLayout},
    {"RECDATA", kAll, kNone, true,
     [](Options& o, std::string_view v) {
       SetLayout(o, v);
       o.isFixed = true;
     }},
    {"POSUPDATE", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, SetUpdate},
    {"EXEC_SPRNO", kAll & ~kMySql, kNone, false,
     [](Options& o, std::string_view) { o.numbersByProcedure = true; }},
    {"NULLPADKEY", kAll, kAll, false,
     [](Options& o, std::string_view v) { o.padsKeysWithZeros = IsYes(v); }},
    {"NOSTRIP", kAll, kNone, false, [](Options& o, std::string_view) { o.keepsBlanks = true; }},
    {"ORLANDATE", kAll, kNone, false,
     [](Options& o, std::string_view) { o.dates = DateForm::kYears; }},
    {"STDDATE", kAll, kNone, false,
     [](Options& o, std::string_view) { o.dates = DateForm::kText; }},
    {"STRIP", kAll, kNone, false, [](Options& o, std::string_view) { o.keepsBlanks = false; }},
    {"TYP", kAll, kNone, true, [](Options& o, std::string_view v) { o.typeColumns = v; }},
    {"EXTROPT", kAll, kAll, true, [](Options& o, std::string_view v) { o.extract = v; }},
    {"UNIQUE", kAll, kAll, false, [](Options& o, std::string_view v) { o.isAlone = IsYes(v); }},
    {"SHARED", kAll & ~kMySql, kNone, false,
     [](Options& o, std::string_view) { o.isAlone = false; }},
    {"DEBUGIT", kAdo, kAll, true, [](Options& o, std::string_view v) { o.tag = v; }},
    {"TSQL", kAll, kNone, true, [](Options& o, std::string_view v) { o.statement = v; }},
    {"IOPROG", kOci, kNone, true, [](Options& o, std::string_view v) { o.trigger = v; }},
    {"PREPARE", kAll, kAll, true, [](Options&, std::string_view) {}},  // all statements are
    {"ORACLE", kOdb | kAdo | kOci, kOdb | kOci, true,
     [](Options& o, std::string_view v) { o.pagesByRowNumber = IsYes(v); }},
    {"LOCKTABLES", kMySql, kNone, true,
     [](Options& o, std::string_view v) { o.locksAtServer = IsYes(v); }},
    {"TEXTMAX", kAll, kAll, true,
     [](Options& o, std::string_view v) {
       if (const int size = ToInt(v); size > 0) o.textMax = size;
     }},
    {"AUTO_INDEX", kOci, kNone, true, [](Options& o, std::string_view v) { o.indexHint = v; }},
    {"COMPLETE", kOdb | kAdo | kDb2, kNone, true, [](Options&, std::string_view) {}},  // no dialogs
    {"DATEFMT", kAll, kAll, true, SetDateMask},
    {"NONULLS", kAll, kAll, true,
     [](Options& o, std::string_view v) {
       o.writesEmptyTexts = IsYes(v) || BeginsIgnoringCase(v, "P") || v.starts_with('2');
     }},
    {"NONUMADJ", kAll, kAll, true,
     [](Options& o, std::string_view v) { o.hasExactWidths = IsYes(v); }},
    {"IGNORE_NODATA", kOdb | kAdo | kMySql, kOdb | kAdo | kMySql, true,
     [](Options& o, std::string_view v) { o.missesAreFine = IsYes(v); }},
    {"KELTSDT", kAll, kNone, false,
     [](Options& o, std::string_view) { o.dates = DateForm::kDays; }},
    {"RIGHTNUMS", kOci, kNone, false, [](Options& o, std::string_view) { o.alignsNumbers = true; }},
    {"SCHEMA", kOdb | kAdo, kNone, true, [](Options& o, std::string_view v) { o.schema = v; }},
    {"USESQLLOCKS", kNone, kAdo, true,
     [](Options& o, std::string_view v) { o.usesNamedLocks = IsYes(v); }},
    {"CACHESIZE", kNone, kAdo | kMySql, true,
     [](Options& o, std::string_view v) { o.cacheSize = int64_t{std::max(ToInt(v), 1)} << 20; }},
    {"CACHEALL", kNone, kAdo, true,
     [](Options& o, std::string_view v) { o.cachesAll = ToInt(v.substr(0, 1)) != 0; }},
};

// The attributes of connections and statements. Those that an OPEN names also apply to later ones.
void Ignore(Options&, std::string_view) {}  // cursors, which this engine doesn't need
void SetCatalog(Options& o, std::string_view value) {
  o.catalog = value;
}
void SetIsolation(Options& o, std::string_view value) {
  constexpr std::string_view kLevels[] = {"UNCOMMITED", "COMMITED", "REPEATABLE", "SERIAL"};
  for (size_t i = 0; i < std::size(kLevels); ++i)
    if (EqualIgnoringCase(value, kLevels[i])) o.isolation = 1 << i;
}
constexpr Word kAttributes[] = {
    {"ACCESS", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true,
     [](Options& o, std::string_view v) { o.readsOnly = EqualIgnoringCase(v, "READ"); }},
    {"AUTOCOMMIT", kAll & ~kOci, kAll & ~kOci, true,
     [](Options& o, std::string_view v) { o.autoCommit = !EqualIgnoringCase(v, "OFF"); }},
    {"CURSOR_USE", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, Ignore},
    {"CURSORCLOSE", kNone, kOdb | kAdo | kDb2, true, Ignore},
    {"ISOLATION", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, SetIsolation},
    {"CONCURRENCY", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, Ignore},
    {"CURSOR_TYPE", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, Ignore},
    {"KEYSET_SIZE", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, Ignore},
    {"ROWSET_SIZE", kDb2, kDb2, true, Ignore},
    {"MAXROWS", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true,
     [](Options& o, std::string_view v) { o.maxRows = std::max(ToInt(v), 0); }},
    {"TIMEOUT", kAll & ~kOci, kAll & ~kOci, true,
     [](Options& o, std::string_view v) { o.timeLimit = std::max(ToInt(v), 0); }},
    {"QUALIFIER", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, SetCatalog},
    {"DB", kOdb | kAdo | kDb2, kOdb | kAdo | kDb2, true, SetCatalog},
    {"TOP", kAll, kAll, true,
     [](Options& o, std::string_view v) { o.top = std::max(ToInt(v), 0); }},
    {"READNEXTLIMIT", kAdo | kMySql, kAdo | kMySql, true,
     [](Options& o, std::string_view v) { o.readNext = std::max(ToInt(v), 0); }},
};

// CONNECT= ends in its own way.
constexpr std::string_view kConnect = "CONNECT=";

std::string_view TakeOption(std::string_view& text) {
  return TrimLeft(TakePart(text, ";"));
}

class Reader {
 public:
  Reader(const Prefix& prefix, Defaults& defaults, bool isSecond)
      : prefix_(prefix), bit_(static_cast<uint8_t>(prefix.name)), defaults_(defaults) {
    options_.keepsBlanks = prefix.keepsBlanks;
    options_.indexHint = defaults.indexHint;
    if (!isSecond) return;
    options_.isAlone = true;
    options_.dates = DateForm::kYears;
  }

  void ReadSettings(const IniFile& settings) {
    for (const std::string& key : settings.Keys(prefix_.section)) {
      const std::string value = settings.Text(prefix_.section, key);
      if (SetKey(kWords, key, value)) continue;
      const bool isAttribute = IsAttribute(key);
      if (defaults_.isRead) continue;
      if (isAttribute)
        defaults_.attributes[key] = value;
      else
        defaults_.unknown.push_back(key + '=' + value);
    }
    defaults_.isRead = true;
    for (const auto& [key, value] : defaults_.attributes) SetKey(kAttributes, key, value);
  }

  void UseSecondLogin() {
    if (!defaults_.second) return;
    options_.user = defaults_.second->user;
    options_.password = defaults_.second->password;
    options_.isAlone = defaults_.second->isAlone;
  }

  void ReadName(std::string_view text) {
    Options& o = options_;
    o.source = TakeOption(text);
    if (prefix_.namesDatabase) o.database = TakeOption(text);
    o.table = TrimRight(TakeOption(text));
    if (const size_t point = o.table.find('.'); prefix_.namesSchema && point != o.table.npos) {
      o.schema = o.table.substr(0, point);
      o.table.erase(0, point + 1);
    }
    while (!text.empty()) {
      text = TrimLeft(text);
      if (BeginsIgnoringCase(text, kConnect) && prefix_.takesConnection) {
        if (!o.connection.empty()) Fail(Error::FileName);
        text.remove_prefix(kConnect.size());
        o.connection = TakeDelimited(text);
        TakeOption(text);
      } else {
        SetOption(TakeOption(text));
      }
    }
    if (o.indexColumn.empty()) return;
    if (o.layout.empty() || !o.keys.empty()) Fail(Error::FileName);
    o.keys = {o.indexColumn};
    o.keyIsApart = true;
  }

  Options Take() { return std::move(options_); }

 private:
  template <size_t count>
  bool SetKey(const Word (&words)[count], std::string_view key, std::string_view value) {
    auto word = std::ranges::find_if(words, [&](const Word& known) {
      return (known.inSettings & bit_) && EqualIgnoringCase(known.name, key);
    });
    if (word == std::end(words)) return false;
    word->set(options_, value);
    return true;
  }
  bool IsAttribute(std::string_view key) const {
    return std::ranges::any_of(kAttributes, [&](const Word& known) {
      return (known.inSettings & bit_) && EqualIgnoringCase(known.name, key);
    });
  }

  // Other options are for databases that need them, and have no meaning here.
  void SetOption(std::string_view text) {
    auto begins = [&](const Word& known) {
      return (known.inNames & bit_) && BeginsIgnoringCase(text, known.name) &&
             (!known.hasValue || text.substr(known.name.size()).starts_with('='));
    };
    if (BeginsIgnoringCase(text, "ORLANSET")) {
      defaults_.second = {options_.user, options_.password, options_.isAlone};
    } else if (auto word = std::ranges::find_if(kWords, begins); word != std::end(kWords)) {
      std::string_view value = word->hasValue ? text.substr(word->name.size() + 1) : "1";
      const bool isForAll = word->name == "AUTO_INDEX" && value.starts_with('*');
      if (isForAll) defaults_.indexHint = value = value.substr(1);
      word->set(options_, value);
    } else if (auto known = std::ranges::find_if(kAttributes, begins);
               known != std::end(kAttributes)) {
      const std::string_view value = text.substr(known->name.size() + 1);
      known->set(options_, value);
      const std::string key(known->name);
      // A table that is opened only to be read must not keep programs from writing to others.
      const bool isForAll = key != "ACCESS" && (prefix_.sharesAttributes || key == "TIMEOUT" ||
                                                defaults_.attributes.contains(key));
      if (isForAll) defaults_.attributes[key] = value;
    }
  }

  const Prefix& prefix_;
  const uint8_t bit_;
  Defaults& defaults_;
  Options options_;
};

}  // namespace

Options ReadOptions(std::string_view text, const IniFile& settings, const Prefix& prefix,
                    Defaults& defaults, bool isSecond) {
  Reader reader(prefix, defaults, isSecond);
  reader.ReadSettings(settings);
  if (isSecond) reader.UseSecondLogin();
  reader.ReadName(text);
  return reader.Take();
}

}  // namespace vlt::sql
