#pragma once

#include "world/scene/Light.h"

// What a scene document says about the lights of the host's model, beside their settings.
namespace world {

// Tag: the light is off only because the host hides it. Whoever switches a light off removes the tag from all its
// copies, or those that are hidden would come back on.
struct HiddenByHost {};

// Component: what the light of the host's sun was like when the shadows were switched off. The next one begins with it.
struct FormerSketchUpSun {
  Light light;
};

}  // namespace world
