#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "world/systems/ISystem.h"

namespace application {

// Whether the machine belongs to the maker of the program: LUMENTIDE_ANALYTICS_INTERNAL is set, and not to 0.
bool IsInternalMachine();

// Tells the web service when a session starts, that it still runs and when it ends, while the user allows it. Frames
// never wait for the network.
class AnalyticsSystem : public ISystem {
 public:
  // Delivers an event by its name and body; false when it didn't arrive.
  using SendEvent = std::function<bool(const std::string& name, const std::string& body, std::chrono::milliseconds)>;
  using Clock = std::function<std::chrono::steady_clock::time_point()>;

  // Without a function of their own, events go to the web service of the deployment, if it has one.
  AnalyticsSystem(SendEvent send, Clock clock, bool internal);
  ~AnalyticsSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  std::uint32_t GetNumEventsSent() const;

 private:
  struct Sender;

  void StartWorker();
  void Report(const world::World& world, const std::string& event);
  // Ends the worker, which has a few seconds to send what is waiting.
  void Drain();

  std::shared_ptr<Sender> sender_;  // outlives this when a request hangs
  std::thread worker_;
  Clock clock_;
  bool internal_;

  bool started_ = false;
  std::string session_id_;
  std::chrono::steady_clock::time_point session_start_;
  std::chrono::steady_clock::time_point last_heartbeat_;
};

}  // namespace application
