#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "imaging/Image.h"
#include "util/Path.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/sketchup/SketchUpIds.h"

// The materials of the host's model, as the host reported them.
namespace world {

enum class SketchUpMaterialType : std::uint32_t { kColored = 0, kTextured = 1, kColorizedTexture = 2 };
enum class SketchUpColorizeType : std::uint32_t { kShift = 0, kTint = 1 };
enum class SketchUpMaterialWorkflow : std::uint32_t { kClassic = 0, kMetallicRoughness = 1 };

struct SketchUpTexture {
  util::Path path;                                             // need not name a file that exists
  std::shared_ptr<const imaging::Image<unsigned char>> image;  // null for no texture
  cgmath::Tuple2<float> scale;                                 // repetitions per inch
  cgmath::Tuple2<float> size;                                  // metres that one repetition covers; 0 when unknown
};

struct SketchUpPbrChannel {
  float factor = 1.0f;
  SketchUpTexture texture;
};

struct SketchUpNormalMap {
  bool enabled = false;
  NormalMapType type = NormalMapType::kOpenGL;
  float scale = 1.0f;
  SketchUpTexture texture;
};

struct SketchUpPbrMaterial {
  SketchUpPbrChannel metallic;
  SketchUpPbrChannel roughness;
  SketchUpNormalMap normal;
};

// Also a component, beside the Material that was made from it. That one is the user's: it follows the host's later
// changes only when it is reloaded.
struct SketchUpMaterial {
  SketchUpMaterialId id;
  std::int64_t persistent_id = -1;
  std::string name;
  SketchUpMaterialType type = SketchUpMaterialType::kColored;
  SketchUpColorizeType colorize_type = SketchUpColorizeType::kShift;
  ColorizeHlsDelta colorize_deltas;
  cgmath::RgbColor<float> color{1.0f, 0.0f, 0.0f};  // sRGB, as the host has it
  SketchUpTexture texture;
  float opacity = 1.0f;
  SketchUpMaterialWorkflow workflow = SketchUpMaterialWorkflow::kClassic;
  std::optional<SketchUpPbrMaterial> pbr;  // there in the metallic-roughness workflow
};

// Tag that asks for a material to be made anew from the host's, without the user's edits.
struct ReloadSketchUpMaterial {};

// Notice in the context: a material of the host came, changed or went.
struct SketchUpMaterialsChanged {};

}  // namespace world
