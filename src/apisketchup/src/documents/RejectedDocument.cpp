/*
 * Tells whether the user has changed settings since a snapshot was taken. The constructor stores
 * the settings by entity id, and FindChanges compares the world with them. Edits by the host are
 * bracketed by BeginHostEdits and EndHostEdits, which fold them into the snapshot so that they
 * don't count as the user's. The comparison leaves out the view and the temporary values of an
 * animation.
 */
#include "documents/RejectedDocument.h"

#include <type_traits>
#include <unordered_map>
#include <utility>
#include <variant>

#include "world/Dirty.h"
#include "world/SceneSettings.h"
#include "world/World.h"
#include "world/app/Animation.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Light.h"

namespace su {
namespace {

// Declared only for decltype, which turns the list of component types into one variant; it needs
// no body.
template <class... Once>
std::variant<Once..., world::Material, world::Texture, world::ImageData, world::Light, world::Scatter> MakeSetting(
    world::ComponentList<Once...>);
using Setting = decltype(MakeSetting(world::SceneSettings()));
using SettingsByEntity = std::unordered_map<util::UUID, Setting>;

// Without the view, and without what an animation has changed for a while.
template <class Component>
const Component& GetLasting(const Component& setting, const world::AnimationRenderMode&) {
  return setting;
}
world::Camera GetLasting(world::Camera camera, const world::AnimationRenderMode& animation) {
  // Reset on both sides of a comparison, so that moving the view is no change. The camera is a
  // copy, and the world keeps its own.
  camera.look_at = {};
  // While the animation holds a value here, that one is compared instead of the camera's current
  // one.
  camera.resolution = animation.resolution.value_or(camera.resolution);
  return camera;
}
world::RenderMethodData GetLasting(world::RenderMethodData method, const world::AnimationRenderMode& animation) {
  method.samples_per_pixel = animation.samples_per_pixel.value_or(method.samples_per_pixel);
  return method;
}

// Calls `visit` with the id and the value of every setting; of those on entities with all of `Marks` only.
template <class... Marks, class Visitor, class... Components>
void Visit(const world::World& world, Visitor visit, const std::variant<Components...>*) {
  const auto* running = world.ctx().find<world::AnimationRenderMode>();
  const world::AnimationRenderMode animation = running ? *running : world::AnimationRenderMode();
  const auto visit_all = [&]<class Component>(const Component*) {
    const auto view = world.view<const util::UUID, const Component, const Marks...>();
    for (const auto entity : view) {
      visit(view.template get<const util::UUID>(entity),
            GetLasting(view.template get<const Component>(entity), animation));
    }
  };
  (visit_all(static_cast<const Components*>(nullptr)), ...);
}
template <class... Marks, class Visitor>
void ForEachSetting(const world::World& world, Visitor visit) {
  Visit<Marks...>(world, visit, static_cast<const Setting*>(nullptr));
}

template <class... Components>
std::size_t CountSettings(const world::World& world, const std::variant<Components...>*) {
  return (world.view<const Components>().size() + ...);
}
std::size_t CountSettings(const world::World& world) {
  return CountSettings(world, static_cast<const Setting*>(nullptr));
}

SettingsByEntity GetSettings(const world::World& world) {
  SettingsByEntity settings;
  ForEachSetting(world, [&](util::UUID id, const auto& setting) { settings.emplace(id, setting); });
  return settings;
}

std::unordered_set<util::UUID> FindAbsent(const SettingsByEntity& settings, const world::World& world) {
  std::unordered_set<util::UUID> absent;
  // Starts from every stored id and strikes out those that the world still has.
  for (const auto& [id, setting] : settings) absent.insert(id);
  ForEachSetting(world, [&](util::UUID id, const auto&) { absent.erase(id); });
  return absent;
}

}  // namespace

struct RejectedDocument::Settings : SettingsByEntity {
  explicit Settings(const world::World& world) : SettingsByEntity(GetSettings(world)) {}
};

RejectedDocument::RejectedDocument(const world::World& world) : untouched_(std::make_unique<Settings>(world)) {}

RejectedDocument::~RejectedDocument() = default;

RejectedDocument::Changes RejectedDocument::FindChanges(const world::World& world) const {
  Changes changes{.setting_count = CountSettings(world)};
  std::size_t known = 0;
  ForEachSetting(world, [&]<class Component>(util::UUID id, const Component& setting) {
    const auto untouched = untouched_->find(id);
    if (untouched != untouched_->end()) ++known;
    // Null for an unknown id, and also when the id now carries another kind of setting; both count
    // as made.
    const auto* same = untouched == untouched_->end() ? nullptr : std::get_if<Component>(&untouched->second);
    if (!same || !(*same == setting)) changes.made.insert(id);
  });
  // If each stored id was met, nothing can be missing and the search is spared. With 10 stored and
  // 9 met, it runs.
  if (known < untouched_->size()) changes.removed = FindAbsent(*untouched_, world);
  return changes;
}

void RejectedDocument::BeginHostEdits(const world::World& world) {
  // A second call before the end keeps the first result, since by then the host's own edits would
  // look like the user's.
  if (!of_user_) of_user_ = FindChanges(world);
}

void RejectedDocument::EndHostEdits(const world::World& world) {
  // Taking the value also clears it, so an end without a beginning does nothing and the next
  // beginning compares anew.
  const auto of_user = std::exchange(of_user_, std::nullopt);
  if (!of_user) return;

  // The marks tell what may have changed; to compare everything would cost more than most edits.
  std::size_t setting_count = of_user->setting_count;
  ForEachSetting<world::Dirty>(world, [&]<class Component>(util::UUID id, const Component& setting) {
    // What the user had changed before the host's edits stays out of the snapshot and so remains a
    // change.
    if (of_user->made.contains(id)) return;
    // An unknown id that was not among the changes before has been added since, so the expected
    // count grows.
    if (!untouched_->contains(id)) ++setting_count;
    // A scatter is the user's, also one that was asked for in the host's menu.
    if constexpr (!std::is_same_v<Component, world::Scatter>) untouched_->insert_or_assign(id, setting);
  });

  // What was deleted left no mark.
  if (CountSettings(world) == setting_count) return;
  for (const util::UUID id : FindAbsent(*untouched_, world)) {
    // What went during the host's edits is forgotten. What the user had removed earlier stays in
    // the snapshot and goes on counting as removed.
    if (!of_user->removed.contains(id)) untouched_->erase(id);
  }
}

bool RejectedDocument::HasUserChangedSettings(const world::World& world) const {
  const Changes changes = FindChanges(world);
  return !changes.made.empty() || !changes.removed.empty();
}

}  // namespace su
