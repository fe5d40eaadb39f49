// An interpreter with its terminal: start-up, the prompt, and what a person gets to see of errors.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/interpreter.h"
#include "host/program_listing.h"
#include "host/prompt.h"
#include "host/terminal/terminal.h"
#include "platform/wait.h"

namespace vlt {

// What the command line says: [-XY[=value]] ... program ... [-ARG arguments of the program]
struct StartOptions {
  std::string program;
  std::vector<std::string> arguments;  // of the program
  std::string folder;                  // -DR=
  std::string terminalId;              // -ID=
  struct Parameter {
    char first, second;
    int value;
  };
  std::vector<Parameter> parameters;
};
StartOptions ReadCommandLine(const std::vector<std::string>& words);

class Session {
 public:
  explicit Session(const std::vector<std::string>& words);

  int Run();  // until the interpreter ends; gives the exit code

 private:
  class Port;

  bool LoadLibrary();
  void RunStartProgram();
  void RunPrompt();
  const Step* Stopped(const Step* next);
  void ShowError(const std::string& text);
  void ReportError(int error);

  StartOptions options_;
  WaitPoint wait_;
  std::unique_ptr<Terminal> terminal_;
  Interpreter in_;
  Prompt prompt_;
  ProgramListing listing_;
};

}  // namespace vlt
