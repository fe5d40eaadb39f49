#include "sql/client/databases.h"

#include <algorithm>
#include <cstdio>

#include "base/characters.h"
#include "base/encoding.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

// The SQLSTATEs that most databases share.
FailureKind UsualTrouble(std::string_view state, int, std::string_view) {
  if (state == "23000" || state == "23505") return FailureKind::kDuplicate;
  if (state == "40001" || state == "40P01") return FailureKind::kUndone;
  if (state == "55P03" || state == "HYT00" || state == "S1T00") return FailureKind::kBusy;
  if (state.starts_with("08") || state == "57P01") return FailureKind::kLost;
  return FailureKind::kOther;
}

// Number 19 also means a missing value. Lack of memory, an interruption, a damaged disk and a full one end the whole
// transaction.
FailureKind SqliteTrouble(std::string_view, int number, std::string_view text) {
  if (number == 5 || number == 6) return FailureKind::kBusy;
  if (number == 7 || number == 9 || number == 10 || number == 13) return FailureKind::kUndone;
  const bool isUnique = text.find("UNIQUE") != text.npos || text.find("PRIMARY") != text.npos;
  return number == 19 && isUnique ? FailureKind::kDuplicate : FailureKind::kOther;
}

FailureKind MariaTrouble(std::string_view state, int number, std::string_view text) {
  switch (number) {
    case 1062:
      return FailureKind::kDuplicate;
    case 1205:
      return FailureKind::kBusy;
    case 1213:
      return FailureKind::kUndone;
    case 1364:
      return FailureKind::kNoValue;
    case 1927:  // somebody has ended the connection
    case 2006:
    case 2013:
      return FailureKind::kLost;
    default:
      return state == "23000" ? FailureKind::kOther : UsualTrouble(state, number, text);
  }
}

// When its own limit for waiting has passed, that sometimes looks as if somebody had cancelled the statement.
FailureKind PostgresTrouble(std::string_view state, int number, std::string_view text) {
  // An earlier statement has failed: COMMIT would keep nothing.
  if (state == "25P02") return FailureKind::kUndone;
  // The message is in the server's own language. Any other failure with this state happens again in the retry.
  if (state == "0A000") return FailureKind::kOutdated;
  // Numbers that are too large, strings that are none, and dates that don't exist
  constexpr std::string_view kNoSuchValues[] = {"22003", "22P02", "22007", "22008"};
  if (std::ranges::count(kNoSuchValues, state)) return FailureKind::kNoSuchValue;
  return state == "57014" ? FailureKind::kBusy : UsualTrouble(state, number, text);
}

FailureKind ServerTrouble(std::string_view state, int number, std::string_view text) {
  if (number == 2627 || number == 2601) return FailureKind::kDuplicate;
  if (number == 1222) return FailureKind::kBusy;
  if (number == 1205) return FailureKind::kUndone;
  return state == "23000" ? FailureKind::kOther : UsualTrouble(state, number, text);
}

FailureKind OracleTrouble(std::string_view state, int number, std::string_view text) {
  if (number == 1) return FailureKind::kDuplicate;
  if (number == 54) return FailureKind::kBusy;
  if (number == 60) return FailureKind::kUndone;
  return state == "23000" ? FailureKind::kOther : UsualTrouble(state, number, text);
}

FailureKind Db2Trouble(std::string_view state, int number, std::string_view text) {
  return state == "57033" ? FailureKind::kBusy : UsualTrouble(state, number, text);
}

std::string WriteForSqlite(std::string_view text) {
  return "CAST(x'" + BytesToHex(text) + "' AS TEXT)";
}

std::string WriteForMaria(std::string_view text) {
  return "_utf8mb4 0x" + BytesToHex(text);
}

// Written as a literal: the result of a function would be compared without regard to the column's collation.
std::string WriteForPostgres(std::string_view text) {
  std::string written = " E'";
  while (!text.empty()) {
    char character[16];
    std::snprintf(character, sizeof character, "\\U%08X", static_cast<unsigned>(NextUtf8(text)));
    written += character;
  }
  return written + '\'';
}

constexpr int kReadCommitted = 2, kRepeatableRead = 4;

