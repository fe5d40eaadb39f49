// Brings many changes into a keyed file together: after a kill or a power cut all of them are there,
// or none.
//
// They are first written down here, in a file beside it. Once all of them stand there they count, and
// whatever happens while they make their way into the file itself, that way can be gone again.
//
//   0-7    "[Vltredo"; zeros once all has arrived
//   8-15   check value of all that follows
//   16-23  length of all that follows
//   24-    entries: address (8), length (4), zeros (4), bytes, zeros up to a multiple of 8
//
// The first entry is no change: it tells how the file began before. Integers are big-endian. An address
// is an offset in the file, or in one of those in which it goes on (disk_store.h).
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/file.h"

namespace vlt {

class Redo {
 public:
  // False when there is none, or can be none.
  bool Find(const File& data);
  bool Make(const File& data);
  bool IsOpen() const { return static_cast<bool>(file_); }
  void Erase(const File& data);

  void Begin(std::string_view header);
  void Add(uint64_t address, std::string_view bytes);
  // From now on the changes count. They do so after a power cut too if that is wanted.
  void Finish(bool isDurable);

  // Looks for changes that count and may not have arrived in the file, which begins with this header.
  bool Load(std::string_view header);
  bool HasChanges() const { return !changes_.empty(); }
  void Forget() { changes_.clear(); }

  // visit(address, bytes)
  template <typename Visit>
  void ForEach(Visit visit) {
    for (const Change& change : changes_) visit(change.address, BytesOf(change));
  }
  void Arrived();

  // Lays the changes over bytes of which the file has given so many. The answer is how many there are.
  size_t Patch(uint64_t address, char* bytes, size_t size, size_t given);

 private:
  struct Change {
    uint64_t address;
    uint32_t size;
    uint64_t place;  // of its bytes here
  };

  // Tells a whole record from one of which a part is missing or old.
  struct CheckValue {
    uint64_t value = 0;
    void Add(std::string_view bytes);
  };

  void Write();
  std::string_view BytesOf(const Change& change);
  bool ReadChanges(std::string_view header);

  File file_;
  std::string text_;      // not written yet
  uint64_t written_ = 0;  // where it will go
  CheckValue check_;
  std::vector<Change> changes_;  // as they stand here
  std::string read_;             // from readAt_ on
  uint64_t readAt_ = 0;
  uint64_t end_ = 0;  // of the changes that count
};

}  // namespace vlt
