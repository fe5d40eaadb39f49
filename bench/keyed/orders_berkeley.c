/* The task of orders.bas in a B-tree of Berkeley DB, used by one program alone. */
#include <db.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static void check(int error) {
  if (error) fprintf(stderr, "%s\n", db_strerror(error)), exit(1);
}

static void done(const char *part) {
  puts(part);
  fflush(stdout);
}

int main(void) {
  DB *db;
  DBC *cursor;
  DBT k = {0}, v = {0};
  char key[16], data[100];
  memset(data, 'x', sizeof data);
  check(db_create(&db, NULL, 0));
  /* The cache size has to be set before the database is opened. */
  check(db->set_cachesize(db, 0, 32 << 20, 1));
  check(db->open(db, NULL, "orders.bdb", NULL, DB_BTREE, DB_CREATE, 0666));
  k.data = key;
  k.size = 9;
  for (int writes = 1; writes >= 0; --writes) {
    /* Both passes start from 1 and so visit the same keys in the same scattered order. The product
       can pass 10 billion, hence the 64 bits. */
    long long n = 1;
    for (int i = 0; i < 200000; ++i) {
      n = n * 54321 % 200003;
      snprintf(key, sizeof key, "%09lld", n);
      if (writes) v.data = data, v.size = sizeof data;
      check(writes ? db->put(db, NULL, &k, &v, 0) : db->get(db, NULL, &k, &v, 0));
    }
    done(writes ? "write" : "read by key");
  }
  check(db->cursor(db, NULL, &cursor, 0));
  /* The first DB_NEXT of a new cursor gives the smallest key. Running out of records early counts
     as an error and ends the program. */
  for (int i = 0; i < 200000; ++i) check(cursor->get(cursor, &k, &v, DB_NEXT));
  done("read in order");
  return 0;
}
