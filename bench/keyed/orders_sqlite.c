/* The task of orders.bas in SQLite, with a write-ahead log, without fsync, and with a commit for each insert. */
#include <sqlite3.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static sqlite3 *db;

static sqlite3_stmt *prepare(const char *text) {
  sqlite3_stmt *statement;
  if (sqlite3_prepare_v2(db, text, -1, &statement, 0) == SQLITE_OK) return statement;
  fprintf(stderr, "%s\n", sqlite3_errmsg(db));
  exit(1);
}

/* Runs the statement for each key. Its second parameter, if any, is the record. */
static void for_each_key(const char *text, int expected) {
  sqlite3_stmt *statement = prepare(text);
  char key[16], data[100];
  long long n = 1;
  memset(data, 'x', sizeof data);
  for (int i = 0; i < 200000; ++i) {
    n = n * 54321 % 200003;
    snprintf(key, sizeof key, "%09lld", n);
    /* SQLite keeps a pointer to the key instead of a copy. The buffer is rewritten only after the
       reset below has ended the previous run. */
    sqlite3_bind_text(statement, 1, key, 9, SQLITE_STATIC);
    /* The expected result also chooses the work: SQLITE_DONE means an insert, which needs a
       record, and SQLITE_ROW a query, whose record is measured. */
    if (expected == SQLITE_DONE) sqlite3_bind_text(statement, 2, data, sizeof data, SQLITE_STATIC);
    if (sqlite3_step(statement) != expected) exit(1);
    if (expected == SQLITE_ROW && sqlite3_column_bytes(statement, 0) != sizeof data) exit(1);
    /* Has to follow the check of the column, because a reset gives up the current row. */
    sqlite3_reset(statement);
  }
  sqlite3_finalize(statement);
}

static void done(const char *part) {
  puts(part);
  fflush(stdout);
}

int main(void) {
  sqlite3_open("orders.db", &db);
  sqlite3_exec(db, "PRAGMA journal_mode=WAL; PRAGMA synchronous=OFF", 0, 0, 0);
  /* Without a rowid, the records lie in the tree of the primary key itself, so the last query can
     read them in order of k without a sort. */
  sqlite3_exec(db, "CREATE TABLE orders(k TEXT PRIMARY KEY, data TEXT) WITHOUT ROWID", 0, 0, 0);
  for_each_key("INSERT INTO orders VALUES(?,?)", SQLITE_DONE);
  done("write");
  for_each_key("SELECT data FROM orders WHERE k=?", SQLITE_ROW);
  done("read by key");
  sqlite3_stmt *all = prepare("SELECT data FROM orders ORDER BY k");
  for (int i = 0; i < 200000; ++i)
    if (sqlite3_step(all) != SQLITE_ROW || sqlite3_column_bytes(all, 0) != 100) return 1;
  done("read in order");
  return 0;
}
