#include "vltxml/fetch.h"

#include <cstddef>
#include <exception>
#include <map>
#include <mutex>

#include "platform/library.h"
#include "vltxml/parse.h"

namespace vlt::xml {
namespace {

// The part of libcurl that is used. The library is loaded when the first document is downloaded.
// The numbers are those of its interface.
enum Option : int {
  kFailOnError = 45,
  kNoProgress = 43,
  kFollowLocation = 52,
  kProtocols = 181,
  kRedirectProtocols = 182,
  kNoSignal = 99,
  kConnectTimeout = 78,
  kLowSpeedLimit = 19,
  kLowSpeedTime = 20,
  kWriteData = 10001,
  kUrl = 10002,
  kErrorBuffer = 10010,
  kProgressData = 10057,
  kWriteFunction = 20011,
  kProgressFunction = 20219,
};
constexpr long kWebOnly = 1 | 2;  // http and https
constexpr size_t kErrorSize = 256;
constexpr size_t kMostBytes = 100'000'000;  // a server that never stops must not use up all memory

struct Curl {
  void* (*make)();
  int (*set)(void*, int, ...);
  int (*perform)(void*);
  void (*drop)(void*);
  const char* (*explain)(int);
};

size_t Take(const char* bytes, size_t size, size_t count, std::string* out) {
  if (out->size() + size * count > kMostBytes) return 0;  // cancels the download
  out->append(bytes, size * count);
  return size * count;
}

// Progress callback, called about once a second. Any result but 0 cancels the request.
int IsCancelled(const std::atomic<bool>* isCancelled, int64_t, int64_t, int64_t, int64_t) {
  return *isCancelled;
}

std::string Load(const std::string& address, const std::atomic<bool>& isCancelled) {
  Libraries libraries;
  const int64_t library = libraries.Load("libcurl");
  if (!library) throw ParseError("Documents from the network need libcurl");
  auto find = [&]<typename Entry>(Entry& entry, const char* name) {
    entry = reinterpret_cast<Entry>(libraries.Find(library, name));
    if (!entry) throw ParseError(std::string("libcurl lacks ") + name);
  };
  Curl curl;
  find(curl.make, "curl_easy_init");
  find(curl.set, "curl_easy_setopt");
  find(curl.perform, "curl_easy_perform");
  find(curl.drop, "curl_easy_cleanup");
  find(curl.explain, "curl_easy_strerror");

  void* const request = curl.make();
  if (!request) throw std::bad_alloc();
  std::string text;
  char error[kErrorSize] = "";
  curl.set(request, kUrl, address.c_str());
  curl.set(request, kProtocols, kWebOnly);
  curl.set(request, kRedirectProtocols, kWebOnly);
  curl.set(request, kFollowLocation, 1L);
  curl.set(request, kFailOnError, 1L);
  curl.set(request, kNoSignal, 1L);
  curl.set(request, kConnectTimeout, 30L);
  curl.set(request, kLowSpeedLimit, 1L);  // timeout: less than one byte a second, for a minute
  curl.set(request, kLowSpeedTime, 60L);
  curl.set(request, kErrorBuffer, error);
  curl.set(request, kWriteFunction, Take);
  curl.set(request, kWriteData, &text);
  curl.set(request, kNoProgress, 0L);
  curl.set(request, kProgressFunction, IsCancelled);
  curl.set(request, kProgressData, &isCancelled);
  const int failure = curl.perform(request);
  curl.drop(request);
  constexpr int kNotTaken = 23;
  if (failure == kNotTaken) throw ParseError(address + ": longer than 100 MB");
  if (failure) throw ParseError(address + ": " + (*error ? error : curl.explain(failure)));
  return text;
}

struct Fetched {
  std::string text;
  std::exception_ptr failure;
};
struct FetchedAhead {
  std::mutex mutex;
  std::map<std::string, Fetched> byAddress;
};
FetchedAhead& Ahead() {
  static FetchedAhead* ahead =
      new FetchedAhead;  // a thread may still be at work when the process ends
  return *ahead;
}

}  // namespace

void FetchAhead(const std::string& address, const std::atomic<bool>& isCancelled) {
  Fetched fetched;
  try {
    fetched.text = Load(address, isCancelled);
  } catch (...) {
    fetched.failure = std::current_exception();
  }
  if (isCancelled) return;
  const std::lock_guard lock(Ahead().mutex);
  Ahead().byAddress[address] = std::move(fetched);
}

std::string Fetch(const std::string& address) {
  std::unique_lock lock(Ahead().mutex);
  auto found = Ahead().byAddress.extract(address);
  lock.unlock();
  if (!found) return Load(address, false);
  if (found.mapped().failure) std::rethrow_exception(found.mapped().failure);
  return std::move(found.mapped().text);
}

}  // namespace vlt::xml
