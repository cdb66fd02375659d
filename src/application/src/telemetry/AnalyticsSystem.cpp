/*
 * Reports the life of a session through a queue between the main thread and one worker. OnUpdate
 * decides whether a start or a heartbeat is due, Report builds the JSON body and queues it, and
 * Sender::Run takes events out and sends them without holding the lock. Sender is shared by both
 * sides, so a worker stuck in a request can be left behind. OnInit starts the worker, and
 * OnDestroy queues the stop event before Drain ends it.
 */
#include "telemetry/AnalyticsSystem.h"

#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <nlohmann/json.hpp>
#include <string_view>
#include <utility>

#include "config/AppGlobals.h"
#include "config/AppSettings.h"
#include "config/HostAppDescriptor.h"
#include "config/InstallationId.h"
#include "config/ServiceSettings.h"
#include "util/HttpRequester.h"
#include "world/World.h"
#include "world/rendering/AvailableRenderDevices.h"

namespace application {
namespace {

using config::AppGlobals;
using namespace std::chrono_literals;

constexpr auto kHeartbeatInterval = 60s;
constexpr auto kSendTimeOut = 2000ms;
// Long enough for two sends that time out: the one under way and the stop event after it, 2 s
// each.
constexpr auto kLongestDrain = 4s;
constexpr std::size_t kLongestDeviceText = 256;

AnalyticsSystem::SendEvent MakeServiceSender() {
  // The service settings are read once, when the sender is made, and kept in the function.
  return [requester = util::HttpRequester(), service = config::GetServiceSettings()](
             const std::string& name, const std::string& body, std::chrono::milliseconds time_out) {
    if (service.url.empty() || service.key.empty()) return false;
    return requester.MakePostRequest(service.url + "/v1/sessions/" + name,
                                     {{"content-type", "application/json"}, {"x-api-key", service.key}}, body,
                                     time_out);
  };
}

bool IsAllowed(const world::World& world) {
  const auto* settings = world.ctx().find<config::AppSettings>();
  // Missing settings count as a refusal.
  return settings && settings->enable_anonymous_usage_data;
}

const char* GetBuildType() {
  if (AppGlobals::IsInternalBuild()) return "internal";
  if (AppGlobals::IsDebugBuild()) return "debug";
  return AppGlobals::WithTracyProfiling() ? "profiling" : "release";
}

// The devices' names, cut between two characters.
std::string DescribeDevices(const std::set<engine::RenderDevice>& devices) {
  std::string text;
  for (const auto& device : devices) text += (text.empty() ? "" : ", ") + device.description;
  if (text.size() <= kLongestDeviceText) return text;

  std::size_t end = kLongestDeviceText;
  // In UTF-8 the bytes after a character's first have the form 10xxxxxx. When a character of three
  // bytes starts at 255, the byte at 256 is such a one, so the end moves back to 255 and the whole
  // character is dropped.
  const auto continues_character = [&] { return (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80; };
  while (end > 0 && continues_character()) --end;
  return text.substr(0, end);
}

}  // namespace

bool IsInternalMachine() {
  const char* value = std::getenv("LUMENTIDE_ANALYTICS_INTERNAL");
  return value && *value != '\0' && std::string_view(value) != "0";
}

struct AnalyticsSystem::Sender {
  struct Event {
    std::string name, body;
  };

  std::mutex mutex;  // guards the three below
  std::deque<Event> queue;
  bool stops = false;
  bool finished = false;
  std::condition_variable changed;

  // Atomic because the worker counts while GetNumEventsSent reads without the lock.
  std::atomic<std::uint32_t> sent_count = 0;
  SendEvent send;

