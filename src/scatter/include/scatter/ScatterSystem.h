#pragma once

#include <memory>
#include <unordered_map>

#include "util/UUID.h"
#include "world/Entity.h"
#include "world/systems/ISystem.h"

namespace scatter {

// Generates the copies of every scatter anew when its settings, its sources or the geometry under it changed, and the
// preview of all scatters with them.
//
// The preview is a sequence of little-endian 32-bit floats: the number of groups, then for each group its colour (red,
// green, blue), the number of points, the number of line vertices, the points and the line vertices. Two line vertices
// make a line. Positions are in the world, in inches.
class ScatterSystem : public ISystem {
 public:
  ScatterSystem();
  ~ScatterSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct Cache;

  void Generate(world::World& world, world::Entity scatter, bool rebuild_surface);

  // For each scatter, by its UUID: what lasts from one generation to the next.
  std::unordered_map<util::UUID, std::unique_ptr<Cache>> cache_;
};

}  // namespace scatter
