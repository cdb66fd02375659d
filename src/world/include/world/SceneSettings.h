#pragma once

#include <type_traits>

#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"

namespace world {

template <class... Components>
struct ComponentList {};

template <class... Some, class... Others>
ComponentList<Some..., Others...> operator+(ComponentList<Some...>, ComponentList<Others...>) {
  return {};
}

// The settings that a scene has once. Documents keep all that stand here; a new model begins with new ones; imports,
// overrides and dumps of a scene pass them on.
using SceneSettings =
    ComponentList<Camera, RenderMethodData, EnvironmentData, ToneMappingData, BloomGlareData, AutoExposureData>;

// Calls `visit` with the std::type_identity of each kind.
template <class Visitor>
void ForEachKindOfSettings(Visitor visit) {
  [&]<class... Kinds>(ComponentList<Kinds...>) { (visit(std::type_identity<Kinds>()), ...); }(SceneSettings());
}

}  // namespace world
