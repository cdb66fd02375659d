#pragma once

#include "util/array.h"
#include "util/types.h"

namespace ccl {

// For each vertex the mean normal of its triangles, weighted by their areas.
SharedArray<float3> ComputeVertexNormals(const std::vector<float3>& vertices, const std::vector<int>& triangles);

}  // namespace ccl
