#include "documents/RejectedDocument.h"

#include <unordered_map>
#include <utility>
#include <variant>

#include "world/World.h"
#include "world/app/Animation.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/AutoExposureData.h"
#include "world/rendering/BloomGlareData.h"
#include "world/rendering/RenderMethodData.h"
#include "world/rendering/ToneMappingData.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"

namespace su {
namespace {

using Setting = std::variant<world::Camera, world::RenderMethodData, world::ToneMappingData, world::BloomGlareData,
                             world::AutoExposureData, world::EnvironmentData, world::Material, world::Texture,
                             world::ImageData, world::Light, world::Scatter>;
using SettingsByEntity = std::unordered_map<util::UUID, Setting>;

template <class... Components>
void Collect(const world::World& world, std::unordered_map<util::UUID, std::variant<Components...>>& settings) {
  const auto collect = [&](const auto& view) {
    for (const auto& [entity, id, component] : view.each()) settings.emplace(id, component);
  };
  (collect(world.view<const util::UUID, const Components>()), ...);
}

// Without the view, and without what an animation has changed for a while.
SettingsByEntity GetSettings(const world::World& world) {
  SettingsByEntity settings;
  Collect(world, settings);

  const auto* running = world.ctx().find<world::AnimationRenderMode>();
  const world::AnimationRenderMode animation = running ? *running : world::AnimationRenderMode();
  for (auto& [id, setting] : settings) {
    if (auto* camera = std::get_if<world::Camera>(&setting)) {
      camera->look_at = {};
      camera->resolution = animation.resolution.value_or(camera->resolution);
    } else if (auto* method = std::get_if<world::RenderMethodData>(&setting)) {
      method->samples_per_pixel = animation.samples_per_pixel.value_or(method->samples_per_pixel);
    }
  }
  return settings;
}

bool HaveSame(const SettingsByEntity& a, const SettingsByEntity& b, util::UUID id) {
  const auto in_a = a.find(id), in_b = b.find(id);
  if (in_a == a.end() || in_b == b.end()) return in_a == a.end() && in_b == b.end();
  return in_a->second == in_b->second;
}

}  // namespace

struct RejectedDocument::Settings : SettingsByEntity {
  explicit Settings(const world::World& world) : SettingsByEntity(GetSettings(world)) {}
};

RejectedDocument::RejectedDocument(const world::World& world) : untouched_(std::make_unique<Settings>(world)) {}

RejectedDocument::~RejectedDocument() = default;

void RejectedDocument::BeginHostEdits(const world::World& world) {
  if (!before_host_edits_) before_host_edits_ = std::make_unique<Settings>(world);
}

void RejectedDocument::EndHostEdits(const world::World& world) {
  const auto before = std::move(before_host_edits_);
  if (!before) return;

  const SettingsByEntity after = GetSettings(world);
  for (const auto& [id, setting] : *before) {
    if (!after.contains(id)) untouched_->erase(id);
  }
  for (const auto& [id, setting] : after) {
    // A scatter is the user's, also one that was asked for in the host's menu.
    if (std::holds_alternative<world::Scatter>(setting)) continue;
    if (HaveSame(*untouched_, *before, id)) untouched_->insert_or_assign(id, setting);
  }
}

bool RejectedDocument::HasUserChangedSettings(const world::World& world) const {
  return GetSettings(world) != *untouched_;
}

}  // namespace su
