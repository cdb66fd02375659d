/*
 * Sets the optical constants of a metal from a table, and finds the metal that given constants
 * belong to. `Apply` and `Resolve` both search `kPresets`, so a row added there works in both
 * directions.
 */
#include <algorithm>
#include <array>

#include "world/materials/MaterialPresets.h"

namespace world {

namespace {

using Type = MetalPresets::Type;

// The complex index of refraction for red, green and blue.
struct Preset {
  Type type;
  // The real part, with one value for each colour channel.
  cgmath::Tuple3<float> metallic_ior;
  // The imaginary part; the higher it is, the faster light fades inside the metal.
  cgmath::Tuple3<float> absorption_coefficient;
};

constexpr std::array kPresets = {
    Preset{Type::kAluminium, {1.35f, 0.97f, 0.62f}, {7.47f, 6.4f, 5.3f}},
    Preset{Type::kBrass, {0.44f, 0.53f, 1.09f}, {3.7f, 2.77f, 1.83f}},
    Preset{Type::kChrome, {2.02f, 2.79f, 2.02f}, {3.86f, 4.2f, 3.86f}},
    Preset{Type::kCopper, {0.27f, 0.68f, 1.32f}, {3.61f, 2.62f, 2.29f}},
    Preset{Type::kGold, {0.18f, 0.42f, 1.37f}, {3.42f, 2.35f, 1.77f}},
    Preset{Type::kIron, {2.91f, 2.95f, 2.58f}, {3.09f, 2.93f, 2.77f}},
    Preset{Type::kNickel, {1.99f, 1.92f, 1.73f}, {4.21f, 3.62f, 2.94f}},
    Preset{Type::kPlatinum, {2.38f, 2.08f, 1.85f}, {4.27f, 3.72f, 3.14f}},
    Preset{Type::kSilver, {0.16f, 0.15f, 0.14f}, {3.93f, 3.19f, 2.38f}},
    Preset{Type::kTitanium, {2.74f, 2.54f, 2.27f}, {3.81f, 3.43f, 3.04f}},
};

}  // namespace

bool MetalPresets::Apply(MetalMaterial& material, Type type) {
  const auto preset = std::ranges::find(kPresets, type, &Preset::type);
  // A type without a row, such as `kCustom`, leaves the material unchanged.
  if (preset == kPresets.end()) return false;

  material.metallic_ior = preset->metallic_ior;
  material.absorption_coefficient = preset->absorption_coefficient;
  return true;
}

Type MetalPresets::Resolve(const MetalMaterial& material) {
  const auto preset = std::ranges::find_if(kPresets, [&](const Preset& candidate) {
    // Compared exactly, which works because `Apply` copies the values as they are. Gold with 0.19
    // instead of 0.18 for red is `kCustom`. Editing a row has the same effect on materials that
    // hold its former values.
    return candidate.metallic_ior == material.metallic_ior &&
           candidate.absorption_coefficient == material.absorption_coefficient;
  });
  return preset == kPresets.end() ? Type::kCustom : preset->type;
}

}  // namespace world
