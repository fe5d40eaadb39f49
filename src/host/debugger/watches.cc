/*
 * Keeps a list of expressions with the lines that show their values. Refresh evaluates the
 * expressions and stores the new lines; Lines and OwnerOf read what was stored, so both reflect
 * the last refresh and evaluate nothing.
 */
#include "host/debugger/watches.h"

#include "core/command_mode.h"

namespace vlt {

void Watches::Add(std::string_view expression) {
  const std::string text(expression);
  // Until the first refresh, the line shows just the expression.
  all_.push_back(std::make_shared<Watch>(Watch{TypedExpression(text), {text}}));
}

void Watches::Remove(size_t index) {
  all_.erase(all_.begin() + static_cast<ptrdiff_t>(index));
}

// Positions count from 1 and include both ends.
static std::string Range(size_t from, size_t to) {
  return " {" + std::to_string(from) + ":" + std::to_string(to) + "}=";
}

std::vector<std::string> Watches::LinesOf(Watch& watch) {
  constexpr size_t kLongestLine = 256;
  const TypedExpression::Result now = watch.expression.Evaluate(in_);
  const std::string& source = watch.expression.source();
  if (now.state == TypedExpression::kInvalid) return {source + "=<Invalid>"};
  if (now.state == TypedExpression::kFailed) return {source + "=<Err>"};
  if (!now.isText) return {source + "=" + now.text};
  const size_t size = now.text.size(), first = static_cast<size_t>(partSize);
  if (first == 0 || size <= first) return {source + "=\"" + now.text + '"'};
  std::vector<std::string> lines = {source + Range(1, first) + '"' + now.text.substr(0, first) +
                                    '"'};
  // Only the first part has the chosen size; the others take up to 256. With partSize 50, a string
  // of 400 gives 1:50, 51:306 and 307:400.
  for (size_t at = first; at < size;) {
    const size_t part = std::min(size - at, kLongestLine);
    lines.push_back("..." + Range(at + 1, at + part) + '"' + now.text.substr(at, part) + '"');
    at += part;
  }
  return lines;
}

bool Watches::Refresh() {
  bool isChanged = false;
  const Debugging& debugging = *in_.debugging;
  // An expression that is being evaluated may be waiting.
  if (debugging.evaluates || debugging.isElsewhere) return isChanged;
  // Iterates over a copy, which keeps each watch alive even if its evaluation changes the list.
  for (const std::shared_ptr<Watch>& watch : std::vector(all_)) {
    std::vector<std::string> now = LinesOf(*watch);
    isChanged = isChanged || now != watch->lines;
    watch->lines = std::move(now);
  }
  return isChanged;
}

std::vector<std::string> Watches::Lines() const {
  std::vector<std::string> lines;
  for (const auto& watch : all_)
    lines.insert(lines.end(), watch->lines.begin(), watch->lines.end());
  return lines;
}

int Watches::OwnerOf(size_t line) const {
  for (size_t i = 0; i < all_.size(); ++i) {
    if (line < all_[i]->lines.size()) return static_cast<int>(i);
    line -= all_[i]->lines.size();
  }
  return -1;
}

std::string Watches::List() const {
  constexpr size_t kLongest = 255;
  std::string list = {'\0', static_cast<char>(partSize)};
  for (const auto& watch : all_) {
    // The length must fit in one byte, so longer expressions are cut.
    const std::string_view text = std::string_view(watch->expression.source()).substr(0, kLongest);
    list += static_cast<char>(text.size());
    list += text;
  }
  return list;
}

}  // namespace vlt
