#include "window/OpenLink.h"

#include <spawn.h>
#include <spdlog/spdlog.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <string_view>

namespace gui {

void OpenLink(const std::string& url) {
  const std::string_view address = url;
  if (!address.starts_with("https://") && !address.starts_with("http://")) return;

  // The address is one argument of a program, which no shell reads. `setsid --fork` returns at once.
  std::string program = "setsid";
  std::string fork = "--fork";
  std::string opener = "xdg-open";
  std::string argument = url;
  const std::array arguments{program.data(), fork.data(), opener.data(), argument.data(), static_cast<char*>(nullptr)};
  pid_t process = 0;
  const int error = posix_spawnp(&process, program.c_str(), nullptr, nullptr, arguments.data(), environ);
  if (error != 0) return spdlog::warn("Failed to open '{}' in the browser.", url);
  waitpid(process, nullptr, 0);
}

}  // namespace gui
