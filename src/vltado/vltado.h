// Databases for programs in C, modelled on ODBC: connections, statements on them, and the rows of
// their results, one after the other or by number.
//
// Functions return 0 if all went well, -1 for a failure that VltAdoError explains, -2 for an
// invalid handle, and 100 if there is no more data. Strings are Windows-1252 and end with a zero,
// unless a length is given. Pointers to results may be null, unless something else is said.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef void* VltAdoHandle;

int32_t VltAdoInit(void);    // 1 if the library is started, now or before
int32_t VltAdoUnInit(void);  // 1 if it was started; all handles become invalid

// --- Connections
int16_t VltAdoAllocConnection(VltAdoHandle* connection);
int16_t VltAdoConnect(VltAdoHandle connection, const char* text, const char* source,
                      const char* unused, const char* user, const char* password);
// 101 access (1: read only), 102 autocommit (0: changes count from VltAdoEndTran on), 108 isolation
// (1, 2, 4, 8), 109 the catalog, a string with its length or -3
int16_t VltAdoSetConnectAttr(VltAdoHandle connection, int32_t attribute, intptr_t value,
                             int32_t length);
// 0 commit, 1 rollback, 2 end of extract
int16_t VltAdoEndTran(VltAdoHandle connection, int16_t how);
int16_t VltAdoDisconnect(VltAdoHandle connection);
int16_t VltAdoCloneConnection(VltAdoHandle connection, VltAdoHandle* clone);
// The connection survives one more VltAdoFreeHandle.
int16_t VltAdoLockConnection(VltAdoHandle connection);
int16_t VltAdoGetProvider(VltAdoHandle connection, char* name, int32_t size);

// Locks by name, for SQL Server only. Mode 0 is exclusive, all others are shared.
int16_t VltAdoSqlLock(VltAdoHandle connection, const char* name, int32_t mode,
                      int32_t milliseconds);
int16_t VltAdoSqlUnlock(VltAdoHandle connection, const char* name, int32_t mode);
// Mode 0: 1 if the lock is not available now. Other modes: how many have it.
int16_t VltAdoSqlTestLock(VltAdoHandle connection, const char* name, int32_t mode, int32_t* answer);

// --- Statements
int16_t VltAdoAllocStatment(VltAdoHandle connection, VltAdoHandle* statement);
int16_t VltAdoFreeHandle(int16_t type, VltAdoHandle handle);  // 2 connection, 3 statement
// 0 close, 1 drop, 2 unbind, 3 -
int16_t VltAdoFreeStatement(VltAdoHandle statement, int16_t option);
// 0 timeout, 1 most rows of the next result, 6 cursor, 7 concurrency, 110 where the rows are kept
int16_t VltAdoSetStatementAttr(VltAdoHandle statement, int32_t attribute, intptr_t value,
                               int32_t unused);
int16_t VltAdoGetLockMode(VltAdoHandle statement, int32_t* concurrency);
int16_t VltAdoExecDirect(VltAdoHandle statement, const char* text, int32_t length);
int16_t VltAdoExtract(VltAdoHandle statement);  // locks what it reads next until it is closed
int16_t VltAdoTables(VltAdoHandle statement, const char* catalog, const char* table,
                     int16_t length);
int16_t VltAdoColumns(VltAdoHandle statement, const char* catalog, const char* table,
                      int16_t length);
int16_t VltAdoIndexes(VltAdoHandle statement, const char* catalog, const char* table,
                      int16_t length);

// --- Results
int16_t VltAdoRowCount(VltAdoHandle statement, int32_t* rows);
int16_t VltAdoAffected(VltAdoHandle statement, int32_t* rows);
int16_t VltAdoNumResultCols(VltAdoHandle statement, int16_t* columns);
int16_t VltAdoMoreResults(VltAdoHandle statement);
int16_t VltAdoGetCursorName(VltAdoHandle statement, char* name, int16_t size, int16_t* length);
int16_t VltAdoDescribeCol(VltAdoHandle statement, int16_t column, char* name, int16_t size,
                          int16_t* nameLength, int16_t* type, int32_t* columnSize,
                          int16_t* decimals, int16_t* takesNull);
int16_t VltAdoFetch(VltAdoHandle statement, int32_t unused);
int16_t VltAdoSetPos(VltAdoHandle statement, int32_t row, int16_t how);  // 2 update, 3 delete
// Type 0 a string, 1 a 32-bit number, 2 a double, 3 bytes, 4 a string in UTF-8
int16_t VltAdoGetData(VltAdoHandle statement, uint16_t column, int16_t type, void* buffer,
                      int32_t size, int32_t* length);
int16_t VltAdoGetRow(VltAdoHandle statement, char* buffer, int32_t size, int32_t largest,
                     int32_t* offsets, int32_t* lengths, int32_t* total);
// Every fetch fills the buffer. For an update, the length may also be -1 for NULL and -6 for no
// change.
int16_t VltAdoBindColumn(VltAdoHandle statement, int16_t column, int16_t type, void* buffer,
                         int32_t size, int32_t* length);

int16_t VltAdoError(VltAdoHandle connection, VltAdoHandle statement, char* state, char* message,
                    int16_t size, int16_t* length);

#ifdef __cplusplus
}
#endif
