#pragma once

#include <memory>

#include "application/CommandLineOptions.h"
#include "config/HostAppDescriptor.h"
#include "gui/GuiSystem.h"
#include "mcp/McpSystem.h"
#include "util/Path.h"
#include "world/systems/SystemsRunner.h"

namespace imaging {
class AggregateImageCache;
}
namespace su {
class SketchUpSystem;
}

namespace application {

// All systems of a run, initialised, and what they share.
class AppSystems {
 public:
  // Throws when a system can't start; those that did are ended.
  AppSystems(world::World& world, const config::HostAppDescriptor& host, const util::Path& installation_dir,
             const CommandLineOptions& options);
  ~AppSystems();

  world::SystemsRunner& GetRunner() { return runner_; }
  gui::GuiSystem& GetGui() { return gui_; }
  const std::shared_ptr<su::SketchUpSystem>& GetSketchUp() const { return sketchup_; }

 private:
  void Register(const config::HostAppDescriptor& host, const util::Path& installation_dir,
                const CommandLineOptions& options);

  world::World& world_;
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
  world::SystemsRunner runner_;
  gui::GuiSystem gui_;
  std::shared_ptr<su::SketchUpSystem> sketchup_;  // shared, so that the host interface can watch it
  mcp::McpSystem mcp_;
};

}  // namespace application
