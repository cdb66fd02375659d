#pragma once

#include <cstdint>

#include "world/Forward.h"
#include "world/materials/Material.h"

// Ready-made settings. `Apply` returns false, and nothing changes, for a value that is no preset; `Resolve` finds the
// preset whose values a material has.
namespace world {

// Finishes of a PBR material.
struct StandardPresets {
  enum class Type : std::uint32_t {
    kCustom = 0,  // no preset
    kMatte = 1,
    kSatin = 2,
    kGlossy = 3,
    kLacquered = 4,
    kFabric = 5,
    kMirror = 6,
  };

  // Turns the textures that a finish is made of into constants, whatever they were.
  static bool Apply(World& world, PBRMaterial& material, Type type);
  static Type Resolve(const World& world, const PBRMaterial& material);
};

struct MetalPresets {
  enum class Type : std::uint32_t {
    kCustom = 0,  // no preset
    kAluminium = 1,
    kBrass = 2,
    kChrome = 3,
    kCopper = 4,
    kGold = 5,
    kIron = 6,
    kNickel = 7,
    kPlatinum = 8,
    kSilver = 9,
    kTitanium = 10,
  };

  static bool Apply(MetalMaterial& material, Type type);
  static Type Resolve(const MetalMaterial& material);
};

struct WaterPresets {
  enum class Type : std::uint32_t {
    kCustom = 0,  // no preset
    kPool = 1,
    kPond = 2,
    kLake = 3,
    kWindy = 4,
    kTropical = 5,
    kReflectingPool = 6,
    kSpa = 7,
  };

  static bool Apply(WaterMaterial& material, Type type);
  static Type Resolve(const WaterMaterial& material);
};

}  // namespace world
