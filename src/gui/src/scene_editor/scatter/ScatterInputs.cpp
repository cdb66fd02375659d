/*
 * Draws the sections "Surfaces" and "Objects" of a scatter, with one card per input and buttons to
 * add more. Both kinds of input share the vector Scatter::inputs and are told apart by their role,
 * so DrawCards walks the whole vector and skips the other role. An input's position in that vector
 * is also its key into ScatterSources, which tells what was found in the SketchUp model. The two
 * public functions return whether the inputs changed and leave marking the entity to the caller.
 */
#include "scene_editor/scatter/ScatterInputs.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>
#include <vector>

#include "scene_editor/FieldRows.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/scatter/ScatterSelection.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpMaterial.h"

namespace gui {
namespace {

using world::ScatterInput;
using world::ScatterInputRole;
using world::ScatterMaterialRef;

// One that the host has yet to look for doesn't count.
bool IsMissing(const world::ScatterSources& sources, std::size_t index) {
  // The results can be shorter than the inputs. With three inputs and two results, the third one
  // is still open and not missing.
  return index < sources.resolved.size() && !sources.resolved[index];
}

// Both conditions are needed: an input with the model root as reference counts as loose geometry
// just in the role of a surface.
bool IsLooseGeometry(const ScatterInput& input) {
  return input.role == ScatterInputRole::kSurface && input.ref.type == world::ScatterRefType::kModelRoot;
}

// Kept apart because an edit is already done when the card returns, while a removal is left to
// DrawCards.
struct CardResult {
  bool changed = false;
  bool removed = false;
};

// The first line of a card, or its rest. Returns whether the user removed the input.
bool DrawTitle(const char* warning, const std::string& name, const std::string& note = {}) {
  if (warning) DrawWarningSign(warning);
  const float button = ImGui::GetFrameHeight();
  // A function and not a value, since the room shrinks as items are placed. It keeps space for the
  // remove button and the gap before it.
  const auto get_room = [&] { return ImGui::GetContentRegionAvail().x - button - ImGui::GetStyle().ItemSpacing.x; };
  // With a note the name gets at most 60 percent of the room. Of 200 units that is 120, and the
  // note then gets what is left after the name as drawn.
  DrawLabel(Shorten(name, get_room() * (note.empty() ? 1 : 0.6f)).c_str());
  ImGui::SameLine();
  if (!note.empty()) {
    ImGui::TextDisabled("%s", Shorten(note, get_room()).c_str());
    ImGui::SameLine();
  }
  // Moves the button to the right edge. The lower bound of 0 keeps the cursor from going back over
  // the text when the card is too narrow.
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + std::max(ImGui::GetContentRegionAvail().x - button, 0.0f));
  return DrawGlyphButton("\uE1B0###Remove", "Remove from the scatter");
}

template <class DrawCard>
bool DrawCards(std::vector<ScatterInput>& inputs, ScatterInputRole role, const char* empty_text, DrawCard draw_card) {
  if (std::ranges::count(inputs, role, &ScatterInput::role) == 0) ImGui::TextDisabled("%s", empty_text);

  bool changed = false;
  // The removal waits until the loop is over. Erasing inside it would shift the later inputs and
  // invalidate the reference a card works with. One removal per frame is enough, as it comes from
  // a click.
  std::optional<std::ptrdiff_t> removed;
  for (std::size_t i = 0; i < inputs.size(); ++i) {
    if (inputs[i].role != role) continue;
    // The cards have the same labels inside, so the position tells their widgets apart.
    const ScopedId id(static_cast<int>(i));
    const Card card({.padding = Scaled(8, 8)});
    const CardResult result = draw_card(inputs[i], i);
    changed |= result.changed;
    if (result.removed) removed = static_cast<std::ptrdiff_t>(i);
  }
  if (removed) inputs.erase(inputs.begin() + *removed);
  return changed || removed;
}

// The host's materials that are painted on a surface, by name; then those that were chosen and are no longer there.
std::vector<ScatterMaterialRef> ListCandidates(const world::World& world, const ScatterInput& input,
                                               const world::ScatterSurfaceSource* surface) {
  // A set, because many objects and triangles share a material, which should be listed once.
  std::set<util::UUID> painted;
  // Without a surface the loop has nothing to visit, and the list consists of the materials chosen
  // earlier.
  for (const util::UUID id : surface ? surface->objects : std::vector<util::UUID>()) {
    const auto* object = world::FindComponent<world::Object>(world, id);
    if (!object) continue;
    if (object->material_id) painted.insert(*object->material_id);
    const auto* mesh = world::FindComponent<world::Mesh>(world, object->mesh_id);
    // Faces can be painted differently from their object, so the materials of the triangles count
    // as well.
    if (mesh) painted.insert(mesh->mesh->triangle_material.begin(), mesh->mesh->triangle_material.end());
  }

  std::vector<ScatterMaterialRef> candidates;
  for (const util::UUID id : painted) {
    const auto* material = world::FindComponent<world::SketchUpMaterial>(world, id);
    // A painted id without a SketchUpMaterial is left out, since a reference needs the persistent
    // id and the name from there.
    if (material) candidates.push_back({material->persistent_id, material->name});
  }
  // Stable, so materials of the same name stay in the order of their ids and don't swap places
  // between frames.
  std::ranges::stable_sort(candidates, {}, &ScatterMaterialRef::name);
  // A chosen material that is no longer painted anywhere must remain in the list, or the user
  // could not untick it.
  for (const ScatterMaterialRef& chosen : input.materials) {
    const auto is_chosen = [&](const ScatterMaterialRef& other) { return world::IsSameScatterMaterial(chosen, other); };
    if (std::ranges::none_of(candidates, is_chosen)) candidates.push_back(chosen);
  }
  return candidates;
}

std::string DescribeMaterials(const ScatterInput& input) {
  // Sorts the names and keeps equal ones: two materials named Brick and one named Oak read "Brick,
  // Brick, Oak". An empty choice stands for no filter, hence "All materials".
  std::multiset<std::string> names;
  for (const ScatterMaterialRef& material : input.materials) names.insert(material.name);
  return names.empty() ? "All materials" : fmt::to_string(fmt::join(names, ", "));
}

bool DrawMaterialChoices(ScatterInput& input, const std::vector<ScatterMaterialRef>& candidates, float max_width) {
  const ScopedColors rows = UseRowColors();
  // A click while nothing is chosen isn't a change, as the filter is already empty.
  bool changed = ImGui::Selectable("All materials", input.materials.empty()) && !input.materials.empty();
  if (changed) input.materials.clear();
  ImGui::Separator();
  if (candidates.empty()) ImGui::TextDisabled("The surface has no materials.");
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    // The checkbox edits a local copy. The input itself is changed by the toggle below, which runs
    // just when the box was clicked.
    bool chosen = world::HasScatterSurfaceMaterial(input, candidates[i]);
    // Names may be equal, or become equal once shortened, so the position is added to keep the
    // rows apart.
    const std::string label = MakeLabel(Shorten(candidates[i].name, max_width), std::to_string(i));
    if (!ImGui::Checkbox(label.c_str(), &chosen)) continue;
    world::ToggleScatterSurfaceMaterial(input, candidates[i]);
    changed = true;
  }
  return changed;
}

