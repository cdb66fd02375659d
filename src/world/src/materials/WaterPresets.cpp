/*
 * Keeps a table of ready-made water looks and maps between a preset type and its material values.
 * Apply copies a row into a material, and Resolve finds the type again by comparing values, so the
 * choice of preset need not be stored with the material.
 */
#include <algorithm>
#include <array>

#include "world/materials/MaterialPresets.h"

namespace world {

namespace {

using Type = WaterPresets::Type;

struct Preset {
  Type type;
  WaterMaterial water;
};

// Tint, clarity, turbidity, wave size, strength, detail and direction, surface roughness, reflection.
constexpr std::array kPresets = {
    Preset{Type::kPool, {{0.7f, 0.9f, 0.95f}, 10.0f, 0.02f, 0.25f, 0.08f, 0.15f, 0.0f, 0.02f, 0.45f}},
    Preset{Type::kPond, {{0.28f, 0.45f, 0.22f}, 1.5f, 0.65f, 0.35f, 0.18f, 0.45f, 25.0f, 0.08f, 0.45f}},
    Preset{Type::kLake, {{0.35f, 0.62f, 0.7f}, 4.0f, 0.15f, 2.0f, 0.45f, 0.2f, 45.0f, 0.04f, 0.6f}},
    Preset{Type::kWindy, {{0.38f, 0.55f, 0.62f}, 3.0f, 0.12f, 0.45f, 0.8f, 0.9f, 60.0f, 0.1f, 0.45f}},
    Preset{Type::kTropical, {{0.25f, 0.85f, 0.8f}, 12.0f, 0.03f, 0.8f, 0.25f, 0.4f, 30.0f, 0.02f, 0.45f}},
    Preset{Type::kReflectingPool, {{0.15f, 0.2f, 0.22f}, 1.5f, 0.0f, 1.0f, 0.02f, 0.1f, 0.0f, 0.0f, 1.0f}},
    Preset{Type::kSpa, {{0.55f, 0.88f, 0.92f}, 6.0f, 0.08f, 0.12f, 0.6f, 0.9f, 0.0f, 0.06f, 0.45f}},
};

}  // namespace

bool WaterPresets::Apply(WaterMaterial& material, Type type) {
  const auto preset = std::ranges::find(kPresets, type, &Preset::type);
  // A type without a row, such as kCustom, leaves the material untouched.
  if (preset == kPresets.end()) return false;
  material = preset->water;
  return true;
}

Type WaterPresets::Resolve(const WaterMaterial& material) {
  // Compares for exact equality: a pool whose turbidity goes from 0.02 to 0.03 resolves to
  // kCustom.
  const auto preset = std::ranges::find(kPresets, material, &Preset::water);
  return preset == kPresets.end() ? Type::kCustom : preset->type;
}

}  // namespace world
