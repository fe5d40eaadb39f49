// Terminal of a program whose windows and keyboard are on another machine. A copy of its screen is
// kept here, so that programs get the cursor position without a round trip. Output is also sent to
// the client, which shows it.
#pragma once

#include <memory>

#include "core/interpreter.h"
#include "core/ports.h"
#include "devices/remote/client_link.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {

class RemoteView : public View, private TerminalCopy {
 public:
  RemoteView(std::shared_ptr<ClientLink> link, Size cell) : link_(std::move(link)), cell_(cell) {}

  void Show(Screen&) override;
  void Bell() override;
  bool Draw(Screen&, uint8_t, std::string_view) override { return true; }  // the client does it
  void AwaitsKey() override;
  void PromptReads(bool on) override;
  bool IsGone() const override { return link_->IsGone(); }
  void StopListening() override { link_->StopListening(); }
  void HangUp() override { link_->HangUp(); }
  bool IsAsked() const override { return link_->IsAsked(); }
  Size cell() const override { return cell_; }
  std::optional<Size> TextSize(Screen&, std::string_view text, std::string_view font,
                               int width) override;
  std::string Fonts(std::string_view query) override;
  TerminalCopy* copy() override { return this; }

  const std::shared_ptr<ClientLink>& link() const { return link_; }

 private:
  void Print(std::string_view characters) override { link_->Print(characters); }
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;
  void Cells(int column, int line, std::string_view characters) override;
  void EndInput() override;

  std::shared_ptr<ClientLink> link_;
  const Size cell_;
};

// Asks the client for its properties and creates a terminal like it.
std::unique_ptr<Terminal> OpenRemoteTerminal(WaitPoint& wait, std::unique_ptr<TerminalLine> line);

// Returns the client that shows a terminal, or that of channel 0; null if the terminal is local.
ClientLink* ClientOf(Terminal& terminal);
ClientLink* ClientOf(Interpreter& in);
// Call this after channel 0 may have become another terminal.
void NoteClient(Interpreter& in);
// Run "[rmt]..." on the client, as a statement or as a command of SHELL. Return false if the text
// doesn't begin with that, or if there is no client.
bool RunOnClient(Interpreter& in, std::string_view statement);
bool RunCommandOnClient(Interpreter& in, const HostPort::Command& command);
void TraceOnClient(Interpreter& in, std::string_view text);
// Runs a statement on the client that changes a setting, without waiting for the result.
void TellClient(Terminal& terminal, std::string_view statement);
// Resizes the terminal, and the client's windows if there is one.
void ResizeTerminal(Terminal& terminal, int columns, int lines);

}  // namespace vlt
