#pragma once

#include <string>

#include "cgmath/Affine3d.h"
#include "world/scene/Light.h"

// What a scene document says about the lights of the host's model, beside their settings.
namespace world {

// Component: what the host says about a light. The user may have given it another kind. A document keeps all but
// `visible`, so that the next window knows a light that has another id by then.
struct HostLight {
  LightType type = LightType::kPoint;
  std::string name;  // empty for one without
  cgmath::Affine3d to_world = cgmath::kIdentityTransform;
  bool visible = true;
};

// Tag: the light is off only because the host hides it.
struct HiddenByHost {};

// Whether the user has the light on; the host may hide it all the same.
bool IsSwitchedOn(ConstEntity light);

// For the user. One that the host hides waits until it is shown.
void SwitchLight(Entity light, bool is_on);

// Component: what the light of the host's sun was like when the shadows were switched off. The next one begins with it.
struct FormerSketchUpSun {
  Light light;
};

}  // namespace world
