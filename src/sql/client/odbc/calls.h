// The functions of the ODBC driver manager.
#pragma once

#include <sql.h>
#include <sqlext.h>

#include "sql/client/client_library.h"

namespace vlt::sql::odbc {

// Gathers the functions of the driver manager in one object, under their own names. TheCalls
// creates it at the first use and keeps it until the program ends, and the other ODBC classes call
// through that reference. Another function needs an entry here before they can call it.
struct Calls : ClientLibrary {
  Calls();

  VLT_CALL(SQLAllocHandle);
  VLT_CALL(SQLFreeHandle);
  VLT_CALL(SQLSetEnvAttr);
  VLT_CALL(SQLDriverConnect);
  VLT_CALL(SQLDisconnect);
  VLT_CALL(SQLGetInfo);
  VLT_CALL(SQLGetDiagRecW);
  VLT_CALL(SQLPrepareW);
  VLT_CALL(SQLBindParameter);
  VLT_CALL(SQLExecute);
  VLT_CALL(SQLFetch);
  VLT_CALL(SQLGetData);
  VLT_CALL(SQLNumResultCols);
  VLT_CALL(SQLDescribeColW);
  VLT_CALL(SQLColAttributeW);
  VLT_CALL(SQLRowCount);
  VLT_CALL(SQLFreeStmt);
  VLT_CALL(SQLGetConnectAttr);
  VLT_CALL(SQLMoreResults);
  VLT_CALL(SQLCancel);
  VLT_CALL(SQLDrivers);
  VLT_CALL(SQLSetConnectAttrW);
  VLT_CALL(SQLTablesW);
  VLT_CALL(SQLColumnsW);
  VLT_CALL(SQLEndTran);
  VLT_CALL(SQLStatisticsW);
  VLT_CALL(SQLPrimaryKeysW);
  VLT_CALL(SQLBindCol);
  VLT_CALL(SQLSetStmtAttrW);
  VLT_CALL(SQLSetPos);
};

// Throws a Failure if there is no driver manager.
const Calls& TheCalls();

}  // namespace vlt::sql::odbc
