/*
 * Keeps the list of a folder, the selected entry and the typed name in step, and turns them into a
 * path. Changes of folder or filter go through Enter, which reads the list anew and selects its
 * first entry. Typing searches the list, while moving the selection clears the typed text, so
 * Wanted can tell which of the two counts. Choose then returns a path, or nothing if the choice
 * led into another folder or was refused.
 */
#include "terminal/file_dialog.h"

#include <algorithm>
#include <utility>

#include "base/pattern.h"
#include "base/text.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "terminal/dialogs.h"

namespace vlt {
namespace {

// Returns true if the name matches one of the patterns in a filter such as "Texts (*.txt *.csv)".
bool Fits(std::string_view name, std::string_view filter) {
  const size_t open = filter.rfind('(');
  // Without a parenthesis, the whole filter is the list of patterns, as in "*.txt;*.csv".
  std::string_view patterns = filter.substr(open == filter.npos ? 0 : open + 1);
  if (patterns.ends_with(')')) patterns.remove_suffix(1);
  while (!patterns.empty()) {
    const size_t end = std::min(patterns.find_first_of(" ;"), patterns.size());
    const std::string_view text = patterns.substr(0, end);
    Pattern pattern;
    pattern.Compile(text, PatternSyntax::kWildcards);
    // "*.*" must also accept names without a dot, such as "Makefile".
    if (text == "*.*" || pattern.Search(name)) return true;
    patterns.remove_prefix(std::min(end + 1, patterns.size()));
  }
  return false;
}

std::string Joined(std::string_view folder, std::string_view name) {
  if (name.starts_with('/')) return std::string(name);
  return std::string(folder) + (folder.ends_with('/') ? "" : "/") + std::string(name);
}

std::vector<FolderEntry> Entries(const std::string& folder, const ui::FileQuestion& question,
                                 std::string_view filter) {
  std::vector<FolderEntry> entries;
  for (FolderEntry& entry : ListFolder(folder)) {
    const bool hidden = entry.name.starts_with('.') && entry.name != "..";
    const bool wanted = entry.isFolder || (question.kind != ui::FileQuestion::kFolder &&
                                           (filter.empty() || Fits(entry.name, filter)));
    if (!hidden && wanted) entries.push_back(std::move(entry));
  }
  std::stable_partition(entries.begin(), entries.end(),
                        [](const FolderEntry& e) { return e.isFolder; });
  // Lets the user choose the displayed folder itself.
  if (question.kind == ui::FileQuestion::kFolder)
    entries.insert(entries.begin(), {.name = ".", .isFolder = true});
  return entries;
}

std::string Parent(std::string_view folder) {
  const size_t slash = folder.rfind('/');
  // "/usr/lib" gives "/usr", and "/usr" gives "/", as does a text without a slash.
  return slash == 0 || slash == folder.npos ? "/" : std::string(folder.substr(0, slash));
}

}  // namespace

FileDialog::FileDialog(const ui::FileQuestion& question)
    : question_(question),
      filters_(question.filters),
      folder_(question.folder.empty() ? CurrentFolder() : question.folder),
      typed_(question.name) {
  // An empty filter stands for no filtering. The list needs at least one element, because Enter
  // reads the first and NextFilter rotates past it.
  if (filters_.empty()) filters_.emplace_back();
  Enter(folder_, typed_);
}

std::string_view FileDialog::OtherFilter() const {
  return filters_.size() > 1 ? std::string_view(filters_[1]) : "";
}

// Stays in the current folder if the new one can't be read.
void FileDialog::Enter(std::string folder, std::string name) {
  try {
    // Reading comes first because it can throw: until it succeeds, no member has changed, so list,
    // folder and selection still match.
    entries_ = Entries(folder, question_, filters_.front());
    folder_ = std::move(folder);
    typed_ = std::move(name);
    at_ = 0;
  } catch (const OsError&) {
  }
}

void FileDialog::Go(int by) {
  const int last = std::max(static_cast<int>(entries_.size()) - 1, 0);
  // In an empty list the index stays 0, and Marked returns null.
  at_ = static_cast<size_t>(std::clamp(static_cast<int>(at_) + by, 0, last));
  typed_.clear();
}

void FileDialog::NextFilter() {
  std::rotate(filters_.begin(), filters_.begin() + 1, filters_.end());
  Enter(folder_, typed_);
}

void FileDialog::GoUp() {
  // Parent only cuts the text, so a relative folder such as "." needs its full path first.
  Enter(Parent(FullPath(folder_)));
}

void FileDialog::GoInto() {
  if (Marked() && Marked()->isFolder) Enter(Joined(folder_, Marked()->name));
}

void FileDialog::Type(char c) {
  typed_ += c;
  const auto found = std::ranges::find_if(entries_, [this](const FolderEntry& entry) {
    return BeginsIgnoringCase(entry.name, typed_);
  });
  if (found != entries_.end()) at_ = static_cast<size_t>(found - entries_.begin());
}

void FileDialog::TakeBack() {
  if (!typed_.empty()) typed_.pop_back();
}

// The beginning of a name means the selected file, unless a new name is allowed.
std::string FileDialog::Wanted() const {
  const std::string marked = Marked() ? Marked()->name : "";
  if (typed_.empty()) return marked;
  const bool mayBeNew = question_.kind == ui::FileQuestion::kSave || question_.mayBeNew;
  // With "readme.txt" selected, typing "re" means "readme.txt", unless the folder has an entry
  // named "re".
  const bool isBeginning =
      !mayBeNew && BeginsIgnoringCase(marked, typed_) && !FindFile(Joined(folder_, typed_));
  return isBeginning ? marked : typed_;
}

std::string FileDialog::Choose() {
  const std::string wanted = Wanted();
  if (wanted == ".") return folder_;
  if (wanted == "..") return GoUp(), "";
  const std::string named = Joined(folder_, wanted);
  const bool saves = question_.kind == ui::FileQuestion::kSave;
  // The extension is added before the lookup, so saving "report" with the extension "txt" checks
  // "report.txt".
  const std::string path = saves ? WithExtension(named, question_.extension) : named;
  const std::optional<FileInfo> found = FindFile(path);
  const bool isFolder = found && found->kind == FileKind::kFolder;
  const bool wantsFolder = question_.kind == ui::FileQuestion::kFolder;
  if (isFolder && !wantsFolder) return Enter(path), "";
  // A file is refused where a folder is wanted. A path that doesn't exist is returned all the
  // same; Dialogs::MayTake can refuse it.
  return found && isFolder != wantsFolder ? "" : path;
}

}  // namespace vlt
