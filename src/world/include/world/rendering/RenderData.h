#pragma once

#include <memory>

#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/RenderMethod.h"
#include "world/rendering/SharedTable.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"

namespace world {

struct LightRenderData {
  Light light;
  LightToWorld light_to_world;
};

// Everything that the path tracer needs to know about a scene, at one moment. The parts are never changed, and the next
// snapshot shares those that are still true: the same pointer means that nothing changed. No part is ever null.
struct RenderData {
  template <class T>
  using Part = std::shared_ptr<const T>;
  template <class T>
  using Table = SharedTable<T>;

  Part<Table<ImageData>> images = std::make_shared<Table<ImageData>>();
  Part<Table<Texture>> textures = std::make_shared<Table<Texture>>();
  Part<Table<Material>> materials = std::make_shared<Table<Material>>();
  Part<Camera> camera = std::make_shared<Camera>();
  Part<RenderMethodData> render_method = std::make_shared<RenderMethodData>();
  Part<EnvironmentData> environment = std::make_shared<EnvironmentData>();
  Part<Table<LightRenderData>> lights = std::make_shared<Table<LightRenderData>>();
  Part<Table<Mesh>> meshes = std::make_shared<Table<Mesh>>();
  Part<Table<Object>> objects = std::make_shared<Table<Object>>();
  Part<Table<Part<ScatterInstanceData>>> scatters = std::make_shared<Table<Part<ScatterInstanceData>>>();
};

}  // namespace world
