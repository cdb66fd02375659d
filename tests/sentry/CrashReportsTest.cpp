/*
 * Lets child processes crash and checks the reports that they leave on disk and that a later start
 * sends. Crash forks, calls Start in the child and returns the signal that ended it; the parent
 * then reads the shared temporary folder, which, besides the wait status, is what reaches it from
 * the child. The transport touches no network: it records each request in `sent` and replies with
 * the status in `answer`. Both are globals, so the fixture's constructor resets them for each
 * test.
 */
#include <gmock/gmock.h>
#include <sentry.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <thread>

#include "TemporaryFolder.h"

namespace crash_test {

// In a namespace of its own and visible, so that the stack shows its name.
[[gnu::noinline]] void ReadFromNowhere() {
  // Volatile keeps the compiler from dropping the store, so that it really faults at address 0,
  // which the report has to show.
  volatile int* nowhere = nullptr;
  *nowhere = 1;
}

}  // namespace crash_test

namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// What the transport was asked to send, in this process.
struct Sent {
  std::string url, auth, body;
};
std::vector<Sent> sent;
int answer = 200;

sentry_transport_t* MakeTransport() {
  constexpr sentry_http_callbacks_t kCallbacks = {
      [] { return static_cast<void*>(nullptr); },
      [](void*, const sentry_http_request_t* request, sentry_http_response_t* response) {
        // Copied, since the request's memory belongs to the caller. The body is taken by its size,
        // as it may hold null bytes.
        sent.push_back({request->url, request->headers[1].value, std::string(request->body, request->body_size)});
        response->status = answer;
        return 1;
      },
      [](void*) {}, [](void*) {}};
  return sentry_http_transport_new(&kCallbacks);
}

class CrashReports : public testing::Test {
 protected:
  CrashReports() {
    folder_.Write("program.log", "the last line");
    sent.clear();
    answer = 200;
  }

  // The assertion leaves only this method when it fails, not the test that called it. The options
  // belong to sentry once they are passed to sentry_init, so nothing frees them here.
  void Start(const char* dsn = nullptr) const {
    sentry_options_t* options = sentry_options_new();
    sentry_options_set_dsn(options, dsn);
    sentry_options_set_database_path(options, (folder_ / "reports").c_str());
    sentry_options_set_release(options, "program@1.2.3");
    sentry_options_add_attachment(options, (folder_ / "program.log").c_str());
    sentry_options_set_transport(options, MakeTransport());
    ASSERT_EQ(sentry_init(options), 0);
  }

