/*
 * Switches lights while respecting the host's visibility: a light switched on while its host hides
 * it stays disabled but is marked HiddenByHost, so IsSwitchedOn still reports it as on.
 */
#include "world/sketchup/SketchUpLights.h"

#include "world/Entity.h"

namespace world {

bool IsSwitchedOn(ConstEntity light) { return light.Get<Light>().enabled || light.Has<HiddenByHost>(); }

void SwitchLight(Entity light, bool is_on) {
  const auto* host = light.TryGet<HostLight>();
  // A light without HostLight counts as visible.
  const bool visible = !host || host->visible;
  light.Get<Light>().enabled = is_on && visible;
  if (is_on && !visible) {
    light.GetOrEmplace<HiddenByHost>();
  } else {
    light.Remove<HiddenByHost>();
  }
}

}  // namespace world
