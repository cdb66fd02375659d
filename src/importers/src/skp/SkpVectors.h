/*
 * Narrows points to float vectors of the caller's type; scaling to metres comes first, before
 * precision is lost.
 */
#pragma once

#include "openskp/Point.h"

namespace importer {

template <typename Vector>
Vector ToFloats(const openskp::Point& p) {
  return {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)};
}

template <typename Vector>
Vector ToMetres(const openskp::Point& inches) {
  return ToFloats<Vector>(inches * openskp::kMetresPerInch);
}

}  // namespace importer