bool DrawMaterialFilter(const world::World& world, ScatterInput& input, const world::ScatterSurfaceSource* surface) {
  DrawLabel("Materials");
  // The combo's width without its arrow button, which is as wide as the frame is high, and without
  // the padding on both sides.
  const float text_width =
      ImGui::GetContentRegionAvail().x - ImGui::GetFrameHeight() - 2 * ImGui::GetStyle().FramePadding.x;
  const std::string preview = MakeLabel(Shorten(DescribeMaterials(input), text_width), "");
  ImGui::SetNextItemWidth(-FLT_MIN);
  if (!ImGui::BeginCombo("##Materials", preview.c_str(), ImGuiComboFlags_HeightLargest)) {
    SetTooltipIfAny(
        "Limits the scatter to the faces with these materials. Paint faces in SketchUp to decide where the scatter "
        "goes.");
    return false;
  }
  // The candidates are collected only while the list is open, because this goes through the
  // triangles of the surface's meshes. EndCombo belongs to an opened combo alone, so the closed
  // case returns above.
  const bool changed = DrawMaterialChoices(input, ListCandidates(world, input, surface), text_width);
  ImGui::EndCombo();
  return changed;
}

CardResult DrawSurface(const world::World& world, ScatterInput& input, const world::ScatterSources& sources,
                       std::size_t index) {
  // A surface that has no source yet gives null. The card is drawn all the same, and its filter
  // then offers the materials chosen earlier.
  const auto found = std::ranges::find(sources.surfaces, index, &world::ScatterSurfaceSource::input_index);
  const world::ScatterSurfaceSource* surface = found == sources.surfaces.end() ? nullptr : &*found;
  const char* warning = nullptr;
  // A missing surface takes precedence over missing materials, as the card has room for one
  // warning.
  if (IsMissing(sources, index)) {
    warning = input.materials.empty() ? "The surface was not found in the SketchUp model."
                                      : "The surface or its materials were not found in the SketchUp model.";
  } else if (surface && surface->missing_materials > 0) {
    warning = "Some of the materials of the surface were not found in the SketchUp model.";
  }
  // The title goes first since it is the top line of the card. Its answer is kept until the filter
  // below has been drawn.
  const bool removed = DrawTitle(warning, IsLooseGeometry(input) ? "Loose geometry" : input.ref.name);
  return {DrawMaterialFilter(world, input, surface), removed};
}

