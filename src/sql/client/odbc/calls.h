// The calls of the driver manager, which is loaded when the first connection is wanted.
#pragma once

#include <sql.h>
#include <sqlext.h>

#include "platform/library.h"

namespace vlt::sql::odbc {

// Under the names that its own header declares.
struct Calls {
#define VLT_ODBC_CALLS(each)                                                                       \
  each(SQLAllocHandle) each(SQLFreeHandle) each(SQLSetEnvAttr) each(SQLDriverConnect)              \
      each(SQLDisconnect) each(SQLGetInfo) each(SQLGetDiagRecW) each(SQLPrepareW)                  \
          each(SQLBindParameter) each(SQLExecute) each(SQLFetch) each(SQLGetData)                  \
              each(SQLNumResultCols) each(SQLDescribeColW) each(SQLRowCount) each(SQLFreeStmt)     \
                  each(SQLGetConnectAttr) each(SQLMoreResults) each(SQLCancel) each(SQLDrivers)    \
                      each(SQLSetConnectAttrW) each(SQLTablesW) each(SQLColumnsW) each(SQLEndTran) \
                          each(SQLStatisticsW) each(SQLPrimaryKeysW) each(SQLBindCol)              \
                              each(SQLSetStmtAttrW) each(SQLSetPos)
#define VLT_DECLARE(name) decltype(&::name) name = nullptr;
  VLT_ODBC_CALLS(VLT_DECLARE)
#undef VLT_DECLARE

  Calls();

 private:
  Libraries libraries_;
};

// Throws a Failure where there is no driver manager.
const Calls& TheCalls();

}  // namespace vlt::sql::odbc
