/*
 * Selects lights so that all copies of one host light go together. Linked lights share a valid
 * SketchUpPersistentInstanceId; a light without one stands alone. SetLightSelection and
 * ToggleLightSelection expand an id to its linked lights, change the SelectedLights in the context
 * and finish with UpdatePrimaryAndShow, which keeps the primary light among the selected ones.
 */
#include "world/scene/LightSelection.h"

#include <algorithm>
#include <unordered_map>

#include "world/World.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpIds.h"

namespace world {

namespace {

bool Contains(const std::vector<util::UUID>& ids, util::UUID id) { return std::ranges::find(ids, id) != ids.end(); }

// Keeps the existing order and also drops repeats within more.
void AppendNew(std::vector<util::UUID>& ids, const std::vector<util::UUID>& more) {
  for (const util::UUID id : more) {
    if (!Contains(ids, id)) ids.push_back(id);
  }
}

// The id that copies of one host light share; invalid for a light of its own.
SketchUpPersistentInstanceId GetLinkId(ConstEntity light) {
  const auto* id = light.TryGet<SketchUpPersistentInstanceId>();
  return id ? *id : SketchUpPersistentInstanceId();
}

void UpdatePrimaryAndShow(World& world, SelectedLights& selected) {
  if (selected.ids.empty()) {
    selected.primary.reset();
  } else if (!selected.primary || !Contains(selected.ids, *selected.primary)) {
    // A primary that is still selected stays; otherwise the last selected light takes over.
    selected.primary = selected.ids.back();
  }

  // An empty selection asks for no tab change or scrolling.
  if (!selected.primary) return;
  world.ctx().emplace<SelectLightTabRequest>();
  world.ctx().emplace<ScrollToLightSelectionRequest>();
}

}  // namespace

std::vector<util::UUID> GetLinkedLightIds(const World& world, util::UUID light_id) {
  const auto light = world.GetByUUID(light_id);
  const auto link_id = light ? GetLinkId(*light) : SketchUpPersistentInstanceId();
  // An id that isn't in the world comes back alone as well, so the result is not proof that the
  // light exists.
  if (!link_id.IsValid()) return {light_id};

  std::vector<util::UUID> linked;
  for (const auto& [id, other_link, light_data] : world.view<SketchUpPersistentInstanceId, Light>().each()) {
    if (other_link == link_id) linked.push_back(world.get<util::UUID>(id));
  }
  return linked;
}

// Lights with links 5, none and 5, in view order, give two groups: the first and third together,
// the second alone.
std::vector<std::vector<util::UUID>> GetLinkedLightGroups(const World& world) {
  std::vector<std::vector<util::UUID>> groups;
  std::unordered_map<SketchUpPersistentInstanceId, std::size_t> group_of;
  for (const auto id : world.view<Light>()) {
    const auto link_id = GetLinkId(world.GetEntity(id));
    // An invalid link never enters the map, as the first test ends the expression. The size is
    // taken before the group is appended and is therefore its index.
    const bool is_new = !link_id.IsValid() || group_of.emplace(link_id, groups.size()).second;
    if (is_new) groups.emplace_back();
    auto& group = is_new ? groups.back() : groups[group_of.at(link_id)];
    group.push_back(world.get<util::UUID>(id));
  }
  return groups;
}

void SetLightSelection(World& world, std::vector<util::UUID> light_ids) {
  auto* selected = world.ctx().find<SelectedLights>();
  // SelectedLights must already be in the context; it isn't created here.
  if (!selected) return;

  selected->ids.clear();
  for (const util::UUID id : light_ids) AppendNew(selected->ids, GetLinkedLightIds(world, id));
  UpdatePrimaryAndShow(world, *selected);
}

void SelectLight(World& world, util::UUID light_id) { SetLightSelection(world, {light_id}); }

void ToggleLightSelection(World& world, util::UUID light_id) {
  auto* selected = world.ctx().find<SelectedLights>();
  if (!selected) return;

  const std::vector<util::UUID> linked = GetLinkedLightIds(world, light_id);
  // One selected copy is enough to deselect all of them, so a partly selected group is cleared,
  // not completed.
  const auto removed = std::erase_if(selected->ids, [&](util::UUID id) { return Contains(linked, id); });
  if (removed == 0) AppendNew(selected->ids, linked);
  UpdatePrimaryAndShow(world, *selected);
}

}  // namespace world
