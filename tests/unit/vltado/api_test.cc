// The library's functions as C programs call them, with an SQLite database.
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "vltado/vltado.h"

namespace {

// Calls the C functions on a real database file and checks their return codes, the values they
// write and the error texts. The fixture starts each of its tests with a new file, one connection,
// one statement and a table `t` of three rows, whose `n` are 7, 8 and 9. Most checks run a
// statement, fetch a row and read its columns as text. A result of 0 is success, the negative
// codes are failures and 100 means that there is no such row.
constexpr int16_t kFailed = -1, kNoHandle = -2, kNoData = 100;

// Returns the state and the message separated by a space, or "" if no error can be had. The length
// that the library reports includes the final zero.
std::string ErrorOf(VltAdoHandle connection, VltAdoHandle statement) {
  char state[6] = {}, message[200] = {};
  int16_t length = 0;
  if (VltAdoError(connection, statement, state, message, sizeof message, &length) != 0) return "";
  EXPECT_EQ(length, std::strlen(message) + 1);
  return std::string(state) + ' ' + message;
}

class Ado : public testing::Test {
 protected:
  void SetUp() override {
    // A file left by an earlier test would already contain `t`, and creating it again would fail.
    std::remove("ado.db");
    ASSERT_EQ(VltAdoAllocConnection(&connection), 0);
    ASSERT_EQ(VltAdoConnect(connection, "Driver=SQLite3;Database=ado.db", nullptr, nullptr, nullptr,
                            nullptr),
              0)
        << ErrorOf(connection, nullptr);
    ASSERT_EQ(VltAdoAllocStatment(connection, &statement), 0);
    Run("create table t(a varchar(10), b varchar(10), n integer, d date)");
    Run("insert into t values('AB',null,7,'2024-01-15'),('C','x',8,null),('D','y',9,null)");
  }
  void TearDown() override { VltAdoUnInit(); }

  int16_t Run(const std::string& text) {
    return VltAdoExecDirect(statement, text.c_str(), static_cast<int32_t>(text.size()));
  }
  // Reads a column of the current row as text. `size` may be at most 100, the size of the buffer
  // here; a smaller one shows how values are cut off.
  std::string Read(uint16_t column, int32_t size = 100) {
    char text[100];
    EXPECT_EQ(VltAdoGetData(statement, column, 0, text, size, nullptr), 0);
    return text;
  }
  int32_t Rows() {
    int32_t rows = -1;
    VltAdoRowCount(statement, &rows);
    return rows;
  }

  VltAdoHandle connection = nullptr, statement = nullptr;
};

TEST(AdoHandles, AreCheckedAndCounted) {
  EXPECT_EQ(VltAdoInit(), 1);
  EXPECT_EQ(VltAdoInit(), 1);
  // Two calls of VltAdoInit need two of VltAdoUnInit: 1 says that one user is left, 0 that this
  // was the last.
  EXPECT_EQ(VltAdoUnInit(), 1);
  EXPECT_EQ(VltAdoUnInit(), 0);
  EXPECT_EQ(VltAdoAllocConnection(nullptr), kNoHandle);
  // The error is kept although there is no handle that it could belong to.
  EXPECT_EQ(ErrorOf(nullptr, nullptr), "HY000 Invalid or null pointer passed for return value");
  VltAdoHandle connection = nullptr, statement = nullptr;
  ASSERT_EQ(VltAdoAllocConnection(&connection), 0);
  EXPECT_EQ(VltAdoAllocStatment(connection, &statement), kFailed);
  EXPECT_EQ(ErrorOf(connection, nullptr), "HY000 The database connection has not been established");
  EXPECT_EQ(VltAdoFetch(connection, 0), kNoHandle);  // not a statement
  VltAdoLockConnection(connection);
  VltAdoLockConnection(connection);
  // The kind must match the handle. This refused call does not count as one of the releases below.
  EXPECT_EQ(VltAdoFreeHandle(1, connection), kNoHandle);
  // The allocation and two locks make three references. Three calls succeed, and the fourth finds
  // no handle any more.
  for (int16_t expected : {0, 0, 0, -2}) EXPECT_EQ(VltAdoFreeHandle(2, connection), expected);
}

TEST_F(Ado, EachThreadMakesAndFreesItsOwn) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([this] {
      // All threads use the same connection while they make and free handles, many times so that
      // their calls overlap.
      for (int n = 0; n < 5000; ++n) {
        VltAdoHandle own = nullptr, other = nullptr;
        EXPECT_EQ(VltAdoAllocStatment(connection, &own), 0);
        EXPECT_EQ(VltAdoAllocConnection(&other), 0);
        EXPECT_EQ(VltAdoFreeHandle(2, other), 0);
        EXPECT_EQ(VltAdoFreeHandle(3, own), 0);
      }
    });
  for (std::thread& thread : threads) thread.join();
}

