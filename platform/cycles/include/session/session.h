#pragma once

#include <cstdint>
#include <memory>

#include "device/device.h"
#include "scene/scene.h"
#include "session/buffers.h"
#include "session/display_driver.h"
#include "util/progress.h"

namespace ccl {

struct SessionParams {
  DeviceInfo device;
  DeviceInfo denoise_device;
  int samples = 1024;
  ShadingSystem shadingsystem = SHADINGSYSTEM_SVM;

  // Accepted for callers that set them: pictures are always rendered whole.
  bool use_auto_tile = false;
  int tile_size = 0;

  // Which state of the caller's scene this is. The session never looks at it.
  std::uint32_t scene_update_level = 0;
};

// Renders a scene progressively, sample after sample, and shows each picture to a display driver. After the last sample
// it reports "Rendering Done" and waits for the next reset. Sessions know nothing of each other.
class Session {
 public:
  Session(const SessionParams& params, const SceneParams& scene_params);
  // Stops the render at once, also while it is paused or was never started.
  ~Session();

  // Lock its mutex to change it; changes take effect with the next reset.
  const std::unique_ptr<Scene> scene;
  Progress progress;

  // Both once, before the start.
  void set_display_driver(std::unique_ptr<DisplayDriver> driver);
  void start();

  // Starts over with the scene as it is now. Call it with the scene's mutex held.
  void reset(const SessionParams& params, const BufferParams& buffer_params);

  void set_pause(bool pause);
  void cancel(bool quick = false);

  // The parameters of the reset that is being rendered, which may be an older one than the last.
  SessionParams rendered_params() const;

 private:
  // The session's own thread.
  void run();
  void apply_reset();
  void render_next();
  void show_picture();

  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace ccl
