// Channels served by a library of the user: "[dll:library;entry]options". Each operation is one call of the entry
// function with the address of a block:
//
//   0    channel: what the library has answered here to OPEN
//   4    operation, see Operation
//   8    how the record is named: 0 not at all, 1 by a key, 2 by IND=, 3 by RNO=
//   12   length of the record; going into a read the room for it. OPEN: of the options
//   16   OPEN: address of the options, which end with a zero byte
//   24   length of the data at 32
//   32   address of data: OPEN the OPT= text, else the key or the record. For a key that is wanted it
//        is the address where it may go; the library can put another there
//   40   number: the key's, IND= or RNO=; or the number that is wanted. After OPEN: the highest key
//   44   KNO=, -1 when there is none
//
// All numbers have 32 bits. The answer is -1, or the number of an error.
#include <algorithm>
#include <cstddef>
#include <cstring>

#include "base/text.h"
#include "channels/kinds/kinds.h"
#include "channels/replay_buffer.h"
#include "channels/state.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/trust.h"

namespace vlt {
namespace {

constexpr int kDefaultBuffer = 8192;
constexpr size_t kKeyRoom = 4096;
constexpr int kDone = -1;

enum class Operation : int32_t {
  kLoad = -1,
  kUnload = -2,
  kOpen = 1,
  kClose = 2,
  kRead = 3,
  kExtract = 4,
  kWrite = 5,
  kWriteNew = 6,  // the statement has a DOM=
  kRemove = 7,
  kNextKey = 8,
  kPreviousKey = 9,
  kCurrentKey = 10,
  kFirstKey = 11,
  kLastKey = 12,
  kRecordNumber = 13,
  kIndex = 14,
  kLock = 15,
  kUnlock = 16,
  kPurge = 17,
  kStepKey = 18,
};

struct Block {
  int32_t channel = 0;
  Operation operation{};
  int32_t position = 0;
  int32_t length = 0;
  const char* options = nullptr;
  int32_t dataLength = 0;
  const char* data = nullptr;
  int32_t number = 0;
  int32_t keyNumber = -1;
};
static_assert(sizeof(Block) == 48 && offsetof(Block, data) == 32 && offsetof(Block, number) == 40);

// The name of a received file may lead to a library that came with it. Users who may write to the folder of the running
// program decide anyway what is run.
bool IsTrusted(const Interpreter& in, const std::string& path) {
  const std::string& program = in.level->program->path;
  const bool isBesideProgram =
      !program.empty() && RealPath(FolderPart(path)) == RealPath(FolderPart(program));
  return isBesideProgram || IsOnlyOurs(path);
}

}  // namespace

// A loaded library, shared by all channels that name the same library and entry
class UserLibrary {
 public:
  UserLibrary(Interpreter& in, std::string library, std::string entry)
      : libraries_(StateOf(in).libraries),
        library_(std::move(library)),
        entryName_(std::move(entry)) {
    std::string refused;
    handle_ = libraries_.Load(library_, [&](const std::string& path) {
      if (IsTrusted(in, path)) return true;
      refused = path;
      return false;
    });
    if (!refused.empty())
      RaiseErrorWithHint(in, Error::NotAllowed,
                         PathFromHere(refused) + ": other users may have written this library");
    if (!handle_) RaiseNoFile(in);
    entry_ = reinterpret_cast<Entry>(libraries_.Find(handle_, entryName_));
    if (!entry_) {
      libraries_.Free(handle_);
      RaiseError(in, Error::NoRecord);
    }
    Block block{.operation = Operation::kLoad};
    Call(block);
  }
  ~UserLibrary() {
    Block block{.operation = Operation::kUnload};
    Call(block);
    libraries_.Free(handle_);
  }
  UserLibrary(const UserLibrary&) = delete;

  int32_t Call(Block& block) const { return entry_(&block); }
  bool Is(std::string_view library, std::string_view entry) const {
    return EqualIgnoringCase(library, library_) && EqualIgnoringCase(entry, entryName_);
  }

