#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <set>

#include "RenderObservers.h"
#include "session/session.h"
#include "updater/SceneUpdater.h"
#include "util/Path.h"
#include "world/rendering/RenderData.h"
#include "world/rendering/RenderDevice.h"

namespace engine {

// One session of the render library: feeds it with snapshots and turns what it tells into events.
class RenderSession {
 public:
  // The observer must outlive the session.
  RenderSession(const std::set<RenderDevice>& devices, IRenderSessionObserver& observer);
  ~RenderSession();
  RenderSession(const RenderSession&) = delete;
  RenderSession& operator=(const RenderSession&) = delete;

  // Renders the snapshot from the first sample on, and fills `done`. False if the session had failed before it came to
  // that; a failed session never renders again.
  bool Update(std::uint32_t update_level, const world::RenderData& snapshot, PreProcessingDoneData& done);
  bool HasFailed() const { return session_.progress.get_error(); }

  void Pause() { SetPause(paused_, true); }
  void Resume() { SetPause(paused_, false); }

  // One file for each shader. Creates the folder.
  void WriteShaderGraphsInDotFormat(const util::Path& folder) const;

 private:
  void OnFrame(std::shared_ptr<const imaging::Image<unsigned short>> frame, cgmath::Size<int> render_size);
  void OnProgressUpdate();
  void SetPause(bool& reason, bool value);

  IRenderSessionObserver& observer_;

  ccl::SessionParams session_params_;
  ccl::BufferParams buffer_params_;
  ccl::Session session_;
  SceneUpdater scene_updater_;
  bool started_ = false;

  // The library renders while there is no reason not to: somebody paused it, or the old scene is about to be replaced
  // and the processors are needed for the new one.
  std::mutex pause_mutex_;
  bool paused_ = false;
  bool updating_ = false;

  // What was reported last; the library calls from several threads.
  std::mutex report_mutex_;
  int current_sample_ = 0;
  KernelLoadingData kernel_loading_;
  bool render_done_reported_ = false;
  bool error_reported_ = false;
};

}  // namespace engine
