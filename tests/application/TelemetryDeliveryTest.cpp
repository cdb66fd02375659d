// What the program tells its maker, followed through the real transports to a local server.
#include <gmock/gmock.h>
#include <httplib.h>
#include <spdlog/spdlog.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include <condition_variable>
#include <thread>
#include <tuple>

#include "HomeFolder.h"
#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "logging/Log.h"
#include "telemetry/AnalyticsSystem.h"
#include "telemetry/SentryReporter.h"
#include "world/World.h"
#include "world/systems/TaskSystem.h"

namespace application {
namespace {

using testing::HasSubstr;

// Accepts POST requests on a free local port and keeps their paths and bodies. They arrive on the
// server's threads, so received_ is guarded by mutex_. The order of the members counts: address_
// is made from server_, and thread_ comes last so that it is joined before the others are
// destroyed.
class Server {
 public:
  Server() : address_("127.0.0.1:" + std::to_string(server_.bind_to_any_port("127.0.0.1"))) {
    server_.Post(".*", [this](const httplib::Request& request, httplib::Response&) {
      const std::lock_guard lock(mutex_);
      received_.push_back(request.path + "\n" + request.body);
      arrived_.notify_all();
    });
    // The port is already bound, so the address is valid by now. The loop below makes sure that
    // the server listens before the destructor can stop it.
    thread_ = std::jthread([this] { server_.listen_after_bind(); });
    while (!server_.is_running()) std::this_thread::yield();
  }
  ~Server() { server_.stop(); }

  const std::string& GetAddress() const { return address_; }

  // Its path and its body.
  std::string WaitForRequest() {
    std::unique_lock lock(mutex_);
    // A request that came before the call counts too. After 60 seconds without one the result is
    // empty, and the caller's check fails.
    return arrived_.wait_for(lock, std::chrono::seconds(60), [this] { return !received_.empty(); }) ? received_[0] : "";
  }

 private:
  httplib::Server server_;
  std::string address_;
  std::mutex mutex_;
  std::condition_variable arrived_;
  std::vector<std::string> received_;
  std::jthread thread_;
};

// The depth grows from 0, so the stack runs out long before the condition holds. The volatile
// array takes 1 KiB per call, and the addition after the call keeps it from becoming a loop.
[[gnu::noinline]] int Recurse(int depth) {
  volatile char frame[1024] = {};
  return depth < 0 ? 0 : Recurse(depth + 1) + frame[0];
}

void StartLog() { Log::Init(config::AppGlobals::GetLogFilePath(), false, false); }

TEST(TelemetryDelivery, AStackOverflowInATaskIsReportedAtTheNextStartWithTheLogOfItsRun) {
  const HomeFolder home;
  const auto start = [] {
    return std::make_unique<SentryReporter>(
        config::HostAppDescriptor(config::HostAppDescriptor::Type::kStandalone, "", ""),
        config::AppGlobals::GetVersionNumber(), config::AppGlobals::GetAppDataFolder());
  };
  // These keep the processes in step: the child sends a byte once its reporter runs, then blocks
  // in read until the test closes its end.
  int sockets[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, sockets), 0);
  const auto& [in_child, in_test] = sockets;
  char byte = 0;
  // The fork comes before the server is made, as a child process gets no copy of other threads.
  const pid_t child = fork();
  if (child == 0) {
    close(in_test);
    StartLog();
    spdlog::info("The run that won't end well.");
    const auto reporter = start();
    std::ignore = write(in_child, &byte, 1);
    std::ignore = read(in_child, &byte, 1);
    world::TaskSystem tasks(1);
    tasks.SubmitTask({.name = "Bottomless", .work = [] { Recurse(0); }});
    tasks.WaitForAll();
    // Reached only if the overflow didn't end the process. It leaves without running destructors,
    // so the child can't clean up what the test still uses.
    _exit(0);
  }
  // With this copy open, the read below would wait forever if the child died before sending.
  close(in_child);
  ASSERT_EQ(read(in_test, &byte, 1), 1);
  // Five other runs open and close their logs while the first one waits, so its log is no longer
  // the newest when it crashes. They have ended before in_test is closed, since a copy held by one
  // would keep the child waiting.
  for (int i = 0; i < 5; ++i) {
    const pid_t other_run = fork();
    if (other_run == 0) {
      StartLog();
      Log::Shutdown();
      _exit(0);
    }
    waitpid(other_run, nullptr, 0);
  }
  close(in_test);
  waitpid(child, nullptr, 0);

  Server server;
  // The child ended before this server existed, so the report must come from the reporter started
  // here. The 7 returns in the path as /api/7/envelope/.
  setenv("LUMENTIDE_CRASH_DSN", ("http://key@" + server.GetAddress() + "/7").c_str(), true);
  const auto reporter = start();
  unsetenv("LUMENTIDE_CRASH_DSN");

  EXPECT_THAT(server.WaitForRequest(), testing::AllOf(HasSubstr("/api/7/envelope/"), HasSubstr("SIGSEGV"),
                                                      HasSubstr("The run that won't end well.")));
}

TEST(TelemetryDelivery, TheStartOfASessionReachesTheService) {
  const HomeFolder home;
  Server server;
  setenv("LUMENTIDE_SERVICE_URL", ("http://" + server.GetAddress()).c_str(), true);
  setenv("LUMENTIDE_SERVICE_KEY", "key", true);
  world::World world;
  world.ctx().emplace<config::AppSettings>().enable_anonymous_usage_data = true;

  AnalyticsSystem analytics(nullptr, std::chrono::steady_clock::now, false);
  analytics.OnInit(world);
  analytics.OnUpdate(world);

  // Waiting before OnDestroy shows that the request comes from the start of the session and not
  // from its end.
  EXPECT_THAT(server.WaitForRequest(), HasSubstr("session_id"));
  analytics.OnDestroy(world);
  unsetenv("LUMENTIDE_SERVICE_URL");
  unsetenv("LUMENTIDE_SERVICE_KEY");
}

}  // namespace
}  // namespace application
