#pragma once

#include <optional>

#include "application/CommandLineOptions.h"

namespace standalone {

// What the command line asks for. Without options the program is over, with the exit code: help was printed, or the
// sentence that says what is wrong.
struct CommandLine {
  std::optional<application::CommandLineOptions> options;
  int exit_code = 0;
};

CommandLine ParseCommandLine(int argc, char** argv);

}  // namespace standalone
