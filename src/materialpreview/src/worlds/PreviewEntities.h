#pragma once

#include <memory>
#include <string>

#include "cgmath/Color.h"
#include "imaging/Image.h"
#include "world/World.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Mesh.h"

// What the preview worlds are put together from.
namespace materialpreview {

template <class Component>
util::UUID CreateNamed(world::World& world, const std::string& name, Component component) {
  const world::Entity entity = world.CreateEntity(name);
  entity.Emplace<Component>(std::move(component));
  return entity.Get<util::UUID>();
}

// White glass, until the material that is to be shown takes its place.
util::UUID CreatePreviewMaterial(world::World& world);
util::UUID CreatePbrMaterial(world::World& world, const std::string& name, cgmath::RgbColor<float> color,
                             float roughness);

util::UUID CreateNamedMeshEntity(world::World& world, const std::string& name, world::TriangleMesh mesh);
// Shows the mesh where its vertices are.
void CreateNamedObjectEntity(world::World& world, const std::string& name, util::UUID mesh, bool visible = true);

// The camera of the materials' worlds.
world::Camera MakePreviewCamera(cgmath::Point3f position, cgmath::Point3f target, float fov_degrees);

// Puts the image into the world, and returns an environment that shows it.
world::EnvironmentData CreateImageEnvironment(world::World& world, const std::string& image_name,
                                              std::shared_ptr<const imaging::Image<float>> pixels);

}  // namespace materialpreview
