/*
 * Holds the switch and the compensation of auto exposure as a comparable value, and declares how
 * its entity is made.
 */
#pragma once

#include "world/Forward.h"

namespace world {

struct AutoExposureData {
  bool enabled = false;
  float compensation = 0.0f;  // stops

  friend bool operator==(const AutoExposureData&, const AutoExposureData&) = default;
};

Entity CreateAutoExposureEntity(World& world, const AutoExposureData& auto_exposure);

}  // namespace world
