#pragma once

#include <cstddef>
#include <functional>
#include <variant>

#include "util/ID.h"

// How the host names its objects. Entity ids hold while a model is open; persistent ids, which are 64 bits wide,
// survive saving.
namespace world {

namespace detail {

struct SuComponentDefinitionIdTag;
struct SuComponentInstanceIdTag;
struct SuGroupIdTag;
struct SuInstanceIdTag;
struct SuFaceIdTag;
struct SuMaterialIdTag;
struct SULayerIdTag;
struct SULayerFolderIdTag;
struct SuSceneIdTag;
struct SuEnvironmentIdTag;

}  // namespace detail

using SketchUpComponentDefinitionId = util::ID<detail::SuComponentDefinitionIdTag, int, -1>;
using SketchUpComponentInstanceId = util::ID<detail::SuComponentInstanceIdTag, int, -1>;
using SketchUpGroupId = util::ID<detail::SuGroupIdTag, int, -1>;
using SketchUpFaceId = util::ID<detail::SuFaceIdTag, int, -1>;
using SketchUpMaterialId = util::ID<detail::SuMaterialIdTag, int, -1>;
using SketchUpLayerId = util::ID<detail::SULayerIdTag, int, -1>;
using SketchUpLayerFolderId = util::ID<detail::SULayerFolderIdTag, int, -1>;
using SketchUpSceneId = util::ID<detail::SuSceneIdTag, int, -1>;
using SketchUpEnvironmentId = util::ID<detail::SuEnvironmentIdTag, int, -1>;

using SketchUpPersistentInstanceId = util::ID<detail::SuInstanceIdTag, long long, -1>;
using SketchUpPersistentMaterialId = util::ID<detail::SuMaterialIdTag, long long, -1>;

// The id of a component instance or of a group. The host draws both from one range, so the number alone tells two
// apart.
struct SketchUpInstanceOrGroupId {
  std::variant<SketchUpComponentInstanceId, SketchUpGroupId> id;

  bool IsGroup() const { return id.index() == 1; }
  int Value() const {
    return std::visit([](auto held) { return held.Value(); }, id);
  }

  friend bool operator==(const SketchUpInstanceOrGroupId& a, const SketchUpInstanceOrGroupId& b) {
    return a.Value() == b.Value();
  }
};

}  // namespace world

template <>
struct std::hash<world::SketchUpInstanceOrGroupId> {
  std::size_t operator()(const world::SketchUpInstanceOrGroupId& id) const noexcept {
    return std::hash<int>()(id.Value());
  }
};
