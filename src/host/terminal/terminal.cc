// A first terminal: plain lines on standard output, input by lines from standard input.
#include "host/terminal/terminal.h"

#include <cstdio>
#include <deque>
#include <iostream>

#include "base/error.h"

namespace vlt {

namespace {
constexpr int kColumns = 80, kLines = 25;
}

struct Terminal::Parts {
  struct Ahead {
    std::string text;
    int code;
  };
  std::string pending;     // printed and not yet written
  std::string lineOutput;  // the line being printed; the cursor may stand inside it
  size_t column = 0;
  int line = 0;
  std::string escape;  // an unfinished sequence
  std::deque<Ahead> ahead;

  void Put(char c) {
    if (column < lineOutput.size()) {
      lineOutput[column] = c;
    } else {
      lineOutput.resize(column, ' ');
      lineOutput += c;
    }
    ++column;
  }
  void EndLine() {
    pending += lineOutput;
    pending += '\n';
    lineOutput.clear();
    column = 0;
    if (line < kLines - 1) ++line;
  }
  // True when the sequence is complete (and has been carried out).
  bool Escape(Terminal& terminal) {
    if (escape.size() < 3) return false;
    if (escape[1] == '@') {
      size_t need = escape[2] == '2' ? 5 : 4;
      if (escape.size() < need) return false;
      int at = static_cast<uint8_t>(escape[3]);
      if (need == 5)
        terminal.MoveTo(at, static_cast<uint8_t>(escape[4]));
      else
        terminal.MoveToColumn(at);
      return true;
    }
    if (escape[1] == 'm' && escape[2] == 'n')
      return escape.size() >= 5 &&
             escape.size() >= 5 + static_cast<size_t>(static_cast<uint8_t>(escape[4]));
    terminal.Mnemonic(static_cast<uint16_t>(static_cast<uint8_t>(escape[1]) << 8 |
                                            static_cast<uint8_t>(escape[2])));
    return true;
  }
};

Terminal::Terminal(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {}
Terminal::~Terminal() {
  Flush();
}

std::unique_ptr<Terminal> Terminal::OpenStandard() {
  return std::unique_ptr<Terminal>(new Terminal(std::make_unique<Parts>()));
}

Terminal::Kind Terminal::kind() const {
  return Kind::kStream;
}

void Terminal::Write(std::string_view bytes) {
  Parts& p = *parts_;
  for (char c : bytes) {
    if (!p.escape.empty()) {
      p.escape += c;
      if (p.Escape(*this)) p.escape.clear();
    } else if (c == '\x1b') {
      p.escape = c;
    } else if (c == '\n') {
      p.EndLine();
    } else if (c == '\r') {
      p.column = 0;
    } else {
      p.Put(c);
    }
  }
  if (p.pending.size() > 4096) Flush();
}

void Terminal::Mnemonic(uint16_t code) {
  if (code == MnemonicCode("LF")) parts_->EndLine();
  if (code == MnemonicCode("CR")) parts_->column = 0;
}

void Terminal::MoveTo(int column, int line) {
  if (column < 0 || column >= kColumns || line < 0 || line >= kLines) Fail(Error::Position);
  if (line != parts_->line && !parts_->lineOutput.empty()) parts_->EndLine();
  parts_->line = line;
  parts_->column = static_cast<size_t>(column);
}

void Terminal::MoveToColumn(int column) {
  MoveTo(column, parts_->line);
}

int Terminal::column() const {
  return static_cast<int>(parts_->column);
}
int Terminal::line() const {
  return parts_->line;
}
int Terminal::columns() const {
  return kColumns;
}
int Terminal::lines() const {
  return kLines;
}

LineInput Terminal::ReadLine(const LineRequest& request) {
  Flush();
  LineInput input;
  if (!parts_->ahead.empty()) {
    input.text = parts_->ahead.front().text;
    input.control = parts_->ahead.front().code;
    parts_->ahead.pop_front();
    return input;
  }
  if (!std::getline(std::cin, input.text)) input.end = LineInput::End::kEndOfInput;
  if (!input.text.empty() && input.text.back() == '\r') input.text.pop_back();
  if (request.limit > 0 && input.text.size() > static_cast<size_t>(request.limit))
    input.text.resize(static_cast<size_t>(request.limit));
  return input;
}

std::optional<uint8_t> Terminal::ReadKey(int) {
  Flush();
  int c = std::cin.get();
  if (c < 0) return std::nullopt;
  return static_cast<uint8_t>(c == '\n' ? '\r' : c);
}

void Terminal::TypeAhead(std::string_view text, int code) {
  parts_->ahead.push_back({std::string(text), code});
}

void Terminal::Flush() {
  Parts& p = *parts_;
  std::fwrite(p.pending.data(), 1, p.pending.size(), stdout);
  std::fwrite(p.lineOutput.data(), 1, p.lineOutput.size(), stdout);
  std::fflush(stdout);
  p.pending.clear();
  p.lineOutput.clear();
}

bool Terminal::TakeInterrupt() {
  return false;
}
void Terminal::Suspend() {
  Flush();
}
void Terminal::Resume() {}

}  // namespace vlt
