// A connection, as its handle identifies it: the link to the database, and the settings that its
// user has made.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "platform/os_error.h"
#include "sql/client/odbc.h"

namespace vlt::ado {

// Thrown for a failure: the function returns -1, and VltAdoError reports the message.
struct AdoError {
  std::string message;
  std::string state = {};
};

inline constexpr const char* kNoPlace = "Invalid or null pointer passed for return value";
inline constexpr const char* kNoValue = "Invalid or null pointer passed for value";
inline constexpr const char* kNotConnected = "The database connection has not been established";

class Connection {
 public:
  void Connect(const std::string& text, const std::string& source, const std::string& user,
               const std::string& password);
  void Disconnect();
  std::unique_ptr<Connection> Clone() const;

  sql::OdbcClient& Client();  // throws AdoError if there is none
  bool IsOpen() const { return client_ != nullptr; }
  const std::string& Provider();

  void SetAccess(intptr_t value) { login_.readsOnly = value == 1; }
  void SetAutoCommit(bool on);
  void SetIsolation(intptr_t value);
  void SetCatalog(const std::string& name);
  void EndTransaction(int how);
  void BeginExtract();

  void NeedLocks();  // throws AdoError if the database has no locks by name
  void Lock(const std::string& name, bool isShared, int milliseconds);
  void Unlock(const std::string& name, bool isShared);
  int TestLock(const std::string& name, bool isShared);

  int locks = 0;               // number of calls to VltAdoFreeHandle that it survives
  std::string message, state;  // of the last failure

 private:
  void TakeText(const std::string& text);
  void RunTransactionStep(sql::Client::TransactionStep step);
  int64_t Ask(const std::string& text, const std::string& value);

  sql::Login login_;
  std::string provider_;
  std::unique_ptr<sql::OdbcClient> client_;
  bool autoCommit_ = true;
  bool isExtracting_ = false;
  std::map<std::string, int> shared_;  // counts of shared locks; the server sees each lock once
};

// Runs work that may fail in the database, and converts its failures to AdoError.
template <typename Work>
auto Try(Work work) {
  try {
    return work();
  } catch (const sql::Failure& failure) {
    std::string text = failure.text;
    if (!failure.state.empty() && text.starts_with(failure.state + ": "))
      text.erase(0, failure.state.size() + 2);
    throw AdoError{text, failure.state};
  } catch (const OsError& refusal) {
    throw AdoError{refusal.Text(), ""};
  }
}

}  // namespace vlt::ado
