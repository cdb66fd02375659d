#pragma once

#include <string>

#include "SketchUpAPI/sketchup.h"
#include "util/Path.h"
#include "world/sketchup/SketchUpEnvironment.h"

// The host's image-based skies. Older hosts have no reference type for them, so these take entities. In versioned/.
namespace api {

bool HostHasEnvironments();
// Null for an entity that is none. The functions below take only what this let through.
SUEntityRef AsEnvironment(SUEntityRef entity);

std::string GetEnvironmentName(SUEntityRef environment);
// Has the host write the image into a folder. The file's path; empty when there is no folder, or after a warning.
util::Path ExtractEnvironmentHdrImage(SUEntityRef environment, const util::Path& folder);
world::SketchUpEnvironment ConvertEnvironment(SUEntityRef environment, const util::Path& image_path);

}  // namespace api
