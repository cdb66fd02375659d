#pragma once

#include "faces/Outline.h"

namespace openskp {

// Joins each hole to the border around it by a bridge, then cuts off one corner after the other (Eberly, "Triangulation
// by Ear Clipping"). Of a border that crosses itself some area may stay uncovered.
std::vector<Triangle> ear_clip(Outline outline);

}  // namespace openskp
