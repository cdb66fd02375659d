#pragma once

#include <cstdint>

namespace ccl {

// The steps of a shader program. In the code follow the register of the result and those of the operands; what stands
// in brackets are plain numbers. "3" and "4" are lengths in registers; everything else is one register.
enum class Operation : std::uint16_t {
  // ---- Numbers ----
  kAdd,          // a, b
  kSubtract,     // a, b
  kMultiply,     // a, b
  kSine,         // a
  kMinimum,      // a, b
  kMaximum,      // a, b
  kLessThan,     // a, b
  kWrap,         // value, end, end
  kMultiplyAdd,  // a, b, c
  kClamp,        // value, minimum, maximum
  kMix,          // factor, a, b

  // ---- Colours and vectors: results are 3 long unless a length is given ----
  kPack,            // x, y, z
  kMixColor,        // factor, a3, b3
  kInvert,          // factor, colour3
  kGamma,           // colour3, exponent
  kRgbToHsl,        // colour3
  kHslToRgb,        // colour3
  kLuminance,       // colour3 -> 1
  kAverage,         // vector3 -> 1
  kBlackbody,       // kelvin
  kMappingMatrix,   // location3, rotation3, scale3 -> 12
  kTransformPoint,  // vector3, matrix12
  kRotateZ,         // vector3, centre3, angle
  kDotProduct,      // a3, b3 -> 1

  // ---- Textures without an image ----
  kChecker,     // position3, scale -> 1
  kNoise,       // position3, scale, detail, roughness, distortion, [normalize] -> 1
  kNoiseColor,  // as above

  // ---- From here on results depend on the point that is shaded ----
  kFirstOfPoint,

  kImage = kFirstOfPoint,  // position3, [texture] -> 4
  kImageBox,               // position3, blend, aspect, [texture, axis]: of the sides on one axis, or -1 for all -> 4
  kEnvironment,            // direction3, [texture] -> 4
  kSky,                    // [sky]
  kIes,                    // strength, [file] -> 1

  kNormal,
  kTrueNormal,
  kIncoming,
  kTangent,
  kUv,              // [change]: 0 here, 1 and 2 a bit aside
  kObjectPosition,  // [change]
  kBackFacing,      // -> 1
  kIsRay,           // [bits of RayKind] -> 1
  kRayLength,       // -> 1

  kNormalMap,     // colour3, strength
  kNormalMapBox,  // colour3 of the sides on x, y and z, strength, blend, matrix12 to the image
  kBump,          // height, height at dx, height at dy, normal3, strength, distance
  kFresnel,       // ior, normal3 -> 1

  // ---- Jumps ----
  kSkipIfZero,            // value, [distance, two numbers]
  kSkipUnlessScattering,  // [distance, two numbers]

  // ---- Closures: the first operand is the weight. No result. A normal of zero stands for the surface's own. ----
  kEmission,     // weight, colour3, strength
  kTransparent,  // weight, colour3
  kDiffuse,      // weight, colour3, normal3
  kTranslucent,  // weight, colour3, normal3
  kGlossy,       // weight, colour3, normal3, roughness
  kRefraction,   // weight, colour3, normal3, roughness, ior
  kGlass,        // weight, colour3, normal3, roughness, ior
  kMetallic,     // weight, colour3, normal3, roughness, edge tint3, anisotropy, rotation, tangent3
  // Starts from parameters that are ready in the program and replaces what varies:
  kPrincipled,  // weight, [parameters], [count], and as often: [place among the parameters], number
  // What a principled surface lets through and sends out, for rays that need no more. Skipped when scattering is
  // wanted.
  kPrincipledGlow,  // weight, alpha, emission colour3, emission strength
  kAov,             // colour3
};

}  // namespace ccl
