#pragma once

#include "world/Forward.h"
#include "world/scene/Environment.h"

// People go from a plain colour to an HDRI or a sky and back to compare their light. Each kind of the environment comes
// back as it was left, for as long as the window shows this scene.
namespace gui {

// Called once a frame, as agents and the host change the environment too.
void RememberEnvironment(world::World& world);

// The environment becomes one of this kind, by default a new one. Returns false, and nothing changes, for an HDRI that
// nobody has chosen yet.
bool SwitchEnvironment(world::World& world, world::Entity environment, world::EnvironmentType type);

void ForgetEnvironmentKinds(world::Entity environment);

}  // namespace gui
