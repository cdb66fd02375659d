/*
 * Drives one Cycles session. Update pauses the library, writes the snapshot into its scene under
 * the scene's mutex, resets the session and lets it go on; the first call also starts it. The
 * library then calls OnFrame and OnProgressUpdate on its own threads, which turn frames and status
 * texts into events for the observer. Two mutexes keep apart the reasons for a pause and what was
 * reported last.
 */
#include "RenderSession.h"

#include <fmt/format.h>
#include <oneapi/tbb/task_arena.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "DisplayDriver.h"
#include "SessionDevice.h"
#include "logging/Check.h"
#include "pathtracing/RenderDevices.h"
#include "scene/shader_graph.h"
#include "util/Files.h"

namespace engine {

namespace {

ccl::SessionParams MakeSessionParams(const std::set<RenderDevice>& devices) {
  // A failed check logs its condition as it stands here, hence the name.
  const bool s_cycles_initialized = IsRenderingInitialized();
  CHECK(s_cycles_initialized, "Static initialization of the engine did not happen.");

  ccl::SessionParams params;
  params.device = ChooseSessionDevice(devices);
  // Denoising stays on the CPU, whatever device renders.
  params.denoise_device = GetCpuDeviceInfo();
  params.use_auto_tile = false;
  params.tile_size = 0;
  return params;
}

ccl::SceneParams MakeSceneParams() {
  ccl::SceneParams params;
  // Shaders run on the library's own virtual machine, which works on CPU and GPU alike.
  params.shadingsystem = ccl::SHADINGSYSTEM_SVM;
  params.bvh_layout = ccl::BVH_LAYOUT_EMBREE;
  params.bvh_type = ccl::BVH_TYPE_STATIC;
  params.use_bvh_spatial_split = false;
  params.use_bvh_compact_structure = true;
  params.use_bvh_unaligned_nodes = true;
  params.num_bvh_time_steps = 0;
  params.hair_subdivisions = 3;
  params.hair_shape = ccl::CURVE_RIBBON;
  params.texture_limit = 0;
  params.background = true;
  return params;
}

// Each mesh counts once, however often it is placed.
std::uint64_t CountTriangles(const ccl::Scene& scene) {
  std::uint64_t count = 0;
  for (const ccl::Geometry* geometry : scene.geometry) {
    // The cast holds only for meshes. Other geometry, such as hair, adds nothing.
    if (geometry->is_mesh()) count += static_cast<const ccl::Mesh*>(geometry)->num_triangles();
  }
  return count;
}

}  // namespace

// The order of the members matters: the session is built from session_params_, and the updater
// refers to the session's scene. The callbacks capture this, which is why a session can't be
// copied.
RenderSession::RenderSession(const std::set<RenderDevice>& devices, IRenderSessionObserver& observer)
    : observer_(observer),
      session_params_(MakeSessionParams(devices)),
      session_(session_params_, MakeSceneParams()),
      scene_updater_(*session_.scene) {
  if (std::getenv("LUMENTIDE_CYCLES_UPDATE_STATS")) session_.scene->enable_update_stats();

  session_.progress.set_update_callback([this] { OnProgressUpdate(); });
  session_.progress.set_cancel_callback([] {});
  session_.set_display_driver(std::make_unique<DisplayDriver>(
      [this](auto frame, cgmath::Size<int> render_size) { OnFrame(std::move(frame), render_size); }));
}

RenderSession::~RenderSession() {
  spdlog::info("Destroying render session.");
  // Ends the rendering before any member goes. Those declared after session_, such as
  // report_mutex_, are destroyed before it, and callbacks still use them.
  session_.cancel(true);
}

bool RenderSession::Update(std::uint32_t update_level, const world::RenderData& snapshot, PreProcessingDoneData& done) {
  spdlog::debug("RenderSession::Update update_level={}", update_level);
  // Frees the processors for the scene update. When the function leaves early this pause stays in
  // force, which does no harm as the caller then replaces the session.
  SetPause(updating_, true);
  {
    const std::lock_guard lock(session_.scene->mutex);
    // An arena of its own, lest this thread takes up work of the library that waits for the scene.
    tbb::task_arena(std::max(session_params_.device.cpu_threads, 1)).execute([&] {
      scene_updater_.Update(snapshot, buffer_params_, session_params_);
    });
    if (HasFailed()) return false;

    // The level travels with the parameters, so that a frame can later be matched to its snapshot
    // through rendered_params().
    session_params_.scene_update_level = update_level;
    session_.reset(session_params_, buffer_params_);
    // Still under the scene's mutex, as the library's threads work on the same scene.
    done.triangle_count = CountTriangles(*session_.scene);
  }
  SetPause(updating_, false);
  // Start is called once in a session's life. Later snapshots reach the running session through
  // the reset.
  if (!std::exchange(started_, true)) {
    spdlog::info("Starting render session.");
    session_.start();
  }

  done.update_level = update_level;
  done.gpu = session_params_.device.type != ccl::DEVICE_CPU;
  done.target_samples = session_params_.samples;
  done.buffer_size = done.resolution = {buffer_params_.width, buffer_params_.height};
  return true;
}

// `reason` is paused_ or updating_. The library gets both combined, so ending one reason doesn't
// undo the other: if the user pauses during an update, updating_ goes back to false but paused_
// keeps the session still. The lock is needed because the two are set from different threads.
void RenderSession::SetPause(bool& reason, bool value) {
  const std::lock_guard lock(pause_mutex_);
  reason = value;
  session_.set_pause(paused_ || updating_);
}

void RenderSession::WriteShaderGraphsInDotFormat(const util::Path& folder) const {
  if (folder.ExistsAsFile()) {
    spdlog::error("Not a directory: {}", folder);
    return;
  }
  if (!util::CreateDirectories(folder)) {
    spdlog::error("Could not create {}", folder);
    return;
  }

  // Update holds the same mutex while it changes the scene, so the list of shaders stays as it is
  // during the loop.
  const std::lock_guard lock(session_.scene->mutex);
  for (const ccl::Shader* shader : session_.scene->shaders) {
    const util::Path file = folder / fmt::format("shader_{}.dot", shader->name.string());
    // Shaders without a graph are passed over, and a file that can't be written doesn't keep the
    // others from being tried.
    if (shader->graph && !shader->graph->dump_graph(file.ToString())) spdlog::error("Could not write {}", file);
  }
}

void RenderSession::OnFrame(std::shared_ptr<const imaging::Image<unsigned short>> frame,
                            cgmath::Size<int> render_size) {
  // Not session_params_, which may already belong to a newer snapshot than the one this frame
  // shows.
  const ccl::SessionParams rendered = session_.rendered_params();

  std::unique_lock lock(report_mutex_);
  // A new frame means that rendering goes on, so its end may be reported again.
  render_done_reported_ = false;
  const int samples = current_sample_;
  // The observer is called without the lock, so a slow one doesn't hold up other reports.
  lock.unlock();

  observer_.OnFrameDone({.update_level = rendered.scene_update_level,
                         .samples = samples,
                         .target_samples = rendered.samples,
                         .image = std::move(frame),
                         .size = render_size});
}

void RenderSession::OnProgressUpdate() {
  const ccl::SessionParams rendered = session_.rendered_params();
  const std::string status = session_.progress.get_status();
  const KernelLoadingData kernel_loading = detail::ParseKernelLoadingStatus(status);
  const bool failed = session_.progress.get_error();

  // Each change is reported once, though the library repeats itself.
  std::unique_lock lock(report_mutex_);
  current_sample_ = session_.progress.get_current_sample();
  // exchange returns the old value, so this compares the previous report with the new one while
  // storing the latter.
  const bool kernels_changed = std::exchange(kernel_loading_, kernel_loading) != kernel_loading;
  // The flag is touched only if the text matches. The first "Rendering Done" after a frame gives
  // true, and repeats give false until OnFrame clears the flag.
  const bool is_done = status == "Rendering Done" && !std::exchange(render_done_reported_, true);
  // Never cleared, so a session reports one error at most.
  const bool has_new_error = failed && !std::exchange(error_reported_, true);
  lock.unlock();

  if (kernels_changed) observer_.OnLoadingKernels(kernel_loading);
  if (is_done) {
    spdlog::info("OnRenderDone {} spp, update_level={}", rendered.samples, rendered.scene_update_level);
    observer_.RenderDone({.update_level = rendered.scene_update_level, .samples = rendered.samples});
  } else if (has_new_error) {
    const std::string message = session_.progress.get_error_message();
    spdlog::error("Render failed: {}", message);
    observer_.OnRenderFailed({.update_level = rendered.scene_update_level, .message = message});
  }
}

}  // namespace engine
