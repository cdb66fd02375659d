#pragma once

#include <vector>

#include "openskp/Point.h"

namespace openskp {

// A placement as files hold it: a 3 x 3 matrix row by row, the translation in inches, and mostly a thirteenth value
// that divides the other twelve. Empty for the identity.
using Transform = std::vector<double>;

// The same placement with 1 as its thirteenth value, which the functions below don't apply. Fewer than twelve values
// give the identity.
Transform apply_divisor(const Transform& transform);

// First the child, then the parent.
Transform compose_transforms(const Transform& parent, const Transform& child);

Point transform_point(const Transform& transform, const Point& point);
// Not of length 1.
Point transform_normal(const Transform& transform, const Point& normal);
double transform_determinant(const Transform& transform);

}  // namespace openskp
