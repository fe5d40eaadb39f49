// An open document: its elements, the current one, and new elements that are being built.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/crash_safe_file.h"
#include "vltxml/cursor.h"
#include "vltxml/new_elements.h"
#include "vltxml/parse.h"

namespace vlt::xml {

// Thrown if a new element can't be built or written.
struct BuildError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class Document {
 public:
  // Opens a file, by its name or as file:, http: or https:. Throws ParseError, also if it can't be
  // read.
  static Document Open(std::string_view name);
  static Document FromText(std::string_view text);

  const Tree& Elements() const { return parsed_.tree; }
  Index Current() const { return current_; }
  bool Go(Move move, const SearchTarget& wanted);

  // Returns the current element's children one after the other, then 0.
  Index ReadChild();
  void UnreadChild();

  // Build one element with its children and their attributes. Commit puts it into the current
  // element and into the file. All of these throw BuildError.
  void Build(std::string_view name, std::string_view value);
  void AddChild(std::string_view name, std::string_view value);
  void AddAttribute(std::string_view name, std::string_view value);
  void Commit();

  void Close();  // returns when everything is on the disk

 private:
  enum class Kind { kText, kFile, kFetched };

  Document(Kind kind, Parsed parsed, std::unique_ptr<CrashSafeFile> file = nullptr)
      : kind_(kind), parsed_(std::move(parsed)), file_(std::move(file)) {
    current_ = parsed_.root;
  }
  Index NameOfNew(std::string_view name);  // of an element or attribute
  Index AddNew(std::string_view name, std::string_view value);
  void GiveAttributes();
  void WriteNew();
  void MovePlaces(size_t end);

  Kind kind_;
  Parsed parsed_;
  std::unique_ptr<CrashSafeFile> file_;
  Index current_ = 0;
  Index lastRead_ = 0;  // of the current element's children

  Index built_ = 0;  // a new element, which has no parent until Commit
  Tree::Mark beforeBuilt_;
  Index last_ = 0;  // the new element or its last child, which gets the attributes
  std::vector<Attribute> attributes_;  // of last_
  bool hasFailed_ = false;             // true if the last Build has failed
  WrittenNames names_;
  std::string text_;     // what is written to the file
  InsertPosition spot_;  // for the next new element
  Index spotIn_ = 0;     // the parent that spot_ belongs to
};

}  // namespace vlt::xml
