#pragma once

#include <vector>

#include "util/Path.h"
#include "world/sketchup/SketchUpEnvironment.h"

// What a scene document says about the pictures of the host's model, so that its changes can be told from the user's.
namespace world {

// Component of a material of the host: which pictures the render material was last given, by the places of the host's
// textures. A place is empty while it never had one.
struct SketchUpPictures {
  std::vector<util::Path> paths;
};

// Component of the render's environment: the one of the host's whose place it took last, as that was then. The user may
// have chosen another sky since.
struct FollowedSketchUpEnvironment : SketchUpEnvironment {};

}  // namespace world