// object_index counts the objects alone and picks the color. For the inputs surface, object,
// object the positions are 0, 1 and 2, while the objects get the colors 0 and 1.
CardResult DrawObject(SceneEditorLayout& layout, ScatterInput& input, bool missing, std::size_t object_index) {
  const auto [r, g, b] = world::GetScatterObjectColor(object_index);
  // ImGui's own color tooltip is switched off, as the next line sets one that explains the color.
  ImGui::ColorButton("##Color", {r, g, b, 1}, ImGuiColorEditFlags_NoTooltip | ImGuiColorEditFlags_NoDragDrop);
  SetTooltipIfAny("Color of this object in the preview in the SketchUp viewport.");
  ImGui::SameLine();
  const bool removed = DrawTitle(missing ? "The component was not found in the SketchUp model." : nullptr,
                                 input.ref.name, input.material ? input.material->name : "");
  layout.AddLabel("Weight",
                  "How often this object is picked compared to the others. An object with weight 2 shows up twice as "
                  "often as one with weight 1, at 0 it isn't scattered.");
  return {DrawFloatSlider(Slider("Weight", input.weight, {0, 10}, nullptr, nullptr)), removed};
}

}  // namespace

bool DrawScatterSurfaces(world::World& world, world::Entity entity, SceneEditorLayout& layout) {
  const SceneEditorLayout::Section section(layout, "Surfaces");
  auto& scatter = entity.Get<world::Scatter>();
  const auto& sources = entity.Get<world::ScatterSources>();
  bool changed = DrawCards(scatter.inputs, ScatterInputRole::kSurface, "No surface yet.",
                           [&](ScatterInput& input, std::size_t i) { return DrawSurface(world, input, sources, i); });

  const auto& selection = world.ctx().get<world::SketchUpSelection>();
  const bool can_add = selection.HasTopLevelInstance();
  // The part after ## isn't shown but belongs to the widget's id. It separates this button from
  // the one with the same text under "Objects".
  if (DrawButton("Add SketchUp Selection##Surfaces",
                 can_add ? "Adds the groups and components selected in SketchUp as surfaces."
                         : "Select a group or component in SketchUp. It can't be nested inside another group or "
                           "component.",
                 can_add)) {
    // Counts as a change only if something was added.
    changed |= world::AddScatterSurfaces(entity, selection.instances) > 0;
  }
  SameLineIfFits(GetButtonWidth("Add Loose Geometry"));
  // Available until the scatter has the loose geometry as a surface, so this button can't add it
  // twice.
  if (DrawButton("Add Loose Geometry", "Scatters on the faces of the model that aren't part of a group or component.",
                 std::ranges::none_of(scatter.inputs, IsLooseGeometry))) {
    ScatterInput loose_geometry;
    loose_geometry.ref.type = world::ScatterRefType::kModelRoot;
    changed |= world::AddScatterInput(scatter, loose_geometry);
  }
  return changed;
}

bool DrawScatterObjects(world::World& world, world::Entity entity, SceneEditorLayout& layout) {
  const SceneEditorLayout::Section section(layout, "Objects");
  const auto& sources = entity.Get<world::ScatterSources>();
  // Starts at 0 in each frame and is raised by the card function, which DrawCards calls for
  // objects alone and in the order of the inputs.
  std::size_t count = 0;
  bool changed = DrawCards(
      entity.Get<world::Scatter>().inputs, ScatterInputRole::kObject, "No objects yet.",
      [&](ScatterInput& input, std::size_t i) { return DrawObject(layout, input, IsMissing(sources, i), count++); });

  const auto& selection = world.ctx().get<world::SketchUpSelection>();
  // Less strict than for surfaces: any selected instance will do, it needn't be at the top level
  // of the model.
  const bool can_add = !selection.instances.empty();
  if (DrawButton("Add SketchUp Selection##Objects",
                 can_add ? "Adds the groups and components selected in SketchUp as objects to scatter."
                         : "Select the groups or components to scatter in SketchUp.",
                 can_add)) {
    changed |= world::AddScatterObjects(entity, selection.instances) > 0;
  }
  return changed;
}

}  // namespace gui
