#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "RenderThread.h"
#include "pathtracing/RenderDevices.h"
#include "util/Path.h"
#include "world/rendering/Picking.h"
#include "world/rendering/RenderData.h"

namespace engine {

// The path tracer as the thread that owns the world sees it. All functions belong to that thread.
class RenderEngine {
 public:
  explicit RenderEngine(const std::set<RenderDevice>& devices);

  // Only while the engine is stopped.
  void AddObserver(IRenderEngineObserver& observer) { observers_.insert(&observer); }
  void RemoveObserver(IRenderEngineObserver& observer) { observers_.erase(&observer); }

  // Starting throws std::system_error when the system has no thread to give.
  void Start() { thread_.Start(); }
  void Stop() { thread_.Stop(); }
  void Restart();
  bool IsRenderingStarted() const { return thread_.IsRunning(); }

  // True when the change made a restart necessary. The new session is empty: it renders the next snapshot.
  bool SetActiveDevices(const std::set<RenderDevice>& devices);

  // Hands over the scene as it is now.
  void Update(std::shared_ptr<const world::RenderData> snapshot);
  // Counts the snapshots handed over.
  std::uint32_t GetUpdateLevel() const { return update_level_; }

  void Pause() { thread_.Pause(); }
  void Resume() { thread_.Resume(); }
  bool IsPaused() const { return thread_.IsPaused(); }

  // False while a pick would take long. What it needs is then being built on another thread.
  bool GetReadyToPick() { return thread_.GetReadyToPick(); }
  // Empty while the engine is stopped.
  std::optional<world::PickingResult> Pick(const cgmath::Tuple2<int>& pixel) const { return thread_.Pick(pixel); }
  // In which picks count their pixels.
  cgmath::Size<int> GetPictureSize() const { return thread_.GetPictureSize(); }
  void WriteShaderGraphsInDotFormat(const util::Path& folder) const { thread_.WriteShaderGraphsInDotFormat(folder); }

 private:
  RenderThread::Observers observers_;
  RenderThread thread_;
  std::uint32_t update_level_ = 0;
};

}  // namespace engine