TEST_F(Ado, RowsComeOneAfterTheOther) {
  ASSERT_EQ(Run("select a,b,n from t order by n"), 0);
  // Before the first fetch the count is 1, although the result has three rows. It is 3 once the
  // end has been reached.
  EXPECT_EQ(Rows(), 1);
  // Fetching past the end is no error and gives 100 again.
  for (int16_t expected : {0, 0, 0, 100, 100}) EXPECT_EQ(VltAdoFetch(statement, 0), expected);
  EXPECT_EQ(Rows(), 3);
  // The limit only applies to the next result.
  constexpr int32_t kMostRows = 1;
  VltAdoSetStatementAttr(statement, kMostRows, 2, 0);
  // With the limit of 2 the third fetch finds nothing. The second run has no limit any more and
  // gets its third row.
  for (const int16_t third : {100, 0}) {
    ASSERT_EQ(Run("select a from t"), 0);
    for (int16_t expected : {int16_t{0}, int16_t{0}, third})
      EXPECT_EQ(VltAdoFetch(statement, 0), expected);
  }
  // Every statement with columns can return rows, whatever its first word is.
  ASSERT_EQ(Run("WITH w(a) AS (SELECT 1) SELECT a FROM w"), 0);
  ASSERT_EQ(VltAdoFetch(statement, 0), 0);
  EXPECT_EQ(Read(1), "1");
  EXPECT_EQ(Run("update t set b='z' where n>7"), 0);
  int32_t changed = 0;
  VltAdoAffected(statement, &changed);
  // The rows with 8 and 9 match. Rows() gives the number of changed rows too after an update.
  EXPECT_EQ(changed, 2);
  EXPECT_EQ(Rows(), 2);
  EXPECT_EQ(Run("select nothing from t"), kFailed);
  EXPECT_NE(ErrorOf(connection, statement).find("nothing"), std::string::npos);
}

TEST_F(Ado, ValuesComeInManyForms) {
  ASSERT_EQ(Run("select a,b,n,d from t where n=7"), 0);
  ASSERT_EQ(VltAdoFetch(statement, 0), 0);
  // The final zero takes one of the two bytes, so "AB" is cut to "A".
  EXPECT_EQ(Read(1, 2), "A");
  // Dates are read with slashes, although the table was filled with hyphens.
  EXPECT_EQ(Read(4), "2024/01/15");
  int32_t number = -1, length = 0;
  EXPECT_EQ(VltAdoGetData(statement, 3, 1, &number, sizeof number, &length), 0);
  EXPECT_EQ(number, 7);
  // The 7 from the call before must be overwritten: a missing value succeeds and gives 0.
  EXPECT_EQ(VltAdoGetData(statement, 2, 1, &number, sizeof number, &length), 0);
  EXPECT_EQ(number, 0);  // for a missing value
  EXPECT_EQ(VltAdoGetData(statement, 9, 0, &number, sizeof number, &length), kFailed);
  EXPECT_EQ(VltAdoGetData(statement, 3, 1, &number, 0, &length), kFailed);
  EXPECT_EQ(VltAdoGetData(statement, 3, 3, &number, sizeof number, &length), 0);
  EXPECT_EQ(length, 0);  // only strings and bytes can be read in pieces
  ASSERT_EQ(Run("select 3000000000"), 0);
  // 3000000000 is more than 2147483647, the most that fits into 32 bits. It has to fail instead of
  // giving a wrong number.
  EXPECT_EQ(VltAdoGetData(statement, 1, 1, &number, sizeof number, &length), kFailed);

  ASSERT_EQ(Run("select a,b,n from t where n=7"), 0);
  char row[10];
  std::array<int32_t, 3> offsets{}, lengths{};
  int32_t total = 0;
  EXPECT_EQ(VltAdoGetRow(statement, row, 9, 9, offsets.data(), lengths.data(), &total), kFailed);
  // Gets the row without a fetch before it. Only one row matches, so the refused call above must
  // not have used it up.
  EXPECT_EQ(VltAdoGetRow(statement, row, 10, 10, offsets.data(), lengths.data(), &total), 0);
  // Each value is followed by a zero: "AB" takes 3 bytes, the missing value 1 and "7" takes 2.
  // They start at 0, 3 and 4 and need 6 in total, while the lengths leave out the zeros.
  EXPECT_EQ(offsets, (std::array<int32_t, 3>{0, 3, 4}));
  EXPECT_EQ(lengths, (std::array<int32_t, 3>{2, 0, 1}));
  EXPECT_EQ(total, 6);
}