// Nobody waits for a lock; MySQL doesn't accept 0 there. And whatever the server's own defaults are: each change is
// final by itself, no value is changed until it fits, an answer is complete, "IS NULL" finds what has no value, a
// transaction may be idle while a user thinks, and a long report isn't cut off.
constexpr std::string_view kMariaSettings =
    "SET innodb_lock_wait_timeout=@@version NOT LIKE '%MariaDB%',"
    "lock_wait_timeout=@@version NOT LIKE '%MariaDB%',wait_timeout=31536000,autocommit=1,"
    "completion_type=0,sql_auto_is_null=0,sql_select_limit=DEFAULT,sql_safe_updates=0,"
    "sql_mode=CONCAT(@@sql_mode,',STRICT_ALL_TABLES')"
    "/*M!100300 ,idle_transaction_timeout=0,idle_readonly_transaction_timeout=0,"
    "idle_write_transaction_timeout=0,max_statement_time=0 */"
    "/*!50708 ,max_execution_time=0 */";  // of MySQL: MariaDB skips this number

// MySQL writes a constant default without its quotes. For MariaDB, JSON is a string with a condition.
constexpr std::string_view kFilledByMaria =
    "SELECT column_name,CASE WHEN extra LIKE '%auto_increment%' THEN 2 "
    "WHEN generation_expression<>'' THEN 4 WHEN column_key='PRI' THEN 6 ELSE 5 END,"
    "IF(@@version LIKE '%MariaDB%' OR extra LIKE '%DEFAULT_GENERATED%',"
    "column_default,QUOTE(column_default)) "
    "FROM information_schema.columns c WHERE (extra LIKE '%auto_increment%' "
    "OR generation_expression<>'' OR (column_default IS NOT NULL AND is_nullable='NO' "
    "AND (column_key='PRI' OR data_type REGEXP 'date|time|enum|uuid|json|inet|binary|blob' "
    "/*M!100400 OR EXISTS(SELECT 1 FROM information_schema.check_constraints k "
    "WHERE constraint_schema=c.table_schema AND k.table_name=c.table_name "
    "AND check_clause LIKE CONCAT('json_valid(_',c.column_name,'_)')) */))) AND table_name=?";

constexpr Database kMariaDb = {
    .name = "MariaDB",
    .paging = {.last = " LIMIT "},
    .quote = '`',
    .backslash = Backslash::kAsDigits,
    .extract = " FOR UPDATE",
    .begin = "START TRANSACTION",
    .remainders = "SHOW WARNINGS",
    .remains = 1196,
    .implied =
        "SELECT column_name,IF(data_type REGEXP 'char|text|blob|binary','''''',"
        "data_type='enum') FROM information_schema.columns WHERE is_nullable='NO' "
        "AND column_default IS NULL AND extra='' AND table_name=?",
    .filled = kFilledByMaria,
    .viewText = "SELECT view_definition FROM information_schema.views WHERE table_name=?",
    .lastNumber = "LAST_INSERT_ID()",
    .keepsZero =
        "SET @varlenta_mode=@@sql_mode,sql_mode=CONCAT(@@sql_mode,',NO_AUTO_VALUE_ON_ZERO')",
    .wishesByZero = "SET sql_mode=@varlenta_mode",
    .emptyRow = " () VALUES ()",
    .wholeSingle = "+0e0",
    .needsRanges = true,
    .countsChanged = true,
    .givesBits = true,
    .hasCatalogs = true,
    .schemasAreCatalogs = true,
    .types = "SHOW FULL COLUMNS FROM ",
    .place = "SELECT 1,1,CONCAT(@@hostname,@@datadir,DATABASE())",
    .settings = kMariaSettings,
    // MariaDB's driver doesn't pass on SET NAMES.
    .speakUtf8 =
        "SET character_set_client=utf8mb4,character_set_results=utf8mb4,"
        "character_set_connection=utf8mb4",
    .isolation = kRepeatableRead,
    .writeUtf8 = WriteForMaria,
    .troubleOf = MariaTrouble};

constexpr Database MySql() {
  Database mysql = kMariaDb;
  mysql.name = "MySQL";
  return mysql;
}

// A key that the database numbers is the number of the row, if the key has no index beside the table.
constexpr std::string_view kFilledBySqlite =
    "SELECT c.name,CASE WHEN c.hidden THEN 4 WHEN c.pk AND t.isNumbered THEN 1+t.isCounted "
    "WHEN c.pk THEN 6 ELSE 5 END,c.dflt_value "
    "FROM (SELECT name,sql LIKE '%autoincrement%' AS isCounted,NOT EXISTS "
    "(SELECT 1 FROM pragma_index_list(m.name) WHERE origin='pk') AS isNumbered "
    "FROM sqlite_master m WHERE type='table' AND name=? COLLATE NOCASE) t "
    "JOIN pragma_table_xinfo(t.name) c WHERE c.hidden IN (2,3) OR (c.pk AND t.isNumbered) "
    "OR (c.dflt_value IS NOT NULL AND (c.pk OR (c.\"notnull\" AND (c.type LIKE '%date%' "
    "OR c.type LIKE '%time%' OR c.type LIKE '%blob%' OR c.type LIKE '%binary%' "
    "OR c.type LIKE '%json%' OR c.type LIKE '%uuid%'))))";
