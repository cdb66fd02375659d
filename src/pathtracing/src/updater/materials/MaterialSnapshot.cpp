/*
 * Copies a material with the textures and images it reaches, so that a later comparison shows
 * whether its graph must be rebuilt.
 */
#include "updater/materials/MaterialSnapshot.h"

#include <unordered_set>

#include "world/materials/TextureInputs.h"

namespace engine {

MaterialSnapshot MakeSnapshot(const world::RenderData& render_data, const world::Material& material) {
  MaterialSnapshot snapshot{.material = material};

  // Textures may refer to each other in circles.
  std::unordered_set<util::UUID> reached;
  std::vector<util::UUID> waiting = material.GetTextureIds();
  while (!waiting.empty()) {
    const util::UUID id = waiting.back();
    waiting.pop_back();
    if (!reached.insert(id).second) continue;
    const world::Texture* texture = render_data.textures->Find(id);
    // An id without a texture leaves no entry, so the snapshot differs once the texture appears.
    if (!texture) continue;
    snapshot.textures.emplace_back(id, *texture);

    const world::TextureInputs inputs = world::GetTextureInputs(*texture);
    const world::ImageData* image = render_data.images->Find(inputs.image_id);
    // Two textures that share an image list it twice, which the comparison tolerates.
    if (image) snapshot.images.emplace_back(inputs.image_id, *image);
    waiting.insert(waiting.end(), inputs.texture_ids.begin(), inputs.texture_ids.end());
  }
  return snapshot;
}

}  // namespace engine
