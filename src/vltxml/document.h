// An open document: its elements, the one that programs stand on, and new elements on their way into it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/amended_file.h"
#include "vltxml/cursor.h"
#include "vltxml/new_elements.h"
#include "vltxml/parse.h"

namespace vlt::xml {

// What the building of elements says when it fails.
struct BuildError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class Document {
 public:
  // A file, by its name or as file:, http: or https:. ParseError when it can't be read, too.
  static Document Open(std::string_view name);
  static Document FromText(std::string_view text);

  const Tree& Elements() const { return parsed_.tree; }
  Index Current() const { return current_; }
  bool Go(Move move, const Wanted& wanted);

  // The current element's children one after the other; 0 behind the last.
  Index ReadChild();
  void UnreadChild();

  // One element with its children and their attributes, until Commit puts it into the current one and
  // into the file. All of them throw BuildError.
  void Build(std::string_view name, std::string_view value);
  void AddChild(std::string_view name, std::string_view value);
  void AddAttribute(std::string_view name, std::string_view value);
  void Commit();

  void Close();  // returns when the disk has it all

 private:
  enum class Kind { kText, kFile, kFetched };

  Document(Kind kind, Parsed parsed, std::unique_ptr<AmendedFile> file = nullptr)
      : kind_(kind), parsed_(std::move(parsed)), file_(std::move(file)) {
    current_ = parsed_.root;
  }
  Index NameOfNew(std::string_view name);  // element or attribute
  Index AddNew(std::string_view name, std::string_view value);
  void GiveAttributes();
  void WriteNew();
  void MovePlaces(size_t end);

  Kind kind_;
  Parsed parsed_;
  std::unique_ptr<AmendedFile> file_;
  Index current_ = 0;
  Index lastRead_ = 0;  // of the current element's children

  Index built_ = 0;  // a new element, which is nobody's child until Commit
  Tree::Mark beforeBuilt_;
  Index last_ = 0;                     // it or its last child, to which attributes go
  std::vector<Attribute> attributes_;  // its own
  bool hasFailed_ = false;             // the last Build
  WrittenNames names_;
  std::string text_;  // what the file gets
  Spot spot_;         // for the next one
  Index spotIn_ = 0;  // the parent to whom it belongs
};

}  // namespace vlt::xml