TEST_F(Ado, BoundColumnsReadAndChangeRows) {
  char name[12], day[20];
  int32_t nameLength = 0, dayLength = 0;
  // Columns are counted from 1.
  EXPECT_EQ(VltAdoBindColumn(statement, 0, 1, name, sizeof name, &nameLength), kFailed);
  // Columns are bound before the statement is run, and the buffers are filled when a row becomes
  // the current one.
  ASSERT_EQ(VltAdoBindColumn(statement, 1, 1, name, sizeof name, &nameLength), 0);
  ASSERT_EQ(VltAdoBindColumn(statement, 3, 1, day, sizeof day, &dayLength), 0);
  ASSERT_EQ(Run("select a,n,d from t order by n"), 0);
  EXPECT_EQ(VltAdoSetPos(statement, 2, 0), 0);
  // Continues after row 2, where SetPos went, and so reads the third row.
  EXPECT_EQ(VltAdoFetch(statement, 0), 0);
  EXPECT_STREQ(name, "D");
  EXPECT_EQ(VltAdoSetPos(statement, 2, 0), 0);

  // The buffers now hold new values for row 2, and their lengths must be set along with them. The
  // apostrophe must not end the text in the SQL statement.
  std::strcpy(name, "O'Neil");
  nameLength = 6;
  std::strcpy(day, "2024-02-29");
  dayLength = 10;
  EXPECT_EQ(VltAdoSetPos(statement, 2, 2), kFailed);  // a date must be marked as one
  std::strcpy(day, "{d'2024-02-29'}");
  dayLength = 15;
  EXPECT_EQ(VltAdoSetPos(statement, 2, 2), 0) << ErrorOf(connection, statement);
  // Operation 2 above changed a row; 3 deletes one, here the row with 7.
  EXPECT_EQ(VltAdoSetPos(statement, 1, 3), 0) << ErrorOf(connection, statement);
  EXPECT_EQ(VltAdoSetPos(statement, 9, 0), kNoData);
  VltAdoFreeStatement(statement, 2);
  ASSERT_EQ(Run("select a,d,(select count(*) from t) from t where n=8"), 0);
  // `n` was not bound and is still 8, which is how the changed row is found. Two rows are left
  // after the deletion.
  EXPECT_EQ(Read(1) + ' ' + Read(2) + ' ' + Read(3), "O'Neil 2024/02/29 2");
}

TEST_F(Ado, TransactionsBeginAndEnd) {
  // From here on changes wait for VltAdoEndTran, which keeps them with 0 and takes them back with
  // 1.
  ASSERT_EQ(VltAdoSetConnectAttr(connection, 102, 0, -5), 0);
  Run("delete from t");
  EXPECT_EQ(VltAdoEndTran(connection, 1), 0);
  Run("delete from t where n=7");
  EXPECT_EQ(VltAdoEndTran(connection, 0), 0);
  Run("delete from t");
  EXPECT_EQ(VltAdoEndTran(connection, 1), 0);
  ASSERT_EQ(Run("select count(*) from t"), 0);
  // Both deletions of all rows were taken back and only that of the row with 7 was kept, so 2 of 3
  // remain.
  EXPECT_EQ(Read(1), "2");
  EXPECT_EQ(VltAdoSetConnectAttr(connection, 108, 3, -5), kFailed);
  EXPECT_EQ(ErrorOf(connection, nullptr), "HY000 Invalid isolation attribute value specified");
  EXPECT_EQ(VltAdoSqlLock(connection, "x", 0, 0), kFailed);
}

TEST_F(Ado, TheDatabaseTellsWhatItHas) {
  // Descriptions of the database arrive as rows of the statement, to be fetched like those of a
  // query.
  ASSERT_EQ(VltAdoTables(statement, nullptr, "t", 1), 0);
  ASSERT_EQ(VltAdoFetch(statement, 0), 0);
  EXPECT_EQ(Read(3), "t");
  ASSERT_EQ(VltAdoColumns(statement, nullptr, "t", 1), 0);
  std::string columns;
  while (VltAdoFetch(statement, 0) == 0) columns += Read(4) + ':' + Read(12) + ':' + Read(14) + ' ';
  // Name, type and length of each column, in the order of the table. The length is empty for the
  // number and the date.
  EXPECT_EQ(columns, "a:200:10 b:200:10 n:3: d:133: ");
  Run("create index many on t(d)");
  Run("create unique index one on t(n)");
  ASSERT_EQ(VltAdoIndexes(statement, nullptr, "t", 1), 0);
  std::string indexes;
  while (VltAdoFetch(statement, 0) == 0) indexes += Read(6) + ':' + Read(8) + ' ';
  // The unique index comes first although it was created last. Column 8 is 1 for it and 0 for the
  // other.
  EXPECT_EQ(indexes, "one:1 many:0 ");
}

}  // namespace
