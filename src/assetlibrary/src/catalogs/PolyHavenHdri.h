#pragma once

#include "catalogs/PolyHavenAsset.h"

namespace asslib {

// One image of everything around a place, which becomes the scene's environment.
class PolyHavenHdri final : public PolyHavenAsset {
 public:
  using PolyHavenAsset::PolyHavenAsset;

  bool Configure(world::World& world, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override;

 private:
  FileList ChooseFiles(const nlohmann::json& list) const override;
};

}  // namespace asslib
