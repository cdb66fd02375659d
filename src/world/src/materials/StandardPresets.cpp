/*
 * Gives a PBR material one of several finishes and recognises them again. A finish is a set of
 * constants for the inputs in `kInputs`: `Apply` writes them to the textures, and `Resolve`
 * compares the textures with them. Other settings, such as `specular_ior`, play no part.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "world/World.h"
#include "world/materials/MaterialPresets.h"
#include "world/materials/Texture.h"

namespace world {

namespace {

using Type = StandardPresets::Type;

// The inputs that make a finish; the presets give their values in this order.
constexpr std::array kInputs = {
    &PBRMaterial::roughness_id,           &PBRMaterial::metallic_id, &PBRMaterial::clearcoat_id,
    &PBRMaterial::clearcoat_roughness_id, &PBRMaterial::sheen_id,    &PBRMaterial::transmission_id,
    &PBRMaterial::anisotropic_id,
};

struct Preset {
  Type type;
  // Values left out of a row are 0: `kSatin` has roughness 0.5 and 0 for the other six. An input
  // added at the end of `kInputs` therefore counts as 0 in the present rows.
  std::array<float, kInputs.size()> values;
};

constexpr std::array kPresets = {
    Preset{Type::kMatte, {1.0f}},
    Preset{Type::kSatin, {0.5f}},
    Preset{Type::kGlossy, {0.1f}},
    Preset{Type::kLacquered, {0.5f, 0.0f, 1.0f, 0.03f}},
    Preset{Type::kFabric, {1.0f, 0.0f, 0.0f, 0.0f, 1.0f}},
    Preset{Type::kMirror, {0.0f, 1.0f}},
};

// An id without an entity, or a texture that isn't a float constant, doesn't match, not even for
// 0.
bool HasConstant(const World& world, util::UUID texture_id, float value) {
  const auto entity = world.GetByUUID(texture_id);
  const Texture* texture = entity ? entity->TryGet<Texture>() : nullptr;
  const auto* constant = texture ? std::get_if<FloatConstantTexture>(&texture->data) : nullptr;
  // For 0.03, a value of 0.0305 passes and 0.032 doesn't.
  return constant && std::abs(constant->value - value) < 0.001f;
}

}  // namespace

bool StandardPresets::Apply(World& world, PBRMaterial& material, Type type) {
  const auto preset = std::ranges::find(kPresets, type, &Preset::type);
  if (preset == kPresets.end()) return false;

  for (std::size_t i = 0; i < kInputs.size(); ++i) {
    util::UUID& texture_id = material.*kInputs[i];
    const Texture constant(FloatConstantTexture{preset->values[i]});
    // An existing texture of whatever kind becomes a constant in place and keeps its id, so others
    // that refer to it see the change too.
    if (const auto texture = world.GetByUUID(texture_id)) {
      texture->EmplaceOrReplace<Texture>(constant);
      texture->MarkDirty();
    } else {
      texture_id = CreateTextureEntity(world, constant).Get<util::UUID>();
    }
  }
  return true;
}

Type StandardPresets::Resolve(const World& world, const PBRMaterial& material) {
  const auto matches = [&](const Preset& preset) {
    for (std::size_t i = 0; i < kInputs.size(); ++i) {
      if (!HasConstant(world, material.*kInputs[i], preset.values[i])) return false;
    }
    return true;
  };
  const auto preset = std::ranges::find_if(kPresets, matches);
  // One input that differs is enough for `kCustom`, for example an image as roughness.
  return preset == kPresets.end() ? Type::kCustom : preset->type;
}

}  // namespace world
