#include "vltado/connection.h"

#include <algorithm>

#include "base/text.h"
#include "sql/client/databases.h"

namespace vlt::ado {
namespace {

constexpr int kUsualTime = 30;  // timeout for a statement, in seconds

// Takes the next key=value of a connection string. The value may be in quotes or braces, in which
// the closing character is doubled.
bool TakePair(std::string_view& text, std::string& key, std::string& value) {
  while (text.starts_with(';') || text.starts_with(' ')) text.remove_prefix(1);
  if (text.empty()) return false;
  key = TrimRight(TakePart(text, "="));
  text = TrimLeft(text);
  value.clear();
  const char first = text.empty() ? '\0' : text[0];
  if (first != '\'' && first != '"' && first != '{') {
    value = TrimRight(TakePart(text, ";"));
    return true;
  }
  const char closing = first == '{' ? '}' : first;
  for (size_t i = 1;; ++i) {
    if (i >= text.size()) {
      text = {};
      return true;
    }
    if (text[i] == closing && (i + 1 >= text.size() || text[i + 1] != closing)) {
      text.remove_prefix(i + 1);
      TakePart(text, ";");
      return true;
    }
    if (text[i] == closing) ++i;
    value += text[i];
  }
}

constexpr std::pair<std::string_view, std::string_view> kKeys[] = {{"Data Source", "DSN"},
                                                                   {"Initial Catalog", "Database"},
                                                                   {"User ID", "UID"},
                                                                   {"Password", "PWD"}};

// Escapes the characters that LIKE reads as something else.
std::string Escaped(const std::string& name) {
  std::string escaped;
  for (char c : name) {
    if (std::string_view("%_[]\\").find(c) != std::string_view::npos) escaped += '\\';
    escaped += c;
  }
  return escaped;
}

}  // namespace

void Connection::TakeText(const std::string& text) {
  login_.connection.clear();
  provider_.clear();
  std::string_view rest = text;
  for (std::string key, value; TakePair(rest, key, value);) {
    if (EqualIgnoringCase(key, "Provider")) {
      provider_ = value;
      continue;
    }
    auto known = std::ranges::find_if(
        kKeys, [&key](const auto& pair) { return EqualIgnoringCase(pair.first, key); });
    login_.connection += std::string(known == std::end(kKeys) ? key : known->second) + '=' +
                         sql::QuoteForOdbc(value) + ';';
  }
}

void Connection::Connect(const std::string& text, const std::string& source,
                         const std::string& user, const std::string& password) {
  Disconnect();
  TakeText(text);
  if (!source.empty()) login_.connection += "DSN=" + sql::QuoteForOdbc(source) + ';';
  if (login_.connection.ends_with(';')) login_.connection.pop_back();
  login_.user = user;
  login_.password = password;
  login_.timeLimit = kUsualTime;
  client_ = Try([this] { return sql::ConnectOdbc(login_); });
}

void Connection::Disconnect() {
  isExtracting_ = false;
  const bool hadChanges = !std::exchange(autoCommit_, true);
  shared_.clear();
  if (client_ && hadChanges) RunTransactionStep(sql::Client::TransactionStep::kCommit);
  client_.reset();
}

std::unique_ptr<Connection> Connection::Clone() const {
  if (!client_) throw AdoError{kNotConnected};
  auto clone = std::make_unique<Connection>();
  clone->login_ = login_;
  clone->provider_ = provider_;
  clone->client_ = Try([this] { return sql::ConnectOdbc(login_); });
  return clone;
}

sql::OdbcClient& Connection::Client() {
  if (!client_) throw AdoError{kNotConnected};
  return *client_;
}

const std::string& Connection::Provider() {
  if (provider_.empty())
    provider_ =
        BeginsIgnoringCase(Client().DatabaseName(), "Microsoft SQL Server") ? "SQLNCLI" : "MSDASQL";
  return provider_;
}

// --- Transactions

void Connection::RunTransactionStep(sql::Client::TransactionStep step) {
  Try([&] { Client().Transact(step); });
}

void Connection::SetAutoCommit(bool on) {
  if (on == autoCommit_) return;
  if (!isExtracting_)
    RunTransactionStep(on ? sql::Client::TransactionStep::kCommit
                          : sql::Client::TransactionStep::kBegin);
  autoCommit_ = on;
}

void Connection::BeginExtract() {
  if (!autoCommit_ || isExtracting_) return;
  RunTransactionStep(sql::Client::TransactionStep::kBegin);
  isExtracting_ = true;
}

void Connection::EndTransaction(int how) {
  constexpr int kCommit = 0, kRollBack = 1, kEndOfExtract = 2;
  const bool wasExtracting = isExtracting_;
  if (autoCommit_) {
    if (how != kEndOfExtract || !wasExtracting) return;
    isExtracting_ = false;
    return RunTransactionStep(sql::Client::TransactionStep::kCommit);
  }
  if (how == kRollBack || how == kEndOfExtract) isExtracting_ = false;
  if (how != kRollBack && (how != kCommit || wasExtracting)) return;
  RunTransactionStep(how == kCommit ? sql::Client::TransactionStep::kCommit
                                    : sql::Client::TransactionStep::kRollBack);
  RunTransactionStep(sql::Client::TransactionStep::kBegin);
}

void Connection::SetIsolation(intptr_t value) {
  constexpr int kIsolation = 108;
  if (value != 1 && value != 2 && value != 4 && value != 8)
    throw AdoError{"Invalid isolation attribute value specified"};
  login_.isolation = static_cast<int>(value);
  if (client_) Try([&] { client_->Set(kIsolation, static_cast<uintptr_t>(value)); });
}

void Connection::SetCatalog(const std::string& name) {
  if (name.empty()) throw AdoError{""};
  login_.catalog = name;
  if (client_) Try([&] { client_->SetCatalog(name); });
}

// --- Locks by name

void Connection::NeedLocks() {
  const std::string& provider = Provider();
  if (!BeginsIgnoringCase(provider, "SQLOLEDB") && !BeginsIgnoringCase(provider, "SQLNCLI"))
    throw AdoError{"This function is not available for the currently selected OLEDB provider"};
}

void Connection::Lock(const std::string& name, bool isShared, int milliseconds) {
  if (auto held = shared_.find(name); isShared && held != shared_.end()) {
    ++held->second;
    return;
  }
  const int64_t result = Try([&] {
    return Client().Call("sp_getapplock", {name, isShared ? "Shared" : "Exclusive", "Session",
                                           std::to_string(milliseconds + 1), "public"});
  });
  if (result == -1) throw AdoError{"Timeout expired"};
  if (result < 0) throw AdoError{"Failed to aquire a lock on the specified resource name"};
  if (isShared) shared_[name] = 1;
}

void Connection::Unlock(const std::string& name, bool isShared) {
  if (auto held = shared_.find(name); isShared && held != shared_.end()) {
    if (--held->second > 0) return;
    shared_.erase(held);
  }
  if (Try([&] { return Client().Call("sp_releaseapplock", {name, "Session", "public"}); }) < 0)
    throw AdoError{"Failed to unlock the specified resource name"};
}

int64_t Connection::Ask(const std::string& text, const std::string& value) {
  sql::Statement ask;
  std::string_view rest = text;
  ask += TakePart(rest, "?");
  ask.Add(value, sql::ValueKind::kText);
  ask += rest;
  sql::Rows answer;
  Try([&] { Client().Run(ask, answer); });
  return answer.Count() ? std::atoll(answer.Text(0, 0).c_str()) : 0;
}

int Connection::TestLock(const std::string& name, bool isShared) {
  if (!isShared) return Ask("SELECT APPLOCK_TEST('public', ?, 'Exclusive', 'Session')", name) == 0;
  auto held = shared_.find(name);
  const int64_t others = held == shared_.end() ? 0 : held->second - 1;
  return static_cast<int>(
      others + Ask("SELECT COUNT(*) FROM sys.dm_tran_locks WHERE resource_type = 'APPLICATION' "
                   "AND resource_description LIKE ? ESCAPE '\\'",
                   "%\\[" + Escaped(name) + "\\]%"));
}

}  // namespace vlt::ado
