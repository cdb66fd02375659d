#include "window/OpenLink.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <string_view>
#include <utility>
#include <vector>

namespace gui {
namespace {

using Clock = std::chrono::steady_clock;

// The program that starts the browser. Some run for as long as the browser does.
struct Opener {
  pid_t process = 0;
  std::string url;
  Clock::time_point start;
};

std::vector<Opener> openers;
std::optional<std::string> unopened;

// Returns whether it has ended.
bool Check(const Opener& opener) {
  constexpr std::chrono::seconds kLongestFailure{10};  // what ends with an error later is the browser itself
  int status = 0;
  const pid_t ended = waitpid(opener.process, &status, WNOHANG);
  if (ended == opener.process && status != 0 && Clock::now() - opener.start < kLongestFailure) unopened = opener.url;
  return ended != 0;
}

}  // namespace

void OpenLink(const std::string& url) {
  const std::string_view address = url;
  if (!address.starts_with("https://") && !address.starts_with("http://")) return;

  // The address is one argument of a program, which no shell reads. In a session of its own the browser outlives us.
  std::string program = "xdg-open";
  std::string argument = url;
  const std::array arguments{program.data(), argument.data(), static_cast<char*>(nullptr)};
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
  pid_t process = 0;
  if (posix_spawnp(&process, program.c_str(), nullptr, &attributes, arguments.data(), environ) == 0) {
    openers.push_back({process, url, Clock::now()});
  } else {
    unopened = url;
  }
  posix_spawnattr_destroy(&attributes);
}

std::optional<std::string> TakeUnopenedLink() {
  std::erase_if(openers, Check);
  return std::exchange(unopened, std::nullopt);
}

}  // namespace gui
