#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "util/UUID.h"
#include "world/Forward.h"
#include "world/sketchup/SketchUpIds.h"

// The blocks of the page "SketchUp", which shows developers the host's model as it was reported.
namespace gui {

// Context value: the rows whose details are shown.
struct SketchUpInspectorSelection {
  std::optional<world::SketchUpSceneId> scene;
  util::UUID definition{0};
  util::UUID instance{0};
  util::UUID environment{0};
  util::UUID material{0};
};

// SketchUpViewBlocks.cpp
void DrawViewBlock(world::World& world);
void DrawShadowsBlock(world::World& world);
void DrawScenesBlock(world::World& world);
// "2024-06-21 12:00:00 UTC", or "N/A" for a time before 1970 or beyond the calendar.
std::string FormatUtcTimestamp(std::int64_t seconds);

// SketchUpModelBlocks.cpp
void DrawModelBlock(world::World& world);
void DrawDefinitionsBlock(world::World& world);
void DrawInstancesBlock(world::World& world);
void DrawLayersBlock(world::World& world);
void DrawSkatterBlock(world::World& world);
void DrawObjectTreeBlock(world::World& world);

// SketchUpLookBlocks.cpp
void DrawEnvironmentsBlock(world::World& world);
void DrawMaterialsBlock(world::World& world);

}  // namespace gui