// A view has columns of the tables behind it, maybe under other names: its rule tells which. A column that was renamed
// later has its old name there, and is found by its number. Of all types, only strings and numbers can store an empty
// field.
constexpr std::string_view kFilledByPostgres =
    "WITH RECURSIVE behind(relation,own,number,name) AS (SELECT attrelid,attname,attnum,attname "
    "FROM pg_attribute WHERE attrelid=CAST(CAST(? AS regclass) AS oid) AND attnum>0 "
    "UNION SELECT a.attrelid,a.attname,a.attnum,name FROM behind "
    "JOIN pg_rewrite ON ev_class=relation "
    "CROSS JOIN REPLACE(CAST(ev_action AS text),CHR(92),'') rule "
    "CROSS JOIN regexp_matches(rule,':resno ([0-9]+) :resname ([^{}]*) :ressortgroupref [0-9]+ "
    ":resorigtbl ([0-9]+) :resorigcol ([0-9]+)','g') origin JOIN pg_attribute a "
    "ON a.attrelid=CAST(origin[3] AS oid) AND a.attnum=CAST(origin[4] AS smallint) "
    "WHERE own=origin[2] OR (number=CAST(origin[1] AS integer) "
    "AND POSITION(':resname '||own||' :res' IN rule)=0)) "
    "SELECT name,CASE WHEN attgenerated<>'' THEN 4 WHEN attidentity='a' THEN 3 "
    "WHEN attidentity<>'' OR initial LIKE 'nextval(%' THEN 2 WHEN isKey THEN 6 ELSE 5 END,initial "
    "FROM (SELECT a.*,name,typcategory,pg_get_expr(adbin,adrelid) AS initial,EXISTS(SELECT 1 "
    "FROM pg_index WHERE indrelid=attrelid AND indisprimary AND attnum=ANY(indkey)) AS isKey "
    "FROM behind JOIN pg_attribute a ON attrelid=relation AND attname=own "
    "JOIN pg_type t ON t.oid=atttypid "
    "LEFT JOIN pg_attrdef ON adrelid=attrelid AND adnum=attnum) c "
    "WHERE attgenerated<>'' OR attidentity<>'' OR initial LIKE 'nextval(%' OR (initial<>'' "
    "AND (isKey OR (attnotnull AND typcategory NOT IN ('S','N'))))";

// Nobody waits for a lock, amounts of money come without the signs of the server's country, names in the expressions of
// defaults have quotes only if they need them, a transaction may be idle while a user thinks, and a long report isn't
// cut off. Older servers lack some of these settings.
constexpr std::string_view kPostgresSettings =
    "SELECT current_setting('server_encoding'),set_config(name,CASE name "
    "WHEN 'lock_timeout' THEN '1' WHEN 'lc_monetary' THEN 'C' "
    "WHEN 'quote_all_identifiers' THEN 'off' ELSE '0' END,false) FROM pg_settings "
    "WHERE name IN ('lock_timeout','lc_monetary','quote_all_identifiers','idle_session_timeout',"
    "'idle_in_transaction_session_timeout','transaction_timeout','statement_timeout')";

