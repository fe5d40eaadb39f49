// Folders: each read returns the next name.
#include "builtins/functions.h"
#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "core/parameter_names.h"
#include "core/program_path.h"
#include "platform/folder_handle.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr int kEntrySize = 261;

class DirectoryChannel : public Channel {
 public:
  DirectoryChannel(Interpreter& i, Links links) : Channel(i, kDirectoryKind), links_(links) {
    recordSize = bufferSize = kEntrySize;
  }

  // Returns the names that were in the folder at the first read.
  Answer Read(const Request&, std::string_view& record) override {
    if (!listed_)
      entries_ = ListFolder(links_ == Links::kRefused ? FolderHandle(path).PathOf("") : path);
    listed_ = true;
    if (next_ == entries_.size()) return Answer::kEnd;
    FolderEntry& entry = entries_[next_++];
    if (MeansOther(entry.name)) entry.name.insert(0, {'.', PathMark(in)});
    if (entry.isFolder && in.parameters[param::kMarkFolders]) entry.name += PathMark(in);
    record = entry.name;
    return Answer::kDone;
  }

  void MarkPosition() override { noted_ = next_; }
  PositionRestorer SavePosition(bool) override {
    return [this, noted = noted_] { next_ = noted; };
  }

  std::string CreationText() override { return "DIRECTORY " + QuotedName(); }
  std::optional<FileInfo> Info() const override { return FindFile(path); }

  void PutText(std::string_view) override {}
  void Mnemonic(uint16_t) override {}
  void MoveTo(int, int) override {}
  void MoveToColumn(int) override {}

 private:
  // Returns true if OPEN would take this name for a connection, a library, a port, a printer or the terminal.
  bool MeansOther(std::string_view name) const {
    return KindOfName(in, name) || MeansTerminal(in, name) || !FullPath(name).starts_with('/');
  }

  const Links links_;
  std::vector<FolderEntry> entries_;
  size_t next_ = 0, noted_ = 0;
  bool listed_ = false;
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  opening.separator = 0;  // a name may hold any other byte, and is one field
  return std::make_unique<DirectoryChannel>(in, opening.links);
}

}  // namespace

constinit const ChannelKind kDirectoryKind = {.open = Open, .code = {13, 5, 'D'}};

}  // namespace vlt
