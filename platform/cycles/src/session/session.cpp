#include "session/session.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <new>
#include <optional>
#include <thread>
#include <utility>

#include "kernel/path_tracer.h"
#include "scene/scene_packer.h"
#include "util/log.h"

namespace ccl {
namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// How many samples to take before the next picture is shown. The first pictures follow each other quickly, later ones
// take up to a second, since hardly anything changes any more and showing one costs time too.
int SamplesUntilNextPicture(int samples_done, int samples_left, double seconds_so_far) {
  if (samples_done == 0) return 1;
  const double seconds_per_sample = std::max(seconds_so_far / samples_done, 1e-6);
  const double seconds_until_next = std::clamp(seconds_so_far * 0.2, 0.05, 1.0);
  return static_cast<int>(std::clamp(seconds_until_next / seconds_per_sample, 1.0, static_cast<double>(samples_left)));
}

}  // namespace

struct Session::State {
  std::unique_ptr<DisplayDriver> driver;

  // What other threads ask for. `interrupt` ends the pass that is being rendered when any of it changes. The first
  // picture after a reset is only ended by a stop: otherwise nothing would show while somebody drags the camera around.
  mutable std::mutex mutex;
  std::condition_variable changed;
  std::atomic<bool> interrupt = false;
  std::atomic<bool> is_stopped = false;
  bool is_paused = false;
  bool has_reset = false;
  SessionParams next_params;
  BufferParams next_buffer;

  SessionParams params;  // in force

  // Only the session's thread uses these.
  BufferParams buffer;
  ScenePacker packer;
  std::optional<PathTracer> tracer;
  std::shared_ptr<const SceneData> waiting_scene;  // the tracer hasn't taken it over yet
  bool is_done = true;
  bool needs_preview = false;
  Clock::time_point start;

  std::thread thread;
};

Session::Session(const SessionParams& params, const SceneParams& scene_params)
    : scene(std::make_unique<Scene>(scene_params)), state_(std::make_unique<State>()) {
  state_->params = state_->next_params = params;
}

Session::~Session() { cancel(true); }

void Session::set_display_driver(std::unique_ptr<DisplayDriver> driver) { state_->driver = std::move(driver); }

void Session::start() {
  if (!state_->thread.joinable()) state_->thread = std::thread([this] { run(); });
}

void Session::reset(const SessionParams& params, const BufferParams& buffer_params) {
  const std::lock_guard lock(state_->mutex);
  state_->next_params = params;
  state_->next_buffer = buffer_params;
  state_->has_reset = true;
  state_->interrupt = true;
  state_->changed.notify_all();
}

void Session::set_pause(bool pause) {
  const std::lock_guard lock(state_->mutex);
  state_->is_paused = pause;
  state_->interrupt = true;
  state_->changed.notify_all();
}

void Session::cancel(bool) {
  {
    const std::lock_guard lock(state_->mutex);
    state_->is_stopped = true;
    state_->interrupt = true;
    state_->changed.notify_all();
  }
  if (state_->thread.joinable()) state_->thread.join();
}

SessionParams Session::rendered_params() const {
  const std::lock_guard lock(state_->mutex);
  return state_->params;
}

void Session::run() {
  State& state = *state_;
  while (true) {
    bool has_reset = false;
    {
      std::unique_lock lock(state.mutex);
      state.changed.wait(lock,
                         [&] { return state.is_stopped || (!state.is_paused && (state.has_reset || !state.is_done)); });
      if (state.is_stopped) return;
      // Every reset shows a picture before the next is taken, or nothing would show during a drag.
      has_reset = state.has_reset && (state.is_done || !state.needs_preview);
      state.interrupt = false;
    }
    try {
      if (has_reset) {
        apply_reset();
      } else {
        render_next();
      }
    } catch (const std::bad_alloc&) {
      // The next reset may ask for less.
      state.is_done = true;
      progress.set_error("There is not enough memory for a picture of " + std::to_string(state.buffer.width) + " x " +
                         std::to_string(state.buffer.height) + " pixels of this scene.");
    } catch (const std::exception& error) {
      state.is_done = true;
      progress.set_error(error.what());
    }
  }
}

void Session::apply_reset() {
  State& state = *state_;
  const Clock::time_point start = Clock::now();

  // Loading can take long and needs no node, so whoever edits the scene doesn't wait for it. What was added meanwhile
  // is loaded under the lock.
  scene->image_manager->load_images();
  {
    const std::lock_guard scene_lock(scene->mutex);
    {
      const std::lock_guard lock(state.mutex);
      state.params = state.next_params;
      state.buffer = state.next_buffer;
      state.has_reset = false;
      state.interrupt = false;
    }
    scene->image_manager->load_images();
    state.waiting_scene = state.packer.Pack(*scene, state.buffer, state.params.samples);
  }
  if (scene->update_stats) {
    log_message(LogLevel::kInfo, "Scene update: " + std::to_string(SecondsSince(start) * 1000) + " ms");
  }

  state.start = start;
  state.is_done = state.buffer.width <= 0 || state.buffer.height <= 0;
  state.needs_preview = true;
  if (!state.tracer) state.tracer.emplace(state.params.device.cpu_threads);
  if (state.driver) state.driver->next_tile_begin();
  progress.set_sample(0, "Updating Scene");
}

void Session::render_next() {
  State& state = *state_;
  PathTracer& tracer = *state.tracer;
  if (state.waiting_scene) {
    if (!tracer.SetScene(state.waiting_scene, state.is_stopped)) return;
    state.waiting_scene.reset();
  }
  bool is_first_picture = false;
  if (std::exchange(state.needs_preview, false)) {
    state.start = Clock::now();
    if (tracer.RenderPreview(state.is_stopped)) {
      show_picture();
      return;
    }
    // There is none if a whole pass is as quick.
    is_first_picture = true;
  }

  const int target = std::max(state.params.samples, 1);
  const int samples = SamplesUntilNextPicture(tracer.samples(), target - tracer.samples(), SecondsSince(state.start));
  if (!tracer.RenderPass(samples, is_first_picture ? state.is_stopped : state.interrupt)) return;

  // The count comes first: it labels the picture that follows.
  progress.set_sample(tracer.samples(), "Rendering");
  show_picture();
  if (tracer.samples() < target) return;
  state.is_done = true;
  progress.set_status("Rendering Done");
}

void Session::show_picture() {
  State& state = *state_;
  if (!state.driver) return;
  const DisplayDriver::Params params{.size = {state.buffer.width, state.buffer.height}};
  if (!state.driver->update_begin(params, params.size.x, params.size.y)) return;
  if (half4* pixels = state.driver->map_texture_buffer()) {
    state.tracer->ReadImage(pixels);
    state.driver->unmap_texture_buffer();
  }
  state.driver->update_end();
}

}  // namespace ccl
