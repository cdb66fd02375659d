#pragma once

#include "catalogs/PolyHavenAsset.h"
#include "cgmath/Tuple.h"

namespace asslib {

// A set of maps, of which colour, roughness and normals become a PBR material.
class PolyHavenTexture final : public PolyHavenAsset {
 public:
  // `dimensions_mm` is the size of what the maps show, 0 when it isn't known.
  PolyHavenTexture(const AssetInfo& info, std::string provider, const util::Path& folder, PolyHavenFormat format,
                   cgmath::Tuple2<int> dimensions_mm);

  // The maps repeat as the material's old colour image did; without one they are projected from three sides.
  bool Configure(world::World& world, world::Entity entity,
                 const std::shared_ptr<imaging::AggregateImageCache>& image_cache) const override;

 private:
  FileList ChooseFiles(const nlohmann::json& list) const override;

  std::optional<cgmath::Tuple2<int>> dimensions_mm_;
};

}  // namespace asslib
