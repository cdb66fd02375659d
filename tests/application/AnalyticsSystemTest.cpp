/*
 * Runs an AnalyticsSystem against a recording sender and a clock that moves only when a test says
 * so, and checks which events go out and with what in them. Consent and device lists reach the
 * system through the world's context, time through the clock function. The sender may block while
 * the system's own calls still return, so sending goes on beside the test, and the tests wait for
 * an event before they take a step that depends on it.
 */
#include "telemetry/AnalyticsSystem.h"

#include <gmock/gmock.h>

#include <condition_variable>
#include <mutex>
#include <nlohmann/json.hpp>

#include "config/AppSettings.h"
#include "world/World.h"
#include "world/rendering/AvailableRenderDevices.h"

namespace application {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

// A web service that keeps what it is told, and can be made to hang.
class Service {
 public:
  AnalyticsSystem::SendEvent GetSender() {
    return [this](const std::string& name, const std::string& body, std::chrono::milliseconds) {
      std::unique_lock lock(mutex_);
      // The event is recorded before the wait below, so a test can see one whose sending has not
      // yet returned. The wait gives up the mutex, which lets SetHanging() and WaitForEvents() in
      // meanwhile.
      bodies_.push_back(nlohmann::json::parse(body));
      names_.push_back(name);
      changed_.notify_all();
      changed_.wait(lock, [this] { return !hangs_; });
      return true;
    };
  }

  void WaitForEvents(std::size_t count) {
    std::unique_lock lock(mutex_);
    // After ten seconds this returns without a failure of its own; the expectations that follow
    // then miss the event.
    changed_.wait_for(lock, 10s, [&] { return names_.size() >= count; });
  }

  void SetHanging(bool hangs) {
    const std::lock_guard lock(mutex_);
    hangs_ = hangs;
    changed_.notify_all();
  }

  std::vector<std::string> GetNames() {
    const std::lock_guard lock(mutex_);
    return names_;
  }
  nlohmann::json GetBody(std::size_t index) {
    const std::lock_guard lock(mutex_);
    return bodies_.at(index);
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  bool hangs_ = false;
  std::vector<std::string> names_;
  std::vector<nlohmann::json> bodies_;
};

class Analytics : public testing::Test {
 protected:
  Analytics() { Allow(true); }

  // Also called when the settings are already there, so the flag is set on the stored object and
  // not passed to emplace.
  void Allow(bool allowed) {
    world_.ctx().emplace<config::AppSettings>();
    world_.ctx().get<config::AppSettings>().enable_anonymous_usage_data = allowed;
  }

  void RunFrameAfter(std::chrono::seconds time) {
    now_ += time;
    system_.OnUpdate(world_);
  }

  world::World world_;
  Service service_;
  std::chrono::steady_clock::time_point now_;
  // Declared last because its two functions use service_ and now_: it is built after them and
  // destroyed before them.
  AnalyticsSystem system_{service_.GetSender(), [this] { return now_; }, false};
};

TEST_F(Analytics, TellsOfTheStartTheMinutesAndTheEnd) {
  system_.OnInit(world_);
  service_.WaitForEvents(1);
  // 59 seconds bring no heartbeat; the next second makes 60, and that is the time the event
  // carries.
  RunFrameAfter(59s);
  RunFrameAfter(1s);
  service_.WaitForEvents(2);
  // Nothing waits for "stop" afterwards, so it must have been delivered when OnDestroy returns.
  system_.OnDestroy(world_);

  EXPECT_THAT(service_.GetNames(), ElementsAre("start", "heartbeat", "stop"));
  EXPECT_EQ(service_.GetBody(1)["elapsed_seconds"], 60.0);
  EXPECT_EQ(service_.GetBody(0)["session_id"], service_.GetBody(2)["session_id"]);
  EXPECT_EQ(service_.GetBody(0)["host_version"], "unknown");
  EXPECT_EQ(system_.GetNumEventsSent(), 3u);
}

TEST_F(Analytics, SaysNothingWithoutConsent) {
  Allow(false);
  system_.OnInit(world_);
  RunFrameAfter(100s);
  system_.OnDestroy(world_);

  EXPECT_THAT(service_.GetNames(), IsEmpty());
}

TEST_F(Analytics, ConsentThatComesBackBeginsANewSession) {
  system_.OnInit(world_);
  service_.WaitForEvents(1);
  Allow(false);
  // The session without consent ends silently, hence no "stop" between the two starts. The new one
  // counts its time from zero, though two seconds have passed since OnInit.
  RunFrameAfter(1s);
  Allow(true);
  RunFrameAfter(1s);
  service_.WaitForEvents(2);
  system_.OnDestroy(world_);

  EXPECT_THAT(service_.GetNames(), ElementsAre("start", "start", "stop"));
  EXPECT_NE(service_.GetBody(0)["session_id"], service_.GetBody(1)["session_id"]);
  EXPECT_EQ(service_.GetBody(1)["elapsed_seconds"], 0.0);
}

TEST_F(Analytics, OneHeartbeatWaitsForABusyService) {
  service_.SetHanging(true);
  system_.OnInit(world_);
  service_.WaitForEvents(1);
  // The start is still being sent while five minutes go by. The heartbeats due in that time become
  // one, with the newest time: 5 * 60 = 300 seconds.
  for (int i = 0; i < 5; ++i) RunFrameAfter(60s);
  service_.SetHanging(false);
  service_.WaitForEvents(2);
  system_.OnDestroy(world_);

  EXPECT_THAT(service_.GetNames(), ElementsAre("start", "heartbeat", "stop"));
  EXPECT_EQ(service_.GetBody(1)["elapsed_seconds"], 300.0);
}

TEST_F(Analytics, CutsLongDeviceListsBetweenCharacters) {
  world::AvailableRenderDevices devices;
  // The x's fill bytes 1 to 255 and the two-byte character takes 256 and 257. The expected text
  // ends before it, as half a character would not be valid UTF-8.
  devices.gpu_devices = {{"a", std::string(255, 'x') + "\xC3\xA4 card"}};
  devices.gpu_active = true;
  world_.ctx().emplace<const world::AvailableRenderDevices&>(devices);
  system_.OnInit(world_);
  service_.WaitForEvents(1);
  system_.OnDestroy(world_);

  EXPECT_EQ(service_.GetBody(0)["gpu_devices"], std::string(255, 'x'));
  EXPECT_EQ(service_.GetBody(0)["gpu_rendering"], true);
}

TEST(InternalMachine, IsMarkedByTheEnvironment) {
  // Only an empty value and exactly "0" mean no; "00" is already a yes.
  const std::pair<const char*, bool> cases[] = {{"", false}, {"0", false}, {"00", true}, {"1", true}, {"yes", true}};
  for (const auto& [value, internal] : cases) {
    setenv("LUMENTIDE_ANALYTICS_INTERNAL", value, 1);
    EXPECT_EQ(IsInternalMachine(), internal) << value;
  }
  unsetenv("LUMENTIDE_ANALYTICS_INTERNAL");
  EXPECT_FALSE(IsInternalMachine());
}

}  // namespace
}  // namespace application
