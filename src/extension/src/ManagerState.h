#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "apisketchup/SketchUpSystem.h"
#include "application/AppState.h"
#include "cgmath/Affine3d.h"
#include "extension/SuModelManager.h"
#include "util/Path.h"

namespace api {

struct SuModelManager::State {
  std::string host_name;
  std::string host_version;
  std::string install_dir;

  std::weak_ptr<su::SketchUpSystem> system;  // there while the renderer runs; `app` keeps it so, and ends before it
  std::unique_ptr<application::AppState> app;
  util::Path asset_dir;  // from a start to its stop
  // That of the open model, as it came, when the model was handed over while no renderer ran.
  std::optional<std::string> untouched_document;

  // The host reports geometry in the model's frame while a component is open for editing; the readers undo that.
  cgmath::Transform3d edit_transform;

  void Send(su::Message message) const {
    if (const auto running = system.lock()) running->Send(std::move(message));
  }
};

}  // namespace api
