#pragma once

namespace cgmath {

// Six floats: the linear part row by row, then the translation. A default one is all zero, not the identity.
struct Affine2d {
  float m00 = 0.0f, m01 = 0.0f, m10 = 0.0f, m11 = 0.0f;
  float tx = 0.0f, ty = 0.0f;

  friend constexpr bool operator==(const Affine2d&, const Affine2d&) = default;
};

}  // namespace cgmath