 private:
  using Entry = int32_t (*)(Block*);

  Libraries& libraries_;
  const std::string library_, entryName_;
  int64_t handle_ = 0;
  Entry entry_ = nullptr;
};

namespace {

std::shared_ptr<UserLibrary> LoadUserLibrary(Interpreter& in, std::string_view library,
                                             std::string_view entry) {
  auto& loaded = StateOf(in).userLibraries;
  std::erase_if(loaded, [](const auto& one) { return one.expired(); });
  for (const auto& one : loaded)
    if (auto there = one.lock(); there->Is(library, entry)) return there;
  auto now = std::make_shared<UserLibrary>(in, std::string(library), std::string(entry));
  loaded.push_back(now);
  return now;
}

class UserLibraryChannel : public Channel {
 public:
  UserLibraryChannel(Interpreter& i, Opening& opening) : Channel(i, kUserLibraryKind) {
    std::string_view name = std::string_view(opening.path).substr(std::strlen("[dll:"));
    const size_t close = name.find(']');
    if (close == name.npos) Refuse(Error::FileName);
    const std::string options(name.substr(close + 1));
    name = name.substr(0, close);
    const size_t split = name.find(';');
    std::string_view entry = split == name.npos ? "" : name.substr(split + 1);
    if (split == 0 || name.empty()) Refuse(Error::FileName);
    library_ = LoadUserLibrary(in, name.substr(0, split), entry.empty() ? "Entry" : entry);

    Block block{.operation = Operation::kOpen};
    block.options = options.c_str();
    block.length = static_cast<int32_t>(options.size());
    if (!opening.options.empty()) {
      block.data = opening.options.c_str();
      block.dataLength = static_cast<int32_t>(opening.options.size());
    }
    if (int32_t answer = library_->Call(block); answer != kDone) RaiseError(in, answer);
    handle_ = block.channel;
    usualLength_ = block.dataLength;
    highestKey = block.number & 0xFF;
    const int size = std::max<int>(block.length, opening.request.size);
    recordSize = bufferSize = size > 0 ? size : kDefaultBuffer;
    buffer_.resize(static_cast<size_t>(recordSize));
  }

  Answer Read(const Request& request, std::string_view& record) override {
    const bool inOrder = request.by == RecordBy::kOrder;
    if (inOrder && given_.HasNext()) {
      last_ = given_.Next();
      record = last_;
      return Answer::kDone;
    }
    const bool extract = request.statement == Token::Extract;
    Block block = Prepare(request, extract ? Operation::kExtract : Operation::kRead);
    block.length = bufferSize;
    Answer answer = Call(block);
    if (answer != Answer::kDone) return answer;
    record = Checked(buffer_.data(), block.length, buffer_.size());
    if (inOrder) {
      given_.NewCame();
      last_ = record;
    } else {
      given_.Forget([](const std::string&) { return true; });  // the next one comes after this one
    }
    return answer;
  }

  void MarkPosition() override { given_.MarkPosition(); }
  PositionRestorer SavePosition(bool) override {
    return given_.SavePosition(given_.HasCome() ? std::optional(last_) : std::nullopt);
  }

  Answer Write(const Request& request, std::string_view record) override {
    if (record.size() > buffer_.size()) Refuse(Error::Refused);
    std::copy(record.begin(), record.end(), buffer_.begin());
    Block block =
        Prepare(request, request.branch.missing ? Operation::kWriteNew : Operation::kWrite);
    block.length = static_cast<int32_t>(record.size());
    return Call(block);
  }

  Answer Remove(const Request& request) override {
    Block block = Prepare(request, Operation::kRemove);
    return Call(block);
  }