  void Run();
};

void AnalyticsSystem::Sender::Run() {
  std::unique_lock lock(mutex);
  while (true) {
    changed.wait(lock, [this] { return !queue.empty() || stops; });
    // The queue is looked at before the wish to stop, so events that wait when Drain begins are
    // still sent.
    if (queue.empty()) break;

    const Event event = std::move(queue.front());
    queue.pop_front();
    // Unlocked while sending, so that Report and OnUpdate don't wait for a request. The event was
    // moved out first, so clearing the queue meanwhile doesn't touch it.
    lock.unlock();
    try {
      if (send(event.name, event.body, kSendTimeOut)) ++sent_count;
    } catch (...) {  // an event is not worth more than a try
    }
    lock.lock();
  }
  // Set under the lock, then announced to Drain, which waits on the same condition variable.
  finished = true;
  changed.notify_all();
}

AnalyticsSystem::AnalyticsSystem(SendEvent send, Clock clock, bool internal)
    : sender_(std::make_shared<Sender>()), clock_(std::move(clock)), internal_(internal) {
  sender_->send = send ? std::move(send) : MakeServiceSender();
}

AnalyticsSystem::~AnalyticsSystem() { Drain(); }

void AnalyticsSystem::OnInit(world::World& world) {
  StartWorker();
  // Queues the start event at once instead of with the first frame.
  OnUpdate(world);
}

void AnalyticsSystem::StartWorker() {
  // A second OnInit without an OnDestroy between them keeps the running worker.
  if (worker_.joinable()) return;
  // A worker that was given up may still hold the old sender.
  if (sender_->stops) {
    auto sender = std::make_shared<Sender>();
    sender->send = sender_->send;
    sender_ = std::move(sender);
  }
  // The thread holds its own reference to the Sender and none to this object, so it may outlive
  // it.
  worker_ = std::thread([sender = sender_] { sender->Run(); });
}

void AnalyticsSystem::OnUpdate(world::World& world) {
  if (!IsAllowed(world)) {
    // When the user withdraws consent, waiting events are dropped and no stop is sent. Consent
    // given again later begins a new session with a new id.
    started_ = false;
    const std::lock_guard lock(sender_->mutex);
    sender_->queue.clear();
    return;
  }

  const auto now = clock_();
  if (!started_) {
    started_ = true;
    session_id_ = config::GenerateSessionId();
    session_start_ = last_heartbeat_ = now;
    Report(world, "start");
  } else if (now - last_heartbeat_ >= kHeartbeatInterval) {
    // Counts from now and not from when the heartbeat was due, so a long pause is followed by one
    // heartbeat and not by several.
    last_heartbeat_ = now;
    Report(world, "heartbeat");
  }
}

void AnalyticsSystem::OnDestroy(world::World& world) {
  {
    const std::lock_guard lock(sender_->mutex);
    // Older events make way, so that the short time in Drain goes to the stop event.
    sender_->queue.clear();
  }
  if (started_ && IsAllowed(world)) Report(world, "stop");
  started_ = false;
  Drain();
}

void AnalyticsSystem::Report(const world::World& world, const std::string& event) {
  const auto* settings = world.ctx().find<config::AppSettings>();
  const auto* host = world.ctx().find<config::HostAppDescriptor>();
  nlohmann::json body = {
      {"installation_id", AppGlobals::GetInstallationId()},
      {"session_id", session_id_},
      {"elapsed_seconds", std::chrono::duration<double>(clock_() - session_start_).count()},
      {"lumentide_version", AppGlobals::GetVersionString()},
      {"host_version", host ? host->GetVersionString() : "unknown"},
      {"os", AppGlobals::GetOsName()},
      {"cpu_model", AppGlobals::GetCpuModel()},
      {"num_cpu_cores", AppGlobals::GetNumCpuCores()},
      {"device_memory_gb", AppGlobals::GetDeviceMemoryInGB()},
      {"gpu_rendering", settings && settings->use_gpu_rendering},
      {"build_type", GetBuildType()},
      {"internal", internal_},
  };
  if (const auto* devices = world.ctx().find<const world::AvailableRenderDevices>()) {
    body["gpu_devices"] = DescribeDevices(devices->gpu_devices);
    // What the devices report replaces the value from the settings, which stands only while no
    // devices are known.
    body["gpu_rendering"] = devices->gpu_active;
  }

  const std::lock_guard lock(sender_->mutex);
  // One sign of life is enough for a service that was away.
  if (event == "heartbeat")
    std::erase_if(sender_->queue, [](const auto& waiting) { return waiting.name == "heartbeat"; });
  // Invalid UTF-8, in a device name for instance, is replaced, where the default handler would
  // throw.
  sender_->queue.push_back({event, body.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace)});
  sender_->changed.notify_all();
}

void AnalyticsSystem::Drain() {
  // After OnDestroy the destructor gets here again and finds no worker to end.
  if (!worker_.joinable()) return;

  std::unique_lock lock(sender_->mutex);
  sender_->stops = true;
  sender_->changed.notify_all();
  const bool finished = sender_->changed.wait_for(lock, kLongestDrain, [this] { return sender_->finished; });
  // With an empty queue, a worker that was given up ends after its current request instead of
  // sending the rest.
  if (!finished) sender_->queue.clear();
  lock.unlock();
  // A thread must be joined or detached before its object is destroyed or assigned to, or the
  // program terminates.
  finished ? worker_.join() : worker_.detach();
}

std::uint32_t AnalyticsSystem::GetNumEventsSent() const { return sender_->sent_count; }

}  // namespace application
