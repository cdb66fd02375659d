#pragma once

#include "cgmath/Tuple.h"

namespace engine {

// A metal as the renderer takes it, for each of red, green and blue.
struct F82TintConductor {
  cgmath::Tuple3<float> base_color;  // reflectance seen straight on
  cgmath::Tuple3<float> edge_tint;   // factor on Schlick's reflectance at about 82 degrees, 0 to 1
};

// From the complex index of refraction, in which metals are measured.
F82TintConductor ToF82TintConductor(const cgmath::Tuple3<float>& ior, const cgmath::Tuple3<float>& extinction);

}  // namespace engine
