#include "CrashHandler.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <memory>

#include "CrashWriter.h"

namespace sentry {
namespace {

constexpr std::array kSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr std::array kSignalNames = {"SIGSEGV", "SIGBUS", "SIGFPE", "SIGILL", "SIGABRT"};
constexpr off_t kLargestAttachment = 256 * 1024;  // the end of a log tells more than its beginning

// What a handler reads. Settings are never freed, since a crash may be looking at them; there are few.
std::atomic<const CrashSettings*> settings_in_force = nullptr;
std::array<struct sigaction, kSignals.size()> earlier_actions;
std::terminate_handler earlier_terminate = nullptr;
char exception_text[512];
std::atomic<pid_t> crashing_thread = 0;
bool is_installed = false;

void CopyAttachment(const char* from, const char* to) {
  const int source = open(from, O_RDONLY | O_CLOEXEC);
  if (source < 0) return;
  unlink(to);  // left by a fault that was survived
  const int target = open(to, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  const off_t size = lseek(source, 0, SEEK_END);
  lseek(source, size > kLargestAttachment ? size - kLargestAttachment : 0, SEEK_SET);

  char buffer[4096];
  CrashWriter writer(target);
  for (ssize_t count; target >= 0 && (count = read(source, buffer, sizeof buffer)) > 0;) {
    writer.Text(buffer, static_cast<std::size_t>(count));
  }
  close(source);
  if (target >= 0) close(target);
}

void WriteFrames(CrashWriter& writer, bool symbolize) {
  void* frames[64];
  const int count = backtrace(frames, 64);
  for (int i = 0; i < count; ++i) {
    writer.Hex(reinterpret_cast<std::uintptr_t>(frames[i]));
    Dl_info info;
    if (symbolize && dladdr(frames[i], &info) && info.dli_fname) {
      const auto distance = [&](const void* from) {
        return static_cast<std::uint64_t>(static_cast<const char*>(frames[i]) - static_cast<const char*>(from));
      };
      const char* slash = std::strrchr(info.dli_fname, '/');
      writer.Text(" ").Function(info.dli_sname ? info.dli_sname : "?").Text(" + ");
      writer.Hex(distance(info.dli_sname ? info.dli_saddr : info.dli_fbase));
      writer.Text(" in ").Text(slash ? slash + 1 : info.dli_fname);
    }
    writer.Text("\n");
  }
}

void WriteReport(const CrashSettings& settings, int signal, const void* address) {
  for (const Attachment& attachment : settings.attachments) {
    CopyAttachment(attachment.path.c_str(), attachment.copy.c_str());
  }

  const int file = open(settings.partial_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) return;
  CrashWriter writer(file);
  writer.Text(settings.scope.data(), settings.scope.size()).Text("\n");
  if (signal == SIGABRT && exception_text[0] != '\0') {
    writer.Text(exception_text);
  } else {
    for (std::size_t i = 0; i < kSignals.size(); ++i) {
      if (kSignals[i] == signal) writer.Text(kSignalNames[i]);
    }
    if (signal != SIGABRT) writer.Text(" at ").Hex(reinterpret_cast<std::uintptr_t>(address));
  }
  writer.Text("\n");
  WriteFrames(writer, settings.symbolize);
  close(file);
  rename(settings.partial_path.c_str(), settings.report_path.c_str());
}

void HandOn(int signal, siginfo_t* info, void* context) {
  std::size_t index = 0;
  while (kSignals[index] != signal) ++index;
  const struct sigaction& earlier = earlier_actions[index];
  if ((earlier.sa_flags & SA_SIGINFO) && earlier.sa_sigaction) return earlier.sa_sigaction(signal, info, context);
  if (earlier.sa_handler != SIG_DFL && earlier.sa_handler != SIG_IGN) return earlier.sa_handler(signal);

  // The process ends when this handler returns: a fault happens again, and a signal that was sent comes once more.
  struct sigaction standard {};
  standard.sa_handler = SIG_DFL;
  sigaction(signal, &standard, nullptr);
  if (info && info->si_code <= 0) raise(signal);
}

// Whether a signal came while another one was being handed on, which blocks that one. Ruby's handler ends with an
// abort, and the report is to tell of what led there.
bool IsConsequence(const void* context) {
  const auto is_blocked = [&](int signal) {
    return sigismember(&static_cast<const ucontext_t*>(context)->uc_sigmask, signal) == 1;
  };
  return context && std::ranges::any_of(kSignals, is_blocked);
}

void OnSignal(int signal, siginfo_t* info, void* context) {
  const int saved_errno = errno;
  const pid_t thread = static_cast<pid_t>(syscall(SYS_gettid));
  pid_t nobody = 0;
  const CrashSettings* settings = settings_in_force;
  if (settings && crashing_thread.compare_exchange_strong(nobody, thread)) {
    const bool is_reported = IsConsequence(context) && access(settings->report_path.c_str(), F_OK) == 0;
    if (!is_reported) WriteReport(*settings, signal, info ? info->si_addr : nullptr);
    crashing_thread = 0;
  } else if (settings && nobody != thread) {
    // Another thread is writing its report, and the process ends after that.
    for (int i = 0; i < 100 && crashing_thread != 0; ++i) usleep(50'000);
  }
  errno = saved_errno;
  HandOn(signal, info, context);
}

[[noreturn]] void OnTerminate() {
  const char* what = "uncaught exception";
  try {
    if (const auto exception = std::current_exception()) std::rethrow_exception(exception);
  } catch (const std::exception& exception) {
    std::snprintf(exception_text, sizeof exception_text, "%s: %s", what, exception.what());
  } catch (...) {
    std::snprintf(exception_text, sizeof exception_text, "%s", what);
  }
  // The report has one line for it.
  for (char* c = exception_text; *c != '\0'; ++c) {
    if (*c == '\n' || *c == '\r') *c = ' ';
  }
  if (earlier_terminate) earlier_terminate();
  std::abort();
}

void InstallHandlers() {
  // The first call loads a library, which a handler must not.
  void* frame;
  backtrace(&frame, 1);

  // An overflowing stack leaves no room for a handler.
  static char stack[64 * 1024];
  stack_t present{}, own{};
  own.ss_sp = stack;
  own.ss_size = sizeof stack;
  if (sigaltstack(nullptr, &present) == 0 && (present.ss_flags & SS_DISABLE)) sigaltstack(&own, nullptr);

  struct sigaction action {};
  action.sa_sigaction = OnSignal;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigemptyset(&action.sa_mask);
  for (std::size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &action, &earlier_actions[i]);
  earlier_terminate = std::set_terminate(OnTerminate);
}

}  // namespace

void WatchForCrashes(CrashSettings settings) {
  static auto& kept = *new std::vector<std::unique_ptr<const CrashSettings>>;  // a process can crash while it exits
  kept.push_back(std::make_unique<const CrashSettings>(std::move(settings)));
  settings_in_force = kept.back().get();
  if (!is_installed) InstallHandlers();
  is_installed = true;
}

void StopWatching() {
  settings_in_force = nullptr;
  // Somebody who came later hands on to these handlers, so they stay then, and only hand on themselves.
  for (std::size_t i = 0; i < kSignals.size(); ++i) {
    struct sigaction present {};
    sigaction(kSignals[i], nullptr, &present);
    if (present.sa_sigaction != OnSignal) return;
  }
  if (std::get_terminate() != OnTerminate) return;
  for (std::size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &earlier_actions[i], nullptr);
  std::set_terminate(earlier_terminate);
  is_installed = false;
}

}  // namespace sentry