  // Runs something deadly in a child process and returns the signal that ended it.
  int Crash(const std::function<void()>& crash) const {
    const pid_t child = fork();
    if (child == 0) {
      close(STDERR_FILENO);
      Start();
      sentry_set_tag("host", "test");
      crash();
      // Reached only if `crash` returns. _exit skips the exit handlers that the child inherited
      // from the test program, and Crash then returns 0, which is no signal.
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
  }

  std::vector<fs::path> FindReports() const {
    std::vector<fs::path> reports;
    if (!fs::exists(folder_ / "reports")) return reports;
    for (const auto& entry : fs::directory_iterator(folder_ / "reports")) {
      // An attachment is named like its report with ".0" added, so its extension is ".0" and it
      // isn't counted.
      if (entry.path().extension() == ".crash") reports.push_back(entry.path());
    }
    return reports;
  }

  const TemporaryFolder folder_;
};

TEST_F(CrashReports, ACrashLeavesAReadableReport) {
  EXPECT_EQ(Crash(crash_test::ReadFromNowhere), SIGSEGV);

  ASSERT_EQ(FindReports().size(), 1u);
  const std::string report = ReadFile(FindReports()[0]);
  EXPECT_THAT(report, StartsWith(R"({"environment":"","release":"program@1.2.3","tags":{"host":"test"}})"));
  EXPECT_THAT(report, HasSubstr("\nSIGSEGV at 0x0\n"));
  EXPECT_THAT(report, HasSubstr(" crash_test::ReadFromNowhere + 0x"));
  EXPECT_EQ(ReadFile(FindReports()[0].string() + ".0"), "the last line");
}

TEST_F(CrashReports, AnUncaughtExceptionIsReportedWithItsMessage) {
  // An exception that leaves a thread's function calls std::terminate, which aborts; hence SIGABRT
  // and not an error from join. The line break in the message must become a blank, so that it
  // stays on one line of the report.
  EXPECT_EQ(Crash([] { std::thread([] { throw std::runtime_error("no more\npaint"); }).join(); }), SIGABRT);

  ASSERT_EQ(FindReports().size(), 1u);
  EXPECT_THAT(ReadFile(FindReports()[0]), HasSubstr("\nuncaught exception: no more paint\n"));
}

TEST_F(CrashReports, ASignalFromOutsideEndsTheProgramToo) {
  // Unlike a faulting instruction, a signal sent by kill doesn't come again when its handler
  // returns, so returning alone wouldn't end the program.
  for (const int signal : {SIGABRT, SIGSEGV}) EXPECT_EQ(Crash([signal] { kill(getpid(), signal); }), signal);
  EXPECT_EQ(FindReports().size(), 2u);
}

TEST_F(CrashReports, TheHostsOwnHandlerIsCalledAndComesBack) {
  // Forks by itself instead of using Crash, because the host's handler has to be installed before
  // Start. Exit code 42 proves that it ran.
  const auto with_host_handler = [this](bool close_first) {
    const pid_t child = fork();
    if (child == 0) {
      std::signal(SIGSEGV, [](int) { _exit(42); });
      Start();
      if (close_first) sentry_close();
      crash_test::ReadFromNowhere();
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status);
  };

  EXPECT_EQ(with_host_handler(false), 42);
  EXPECT_EQ(FindReports().size(), 1u);
  EXPECT_EQ(with_host_handler(true), 42);
  // Still one: after sentry_close the crash goes to the host's handler without a new report.
  EXPECT_EQ(FindReports().size(), 1u);
}

TEST_F(CrashReports, TheLateEndOfAnOlderRunLeavesTheNewerOneOn) {
  // Crash has called Start already, so the child sees two starts and one close before it dies, and
  // must still leave a report.
  EXPECT_EQ(Crash([this] {
              Start();
              sentry_close();
              crash_test::ReadFromNowhere();
            }),
            SIGSEGV);

  EXPECT_EQ(FindReports().size(), 1u);
}

TEST_F(CrashReports, TheNextStartSendsWhatWasLeft) {
  Crash(crash_test::ReadFromNowhere);

  // Without an address, and while the service is down, the report stays.
  Start();
  sentry_close();
  EXPECT_TRUE(sent.empty());
  answer = 503;
  Start("https://key@reports.example/7");
  sentry_close();
  EXPECT_EQ(FindReports().size(), 1u);
  answer = 200;
  // Drops the request that was answered with 503, so that the size below counts the last start
  // alone.
  sent.clear();
  Start("https://key@reports.example/7");
  sentry_close();

  EXPECT_TRUE(FindReports().empty());
  EXPECT_FALSE(fs::exists(folder_ / "reports") && !fs::is_empty(folder_ / "reports"));
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].url, "https://reports.example/api/7/envelope/");
  EXPECT_THAT(sent[0].auth, HasSubstr("sentry_key=key"));
  EXPECT_THAT(sent[0].body, HasSubstr("\nthe last line\n"));
  std::istringstream lines(sent[0].body);
  std::string line;
  // The third line is the event, after the header of the envelope and that of its first item.
  for (int i = 0; i < 3; ++i) std::getline(lines, line);
  const auto event = nlohmann::json::parse(line);
  EXPECT_EQ(event["release"], "program@1.2.3");
  EXPECT_EQ(event["exception"]["values"][0]["type"], "SIGSEGV");
  const std::string frames = event["exception"]["values"][0]["stacktrace"]["frames"].dump();
  EXPECT_THAT(frames, HasSubstr("crash_test::ReadFromNowhere"));
}

}  // namespace
