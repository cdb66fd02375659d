#pragma once

#include <optional>

#include "command_line/ProgressLine.h"
#include "util/Path.h"
#include "world/systems/ISystem.h"

namespace application {

// Saves the finished render to a file, once, and ends a run that was started for that file alone: with an error when
// there will never be a picture.
class CommandLineRenderSystem final : public ISystem {
 public:
  CommandLineRenderSystem(std::optional<util::Path> output, bool exit_after_render);

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

 private:
  void MaybeSaveOutput(world::World& world);
  void MaybeExitOnFailure(world::World& world);

  std::optional<util::Path> output_;
  bool exit_after_render_;
  bool output_requested_ = false;
  bool has_failed_ = false;
  std::optional<ProgressLine> progress_;
};

}  // namespace application
