#pragma once

#include "application/CommandLineOptions.h"
#include "world/systems/ISystem.h"

namespace application {

// Changes the scene as the command line asks, once, as soon as there is one: first by the override document, then by
// the single settings. Prints the result if asked to.
class CommandLineOverrideSystem final : public ISystem {
 public:
  explicit CommandLineOverrideSystem(const CommandLineOptions& options) : options_(options) {}

  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}

 private:
  void ApplyJsonOverride(world::World& world) const;

  CommandLineOptions options_;
  bool applied_ = false;
};

}  // namespace application
