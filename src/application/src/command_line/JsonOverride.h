#pragma once

#include <nlohmann/json_fwd.hpp>
#include <optional>

#include "util/UUID.h"
#include "world/Forward.h"

// Changes to a scene, written in the terms of the scene document:
//   {"camera": {...}, "render_method": {...}, ...        replace the scene's settings as a whole
//    "materials": [{"name": "Oak", "data": {...}, "textures": {"color": {"r": 1, "g": 0, "b": 0}}}],
//    "lights": [{"name": "Lamp", "enabled": false}]}     change what they name in the scene's own
namespace application {

// What can't be applied is logged and left out. Throws when a value is of the wrong kind; what came before it stays.
void ApplyJsonOverrideDocument(world::World& world, const nlohmann::json& document);

// Makes a texture from its short form: a number, a colour, or a type with its data, image and inner textures. Empty,
// with a line in the log, when the description is none of these.
std::optional<util::UUID> CreateTextureFromOverride(world::World& world, const nlohmann::json& description);

}  // namespace application