constexpr Database kDatabases[] = {
    {.name = "SQLite",
     .paging = {.last = " LIMIT "},
     .bytesBegin = "x'",
     .bytesEnd = "'",
     .begin = "BEGIN IMMEDIATE",
     .filled = kFilledBySqlite,
     .lastNumber = "last_insert_rowid()",
     .literalBegin = "NULLIF(QUOTE(",
     .literalEnd = "),'NULL')",
     .storesUnicode = true,
     .countsBlanks = true,
     .hasRowLocks = false,
     .knowsConflicts = true,
     .isFile = true,
     .declaredTypes = "PRAGMA table_xinfo(",
     .place = "PRAGMA database_list",
     .connectWith = "Timeout=1;StepAPI=1",
     .writeUtf8 = WriteForSqlite,
     .troubleOf = SqliteTrouble},
    {.name = "PostgreSQL",
     .paging = {.last = " LIMIT "},
     .folding = Folding::kLower,
     .backslash = Backslash::kDoubled,
     .bytesBegin = "E'\\\\x",
     .bytesEnd = "'",
     .extract = " FOR NO KEY UPDATE",
     .filled = kFilledByPostgres,
     .returning = " RETURNING ",
     .wholeDay = "::varchar(30) AS \"as text\"",  // otherwise ORDER BY would mean the string
     .wholeMoment = "::varchar(40) AS \"as text\"",
     .countsBlanks = true,
     .trimBegin = "RTRIM(CAST(",  // a UUID is not a string
     .trimEnd = " AS text))",
     .sortsNullLast = true,
     .knowsConflicts = true,
     .unknownSize = 255,
     .hasExactIntegers = true,
     .givesBlocks = true,
     .strings = "SELECT attname FROM pg_attribute JOIN pg_type t ON t.oid=atttypid "
                "WHERE typcategory='S' AND attnum>0 AND attrelid=CAST(",
     .place = "SELECT 1,1,system_identifier||current_database() FROM pg_control_system()",
     .settings = kPostgresSettings,
     .isolation = kReadCommitted,
     .writeUtf8 = WriteForPostgres,
     .troubleOf = PostgresTrouble},
    kMariaDb,
    MySql(),
    // These are not available everywhere: the following is from their manuals.
    {.name = "Microsoft SQL Server",
     .paging = {.first = "TOP "},
     .extractInside = " WITH (UPDLOCK, ROWLOCK)",
     .begin = "BEGIN TRANSACTION",
     .substring = "SUBSTRING(",
     .hasCatalogs = true,
     .settings = "SET LOCK_TIMEOUT 0; SET DATEFORMAT ymd",
     .troubleOf = ServerTrouble},
    {.name = "Oracle",
     .paging = {.head = "SELECT  * FROM (SELECT ", .last = ") WHERE ROWNUM <= "},
     .folding = Folding::kUpper,
     .bytesBegin = "'",
     .bytesEnd = "'",
     .extract = " FOR UPDATE NOWAIT",
     .begin = "SET TRANSACTION READ WRITE",
     .countsBlanks = true,
     .sortsNullLast = true,
     .settings = "ALTER SESSION SET NLS_NUMERIC_CHARACTERS='.,'",
     .troubleOf = OracleTrouble},
    {.name = "DB2",
     .paging = {.last = " FETCH FIRST ", .end = " ROWS ONLY"},
     .folding = Folding::kUpper,
     .bytesBegin = "x'",
     .bytesEnd = "'",
     .extract = " FOR UPDATE",
     .sortsNullLast = true,
     .settings = "SET CURRENT LOCK TIMEOUT NOT WAIT",
     .troubleOf = Db2Trouble},
    // Any other
    {.name = "",
     .paging = {.first = "TOP "},
     .extract = " FOR UPDATE",
     .begin = "BEGIN",
     .troubleOf = UsualTrouble},
};

// Words that at least one of the databases reserves.
constexpr std::string_view kReserved =
    " "
    "access accessible add all alter analyse analyze and any array as asc asensitive asymmetric "
    "audit authorization autoincrement backup before between bigint binary blob both browse bulk "
    "by call cascade case cast change char character check clustered collate collation column "
    "comment commit compress concurrently condition connect constraint continue convert create "
    "cross current current_catalog current_date current_role current_schema current_time "
    "current_timestamp current_user cursor databases date day_hour day_microsecond day_minute "
    "day_second dec decimal declare default deferrable delayed delete delete_domain_id desc "
    "describe deterministic distinct distinctrow div do do_domain_ids double drop dual each else "
    "elseif enclosed end escape escaped except exclusive exists exit explain false fetch file "
    "flashback float float4 float8 for force foreign freeze from full fulltext grant group having "
    "high_priority hour_microsecond hour_minute hour_second identified identity if ignore "
    "ignore_domain_ids ilike immediate in increment index infile initial initially inner inout "
    "insensitive insert int int1 int2 int3 int4 int8 integer intersect interval into is isnull "
    "iterate join key keys kill lateral leading leave left level like limit linear lineno lines "
    "load localtime localtimestamp lock long longblob longtext loop low_priority match maxvalue "
    "mediumblob mediumint mediumtext merge middleint minus minute_microsecond minute_second mod "
    "mode modifies natural no_write_to_binlog noaudit nocompress not nothing notnull nowait null "
    "number numeric offset on online only open optimize option optionally or order out outer "
    "outfile over overlaps partition pctfree percent pivot placing plan portion precision primary "
    "prior proc procedure purge raiserror range raw read read_write reads real recursive "
    "references regexp release rename repeat replace require resignal resource restrict return "
    "returning revoke right rlike row row_number rowid rownum rows save schema schemas "
    "second_microsecond select sensitive separator session session_user set share show shutdown "
    "signal similar size smallint some spatial specific sql sqlexception sqlstate sqlwarning ssl "
    "start starting straight_join successful symmetric synonym sysdate system table tablesample "
    "terminated textsize then tinyblob tinyint tinytext to top trailing tran transaction trigger "
    "true truncate uid undo union unique unlock unsigned update usage use user using utc_date "
    "utc_time utc_timestamp validate values varbinary varchar varchar2 varcharacter variadic "
    "varying verbose view when whenever where while window with write xor year_month zerofill ";

