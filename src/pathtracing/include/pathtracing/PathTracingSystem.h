#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <set>
#include <stop_token>

#include "pathtracing/RenderCompletion.h"
#include "util/Path.h"
#include "world/rendering/AvailableRenderDevices.h"
#include "world/systems/ISystem.h"

namespace engine {

class EngineStatus;
class RenderEngine;
class SceneSnapshot;

struct PathTracingSystemOptions {
  util::Path resources_dir;  // where the program is installed
  // A person looks on: GPUs are chosen at the start, and the CPU takes over if they fail.
  bool interactive = false;
};

// Renders the scene of a world and publishes the engine's state and the newest frame there. It takes the requests to
// start, pause and resume, to change the devices, to pick and to dump shaders.
class PathTracingSystem final : public ISystem {
 public:
  explicit PathTracingSystem(const PathTracingSystemOptions& options = {});
  ~PathTracingSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

  // Blocks until the render has finished or failed. For renders that nobody watches; any thread may call it.
  RenderCompletion WaitForRenderCompletion(std::chrono::milliseconds time_out, std::stop_token stop);

 private:
  void HandleDeviceRequest(world::World& world);
  void FallBackToCpu(world::World& world);
  void HandleEngineRequests(world::World& world);
  void HandlePicks(world::World& world);
  void HandleSceneUpdate(world::World& world);
  void UpdatePathTracingResult(world::World& world);

  // True when the engine had to start anew.
  bool SetActiveDevices(const std::set<RenderDevice>& devices);
  void SubmitSnapshot(world::World& world);

  const bool interactive_;
  std::unique_ptr<EngineStatus> status_;
  std::unique_ptr<SceneSnapshot> snapshot_;
  std::unique_ptr<RenderEngine> engine_;
  world::AvailableRenderDevices available_devices_;

  std::uint32_t shown_level_ = 0;  // of the last frame that was published
  bool fell_back_to_cpu_ = false;
  // How many snapshots the engine had begun when it got its present devices.
  std::uint32_t device_change_count_ = 0;
};

}  // namespace engine
