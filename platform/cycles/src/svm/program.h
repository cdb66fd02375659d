#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kernel/bsdf/closure.h"
#include "kernel/geometry/shading_point.h"
#include "util/types.h"

namespace ccl {

class IESFile;
class SkyTexture;
struct Texture;

// A shader graph as a list of steps over numbered registers: constants are folded, what isn't needed is left out.
// Nothing in it changes once it was compiled, so any number of threads may run it, and its textures live as long as it.
struct ShaderProgram {
  std::vector<std::uint16_t> code;  // steps of an operation, the register of its result and its operands
  std::vector<float> constants;     // content of the last registers
  int register_count = 0;           // including the constants

  std::vector<PrincipledParameters> principled;
  std::vector<std::shared_ptr<const Texture>> textures;
  std::vector<std::shared_ptr<const SkyTexture>> skies;
  std::vector<std::shared_ptr<const IESFile>> ies_files;

  bool has_transparency = false;  // lets some light straight through

  // What it sends out as a light source, so to any ray but one of the camera, on its front and behind.
  bool emits_in_front = false, emits_behind = false;  // false where the graph says that it never does
  bool is_constant_emission = true;                   // the same everywhere; otherwise these are zero:
  float3 constant_emission;
  float3 constant_emission_behind;

  bool Emits() const { return emits_in_front || emits_behind; }

  // Which optional members of a shading point it reads.
  bool uses_uv = false;
  bool uses_normal = false;  // for more than to scatter light
  bool uses_object = false;  // position and normal in the object's space
  bool uses_tangent = false;
  bool uses_changes = false;

  // The sun's disc, if the program shows a sky with one.
  struct Sun {
    bool is_present = false;
    float3 direction{0, 0, 1};  // towards it, world space
    float half_angle = 0;
  };
  Sun sun;

  // The image that it shows all around, if it does no more than to turn or mirror that.
  struct EnvironmentImage {
    std::shared_ptr<const Texture> texture;
    Transform to_image;  // of directions
  };
  EnvironmentImage environment_image;
};

// Adds what the surface, light or background does at a point to an empty closure list.
void EvaluateShader(const ShaderProgram& program, const ShadingPoint& point, ClosureList& closures);

}  // namespace ccl
