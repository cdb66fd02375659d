#include "session/session.h"

namespace ccl {

struct Session::State {
  SessionParams params;
  std::unique_ptr<DisplayDriver> driver;
};

Session::Session(const SessionParams& params, const SceneParams& scene_params)
    : scene(std::make_unique<Scene>(scene_params)), state_(std::make_unique<State>()) {
  state_->params = params;
}
Session::~Session() = default;
void Session::set_display_driver(std::unique_ptr<DisplayDriver> driver) { state_->driver = std::move(driver); }
void Session::start() {}
void Session::reset(const SessionParams& params, const BufferParams&) { state_->params = params; }
void Session::set_pause(bool) {}
void Session::cancel(bool) {}
SessionParams Session::rendered_params() const { return state_->params; }

}  // namespace ccl