// Takes a name from the end of a text, with the point before it. Empty if no name in quotes stands there.
std::string TakeLastName(std::string_view& text) {
  const size_t begin = text.ends_with('`') ? text.rfind('`', text.size() - 2) : text.npos;
  if (begin == text.npos) return "";
  const std::string name(text.substr(begin + 1, text.size() - begin - 2));
  text = text.substr(0, begin);
  if (text.ends_with('.')) text.remove_suffix(1);
  return name;
}

bool IsPlain(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_';
}

}  // namespace

std::optional<ColumnFacts::Type> TypeDeclaredAs(std::string_view words) {
  using Type = ColumnFacts::Type;
  constexpr std::pair<std::string_view, Type> kWords[] = {
      {"CHAR", Type::kText},    {"TEXT", Type::kText},    {"CLOB", Type::kText},
      {"BLOB", Type::kBytes},   {"BINARY", Type::kBytes}, {"TIME", Type::kTime},
      {"DATE", Type::kDate},    {"INT", Type::kNumber},   {"REAL", Type::kNumber},
      {"FLOA", Type::kNumber},  {"DOUB", Type::kNumber},  {"DEC", Type::kNumber},
      {"NUM", Type::kNumber},   {"BOOL", Type::kNumber},  {"BIT", Type::kNumber},
      {"MONEY", Type::kNumber},
  };
  const std::string type = MapBytes(words, kUpperCase);
  for (const auto& [word, meaning] : kWords)
    if (type.find(word) != type.npos) return meaning;
  return std::nullopt;
}

bool CallsFunction(std::string_view expression) {
  if (BeginsIgnoringCase(expression, "current_")) return true;
  for (size_t i = 0; i < expression.size(); ++i) {
    if (expression[i] == '\'') i = std::min(expression.find('\'', i + 1), expression.size());
    // A type may be followed by its length.
    if (expression.substr(i, 2) == "::")
      i = std::min(expression.find_first_of(")|,+-*/", i), expression.size());
    if (i > 0 && i < expression.size() && expression[i] == '(' &&
        (IsPlain(expression[i - 1]) || expression[i - 1] == '"'))
      return true;
  }
  return false;
}

std::optional<ColumnBehind> BehindView(std::string_view text, const std::string& name) {
  const size_t end = text.find(" AS `" + name + '`');
  if (end == text.npos) return {};
  ColumnBehind behind;
  std::string_view before = text.substr(0, end);
  behind.column = TakeLastName(before);
  const std::string table = TakeLastName(before);
  if (table.empty()) return {};
  // The view may give the table another name: `shop`.`members` `m`
  const size_t renamed = text.find("` `" + table + '`'), plain = text.find("`.`" + table + '`');
  if (renamed == text.npos && plain == text.npos) return {};
  before = text.substr(0, renamed != text.npos ? renamed + 1 : plain + table.size() + 4);
  behind.table = TakeLastName(before);
  behind.schema = TakeLastName(before);
  return behind;
}

std::string FoldName(std::string_view name, const Database& database) {
  if (database.folding == Folding::kNone) return std::string(name);
  return MapBytes(name, database.folding == Folding::kLower ? kLowerCase : kUpperCase);
}

std::string ExactName(std::string_view name, const Database& database, bool always) {
  return QuoteName(name, database, always || FoldName(name, database) != name);
}

std::string QuoteName(std::string_view name, const Database& database, bool always) {
  const std::string word = ' ' + MapBytes(name, kLowerCase) + ' ';
  if (!always && !name.empty() && !IsDigit(name[0]) && std::ranges::all_of(name, IsPlain) &&
      kReserved.find(word) == kReserved.npos)
    return std::string(name);
  std::string quoted(1, database.quote);
  for (char c : name) quoted.append(c == database.quote ? 2 : 1, c);
  return quoted + database.quote;
}

const Database& DatabaseCalled(std::string_view name) {
  return *std::ranges::find_if(
      kDatabases, [name](const Database& known) { return BeginsIgnoringCase(name, known.name); });
}

}  // namespace vlt::sql
