/*
 * Edits the mapping of all image textures of one material together, with a way back.
 * EnsureSnapshot stores the mappings when a material is first seen here; the rows then show the
 * first texture and write each changed value to the textures at once. "Reset" writes the stored
 * mappings back, and "Done" drops them, so that the next opening stores new ones.
 */
#include "scene_editor/materials/GlobalMappingEditor.h"

#include <unordered_map>
#include <vector>

#include "scene_editor/ScrollRegion.h"
#include "scene_editor/textures/ImageTextureEditor.h"
#include "scene_editor/textures/TransformEditors.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/materials/ImageMapping.h"

namespace gui {
namespace {

using Textures = std::vector<world::Entity>;

constexpr EnumOption kProjections[] = {{world::TextureMapping::kUV, "UV Mapping"},
                                       {world::TextureMapping::kBox, "Tri-Planar"}};

// Context value: what "Reset" returns to. One material has it at a time.
struct GlobalMappingEditorState {
  util::UUID material{0};
  std::unordered_map<util::UUID, world::ImageMapping> mappings_at_opening;
};

const GlobalMappingEditorState& EnsureSnapshot(world::World& world, util::UUID material, const Textures& textures) {
  auto& state = world.ctx().emplace<GlobalMappingEditorState>();
  // Storing the mappings again for the same material would make "Reset" return to edited values.
  // Another material replaces them.
  if (state.material == material) return state;
  state = {material, {}};
  for (const world::Entity texture : textures) {
    // Relies on every texture in the list having an image mapping; AddRows does the same.
    state.mappings_at_opening.emplace(texture.Get<util::UUID>(), *world::FindImageMapping(texture));
  }
  return state;
}

// Gives one value of a mapping to the textures that have the same projection.
template <class Mapping, class T>
void Share(const Textures& textures, const world::ImageMapping& edited, T Mapping::*member) {
  const auto* source = std::get_if<Mapping>(&edited);
  for (const world::Entity texture : textures) {
    const auto* own = std::get_if<Mapping>(world::FindImageMapping(texture));
    // Does nothing at all if the edited mapping is of another type, and skips single textures
    // whose projection differs.
    if (!source || !own) continue;
    Mapping mapping = *own;
    mapping.*member = source->*member;
    world::SetImageMapping(texture, mapping);
  }
}

// The rows show the first texture.
void AddRows(SceneEditorLayout& layout, const Textures& textures) {
  const world::Entity first = textures.front();
  world::TextureMapping kind = world::GetMappingKind(*world::FindImageMapping(first));
  if (layout.AddRadioGroup(
          {"Projection", kProjections, &kind, "Change texture projection for all image textures in this material."})) {
    for (const world::Entity texture : textures) world::SwitchImageMapping(texture, kind);
  }

  // Read again because the switch above may have replaced the mapping. It is a copy: the rows
  // change it, and Share then writes the one changed member to the textures, the first included.
  world::ImageMapping edited = *world::FindImageMapping(first);
  auto* box = std::get_if<world::BoxMapping>(&edited);
  if (box && AddBlendRow(layout, *box)) Share(textures, edited, &world::BoxMapping::blend);
  if (DrawMappingTransform(edited, first.GetOrEmplace<TransformLockState>())) {
    // Just one of the two calls has an effect, the one whose type the edited mapping holds.
    Share(textures, edited, &world::BoxMapping::transform);
    Share(textures, edited, &world::UvMapping::transform);
  }
}

void Restore(const Textures& textures, const GlobalMappingEditorState& state) {
  for (const world::Entity texture : textures) {
    const auto found = state.mappings_at_opening.find(texture.Get<util::UUID>());
    // A texture that joined the material after the snapshot has no entry and keeps its mapping.
    // The others get their old projection back as well as its values.
    if (found != state.mappings_at_opening.end()) world::SetImageMapping(texture, found->second);
  }
}

}  // namespace

bool DrawGlobalMappingEditor(world::World& world, world::Entity material) {
  const ScrollRegion page("GlobalMappingEditor");
  if (!page) return false;

  const Textures textures = world::GetImageTextures(world, material.Get<world::Material>());
  const GlobalMappingEditorState& state = EnsureSnapshot(world, material.Get<util::UUID>(), textures);
  SceneEditorLayout layout;
  {
    const SceneEditorLayout::Section section(layout);
    if (textures.empty()) {
      DrawWrappedText("No image textures to edit.");
    } else {
      AddRows(layout, textures);
    }
  }

  const bool done = DrawButton("Done", "Return to normal material editing.");
  ImGui::SameLine();
  if (DrawButton("Reset", "Reset all texture mapping settings to their original state.")) Restore(textures, state);
  // Comes last because state refers to the value erased here, and Restore still reads it.
  if (done) world.ctx().erase<GlobalMappingEditorState>();
  return done;
}

}  // namespace gui
