/*
 * Rebuilds plain lines from printed text and cursor moves. Text collects in line_ at index at_,
 * EndPart converts it to UTF-8 in ready_, and SendLines hands that to output_. Show also sends an
 * unfinished line, which lineBegun_ then records.
 */
#include "terminal/stream_view.h"

#include <algorithm>
#include <utility>

#include "base/encoding.h"

namespace vlt {

namespace {
constexpr size_t kEnough = 16 * 1024;
}

void StreamView::Printed(std::string_view characters) {
  if (line_.size() < at_) line_.resize(at_, ' ');
  line_.replace(at_, characters.size(), characters);
  at_ += characters.size();
}

void StreamView::MovedAlong(int from, int to) {
  size_t back = from > to ? static_cast<size_t>(from - to) : 0;
  if (back > at_) {
    // Part of the line was already written, so the line begins again and overwrites it.
    EndPart();
    isOver_ = true;
    at_ = static_cast<size_t>(to);
  } else {
    at_ = from > to ? at_ - back : at_ + static_cast<size_t>(to - from);
  }
  if (line_.size() < at_) line_.resize(at_, ' ');
}

void StreamView::MovedAway(int column) {
  if (!line_.empty() || lineBegun_) EndedLine();
  at_ = static_cast<size_t>(column);
}

void StreamView::EndPart() {
  if (!line_.empty() && std::exchange(isOver_, false)) ready_ += '\r';
  ready_ += ToUtf8(line_);
  line_.clear();
}

void StreamView::EndedLine() {
  EndPart();
  ready_ += '\n';
  isOver_ = false;
  at_ = 0;
  lineBegun_ = false;
  if (ready_.size() >= kEnough) SendLines();
}

void StreamView::Show(Screen&) {
  lineBegun_ |= !line_.empty();
  // Must precede EndPart, which empties line_: at_ counts from the start of line_. After "Name:"
  // is sent, at_ drops from 5 to 0, so the next text follows without padding.
  at_ -= std::min(at_, line_.size());
  EndPart();
  SendLines();
}

void StreamView::SendLines() {
  if (!ready_.empty()) output_(ready_);
  ready_.clear();
}

}  // namespace vlt
