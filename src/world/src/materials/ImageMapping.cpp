/*
 * Reads and changes how an image is laid on a surface, by UV or by box, for colour and float image
 * textures alike. A `TextureMappingHistory` on the texture entity keeps the last mapping of each
 * kind, so switching to the other kind and back restores the earlier values.
 */
#include "world/materials/ImageMapping.h"

#include "world/World.h"

namespace world {
namespace {

template <class Data>
auto* FindIn(Data& data) {
  auto* color = std::get_if<ImageTexture>(&data);
  auto* value = std::get_if<FloatImageTexture>(&data);
  return color ? &color->mapping : value ? &value->mapping : nullptr;
}

const TextureMappingHistory& RememberMapping(Entity texture) {
  auto& history = texture.GetOrEmplace<TextureMappingHistory>();
  // Null when the texture isn't an image. `get_if` then gives null as well, and the history stays
  // as it is.
  const ImageMapping* mapping = FindImageMapping(texture);
  if (const auto* uv = std::get_if<UvMapping>(mapping)) history.uv = *uv;
  if (const auto* box = std::get_if<BoxMapping>(mapping)) history.box = *box;
  return history;
}

}  // namespace

TextureMapping GetMappingKind(const ImageMapping& mapping) {
  return std::holds_alternative<BoxMapping>(mapping) ? TextureMapping::kBox : TextureMapping::kUV;
}

const ImageMapping* FindImageMapping(ConstEntity texture) {
  const auto* component = texture.TryGet<Texture>();
  return component ? FindIn(component->data) : nullptr;
}

std::vector<Entity> GetImageTextures(World& world, const Material& material) {
  std::vector<Entity> textures;
  for (const util::UUID id : material.GetTextureIds()) {
    const auto texture = world.GetByUUID(id);
    if (texture && FindImageMapping(*texture)) textures.push_back(*texture);
  }
  return textures;
}

void SetImageMapping(Entity texture, const ImageMapping& mapping) {
  ImageMapping* current = FindIn(texture.Get<Texture>().data);
  if (!current) return;
  // Saves the mapping that is about to be overwritten, which may have been set without this
  // method.
  RememberMapping(texture);
  *current = mapping;
  // Saved again, so that the history already holds the new mapping when the method returns.
  RememberMapping(texture);
  texture.MarkDirty();
}

void SwitchImageMapping(Entity texture, TextureMapping kind) {
  const TextureMappingHistory& history = RememberMapping(texture);
  // A kind without a history starts from its defaults. The mapping is copied out of the history
  // before `SetImageMapping` writes to it.
  SetImageMapping(texture, kind == TextureMapping::kBox ? ImageMapping(history.box.value_or(BoxMapping()))
                                                        : ImageMapping(history.uv.value_or(UvMapping())));
}

}  // namespace world
