#pragma once

#include "util/array.h"
#include "util/types.h"

namespace ccl {

// For each vertex the mean normal of its triangles, weighted by their angles there: so it doesn't matter how a face is
// divided into triangles.
SharedArray<float3> ComputeVertexNormals(const std::vector<float3>& vertices, const std::vector<int>& triangles);

}  // namespace ccl
