/*
 * Packs a record's data into the caller's buffer and unpacks them again, either as short runs
 * coded here or through zlib. The buffer is cleared before it is filled, so the input must not lie
 * in it. When runs are unpacked, each length is checked against the packed bytes left and against
 * the limit before anything is appended.
 */
#include "keyed/common/record_packing.h"

#include <zlib.h>

#include <algorithm>

#include "keyed/common/damage.h"

namespace vlt {
namespace {

constexpr size_t kMostLiterals = 127;
// 0x80 + 111 is 239, the last code below kZeros.
constexpr size_t kMostRepeats = 111;
// One byte counts the zeros beyond 111, so 111 + 255 is the most.
constexpr size_t kMostZeros = 366;
// A pair would take two bytes as a run too, and could split the literals around it.
constexpr size_t kShortestRun = 3;
constexpr unsigned kRepeat = 0x80;
constexpr unsigned kZeros = 0xF0;
constexpr unsigned kAsItIs = 0xF1;

char Code(size_t value) {
  return static_cast<char>(value);
}

void PackRuns(std::string_view data, std::string& out) {
  size_t literals = 0;  // bytes before the position that aren't written yet
  // Writes the waiting literals, which end just before `position`, in pieces: 300 of them become
  // 127, 127 and 46.
  auto flush = [&](size_t position) {
    for (size_t from = position - literals; from < position;) {
      size_t n = std::min(kMostLiterals, position - from);
      out += Code(n);
      out += data.substr(from, n);
      from += n;
    }
    literals = 0;
  };
  for (size_t i = 0; i < data.size();) {
    size_t limit = data[i] == 0 ? kMostZeros : kMostRepeats;
    size_t end = std::min(data.size(), i + limit);
    size_t run = i + 1;
    while (run < end && data[run] == data[i]) ++run;
    size_t length = run - i;
    if (length < kShortestRun) {
      ++literals;
      ++i;
      continue;
    }
    flush(i);
    // Only zeros get this far, since other runs stop at 111. 200 zeros become 240 and 89.
    if (length > kMostRepeats) {
      out += Code(kZeros);
      out += Code(length - kMostRepeats);
    } else {
      out += Code(kRepeat + length);
      out += data[i];
    }
    i = run;
  }
  flush(data.size());
  // 300 bytes without runs would take 303 with their three counts; unpacked behind one code they
  // take 301.
  if (out.size() > data.size() + 1) {
    out.assign(1, Code(kAsItIs));
    out += data;
  }
}

void UnpackRuns(std::string_view packed, size_t limit, std::string& out) {
  auto reserve = [&](size_t n) {
    if (out.size() + n > limit) Fail(kRecordTooLong);
  };
  auto take = [&packed](size_t n) {
    if (n > packed.size()) Fail(kPackedRecord);
    std::string_view taken = packed.substr(0, n);
    packed.remove_prefix(n);
    return taken;
  };
  if (!packed.empty() && packed[0] == Code(kAsItIs)) {
    reserve(packed.size() - 1);
    out = packed.substr(1);
    return;
  }
  while (!packed.empty()) {
    unsigned code = static_cast<unsigned char>(take(1)[0]);
    // kAsItIs counts only as the first code, which is dealt with above.
    if (code > kZeros) Fail(kPackedRecord);
    if (code == kZeros) {
      size_t n = kMostRepeats + static_cast<unsigned char>(take(1)[0]);
      reserve(n);
      out.append(n, '\0');
    } else if (code >= kRepeat) {
      reserve(code - kRepeat);
      out.append(code - kRepeat, take(1)[0]);
    } else {
      reserve(code);
      out += take(code);
    }
  }
}

}  // namespace

std::string_view Pack(Packing packing, std::string_view data, std::string& buffer) {
  if (packing == Packing::kNone) return data;
  buffer.clear();
  if (packing == Packing::kRuns) {
    PackRuns(data, buffer);
    return buffer;
  }
  // With this much room compress can't run out of space; it then sets size to the length really
  // used.
  uLongf size = compressBound(data.size());
  buffer.resize(size);
  if (compress(reinterpret_cast<Bytef*>(buffer.data()), &size,
               reinterpret_cast<const Bytef*>(data.data()), data.size()) != Z_OK)
    Fail(kPackedRecord);
  buffer.resize(size);
  return buffer;
}

std::string_view Unpack(Packing packing, std::string_view packed, size_t limit,
                        std::string& buffer) {
  if (packing == Packing::kNone) return packed;
  buffer.clear();
  if (packing == Packing::kRuns) {
    UnpackRuns(packed, limit, buffer);
    return buffer;
  }
  buffer.resize(limit);
  uLongf size = limit;
  int result = uncompress(reinterpret_cast<Bytef*>(buffer.data()), &size,
                          reinterpret_cast<const Bytef*>(packed.data()), packed.size());
  // The buffer is as large as the limit, so a lack of room means that the record is longer.
  if (result == Z_BUF_ERROR) Fail(kRecordTooLong);
  if (result != Z_OK) Fail(kPackedRecord);
  buffer.resize(size);
  return buffer;
}

}  // namespace vlt
