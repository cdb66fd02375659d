#pragma once

#include <string>
#include <vector>

#include "world/sketchup/SketchUpRequests.h"

// Requests as the host's scripts read them: a compact JSON array with lengths in inches.
namespace su {

std::string LightRequestsToJson(const std::vector<world::SketchUpLightRequest>& requests);
std::string CameraRequestsToJson(const std::vector<world::SketchUpCameraRequest>& requests);

}  // namespace su