  // The position is sent with the next operation.
  Answer MoveToKey(const Request&) override { return Answer::kDone; }
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override {
    constexpr Operation kOperations[] = {Operation::kCurrentKey,  Operation::kNextKey,
                                         Operation::kPreviousKey, Operation::kFirstKey,
                                         Operation::kLastKey,     Operation::kStepKey};
    key_.resize(kKeyRoom);
    Block block = Prepare(request, kOperations[static_cast<int>(which)]);
    if (request.by != RecordBy::kKey) block.data = key_.data();
    Answer answer = Call(block);
    if (answer == Answer::kDone)
      key = Checked(block.data, block.dataLength,
                    block.data == key_.data() ? key_.size() : kTextLimit);
    return answer;
  }

  Answer Index(const Request& request, vlt::Number& index) override {
    return NumberOf(request, Operation::kIndex, index);
  }
  Answer RecordNumber(const Request& request, vlt::Number& number) override {
    return NumberOf(request, Operation::kRecordNumber, number);
  }

  void Purge(const Request& request) override { Do(request, Operation::kPurge); }
  bool TryLockExclusive() override {
    Do(CurrentRequest(in), Operation::kLock);
    return true;
  }
  void UnlockExclusive() override { Do(CurrentRequest(in), Operation::kUnlock); }

  void Close() override {
    Block block{.channel = handle_, .operation = Operation::kClose};
    library_->Call(block);
    library_.reset();
  }

 private:
  Block Prepare(const Request& request, Operation operation) {
    if (request.keyNumber >= 0) defaultKey = request.keyNumber;
    Block block{.channel = handle_, .operation = operation};
    block.dataLength = usualLength_;
    block.data = buffer_.data();
    block.number = defaultKey;
    block.keyNumber = request.keyNumber;
    switch (request.by) {
      case RecordBy::kOrder:
        break;
      case RecordBy::kKey:
        block.position = 1;
        block.data = request.key.data();
        block.dataLength = static_cast<int32_t>(request.key.size());
        break;
      case RecordBy::kIndex:
      case RecordBy::kNumber:
        block.position = request.by == RecordBy::kIndex ? 2 : 3;
        block.number = static_cast<int32_t>(request.index);
        break;
    }
    return block;
  }

  Answer Call(Block& block) {
    const int32_t answer = library_->Call(block);
    if (answer == kDone) return Answer::kDone;
    if (answer == static_cast<int>(Error::NoRecord)) return Answer::kNoRecord;
    if (answer == static_cast<int>(Error::EndOfFile)) return Answer::kEnd;
    RaiseError(in, answer);
  }

  Answer NumberOf(const Request& request, Operation operation, vlt::Number& number) {
    Block block = Prepare(request, operation);
    Answer answer = Call(block);
    number = block.number;
    return answer;
  }

  // Raises the answers for which an operation has no branch.
  void Do(const Request& request, Operation operation) {
    Block block = Prepare(request, operation);
    const Answer answer = Call(block);
    if (answer == Answer::kEnd) Refuse(Error::EndOfFile);
    if (answer == Answer::kNoRecord) Refuse(Error::NoRecord);
  }

  // Checks a length that the library has returned. Raises Error::Length if it can't be true.
  std::string_view Checked(const char* data, int32_t length, size_t room) {
    if (length < 0 || static_cast<size_t>(length) > room || (!data && length))
      Refuse(Error::Length);
    return {data, static_cast<size_t>(length)};
  }

  std::shared_ptr<UserLibrary> library_;
  int32_t handle_ = 0;
  int32_t usualLength_ = 0;
  std::string buffer_, key_;
  ReplayBuffer<std::string> given_;
  std::string last_;  // of these
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<UserLibraryChannel>(in, opening);
}

}  // namespace

constinit const ChannelKind kUserLibraryKind = {.names = {"[dll:"},
                                                .open = Open,
                                                .code = {0, 0, 'l'},
                                                .hasKeys = true,
                                                .isForwardOnly = true,
                                                .countsRecords = true,
                                                .takesRecordSize = true,
                                                .unlocksAnyTime = true};

}  // namespace vlt
