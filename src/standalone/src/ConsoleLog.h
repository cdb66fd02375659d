#pragma once

namespace standalone {

// The log as long as the program runs: all of it in its file, and what the user should know on standard error.
class ConsoleLog {
 public:
  ConsoleLog();
  ~ConsoleLog();
  ConsoleLog(const ConsoleLog&) = delete;
  ConsoleLog& operator=(const ConsoleLog&) = delete;
};

}  // namespace standalone
