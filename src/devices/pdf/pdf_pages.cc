/*
 * Opens a page at the first call that needs one, and closes it in EndPage or Finish. StartPage and
 * EndPage can be repeated without harm, because isOpen_ remembers the state. Set collects a tree
 * of bookmarks that refer to pages by number, and Finish hands the tree to the document after the
 * last page is closed.
 */
#include "devices/pdf/pdf_pages.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "drawing/palette.h"

namespace vlt {

PdfPages::PdfPages(Interpreter& in, std::unique_ptr<PdfDocument> document,
                   const PdfOptions& options, const PdfRules& rules)
    : in_(in), document_(std::move(document)), options_(options), rules_(rules) {}

void PdfPages::StartPage() {
  if (std::exchange(isOpen_, true)) return;
  ++pages_;
  document_->BeginPage();
}

void PdfPages::EndPage() {
  if (std::exchange(isOpen_, false)) document_->EndPage();
}

void PdfPages::Finish() {
  EndPage();
  document_->Finish(bookmarks_);
}

Size PdfPages::PageSize() const {
  return {options_.width - options_.left - options_.right,
          options_.height - options_.top - options_.bottom};
}

// The value of a bookmark is a path of titles, separated by control characters.
void PdfPages::Set(std::string_view name, std::string_view value, const PageState& state) {
  if (!EqualIgnoringCase(name, "BOOKMARK") || value.empty()) return;
  // Gives the bookmark a page to point to, as pages_ is 0 before the first one.
  StartPage();
  std::vector<Bookmark>* level = &bookmarks_;
  Bookmark* mark = nullptr;
  while (!value.empty()) {
    const auto end =
        std::ranges::find_if(value, [](char c) { return static_cast<uint8_t>(c) < ' '; });
    const std::string title(value.begin(), end);
    value.remove_prefix(std::min(title.size() + 1, value.size()));
    auto found = std::ranges::find(*level, title, &Bookmark::title);
    if (found == level->end()) found = level->insert(found, Bookmark{.title = title});
    // Taken after the insertion, which may move the other bookmarks of this level.
    mark = &*found;
    level = &mark->inside;
  }
  // Only the last title of the path gets a place; repeating a path moves its bookmark.
  mark->page = pages_;
  mark->place = Corner(state.pen);
  mark->colour = state.palette.At(state.look.foreground());
  mark->look = static_cast<int>(state.look.word >> 1 & 3);
}

}  // namespace vlt
