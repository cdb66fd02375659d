/*
 * Brings the renderer's scene up to date with a snapshot by comparing each part with the one
 * applied last. A part that differs is remembered and passed to its updater; some updaters also
 * run because something they depend on changed. Render method and materials come first, meshes
 * come before the objects and scatters that refer to them, and shaders are assigned to geometry
 * last, when both sides exist.
 */
#include "updater/SceneUpdater.h"

#include <spdlog/spdlog.h>

#include <chrono>
#include <variant>

namespace engine {

namespace {

// Dereferences the render method, so neither the snapshot nor the applied data may have a null
// one.
bool ShowsGeometricNormals(const world::RenderData& data) {
  return data.render_method->method == world::RenderMethod::kGeometricNormals;
}

}  // namespace

SceneUpdater::SceneUpdater(ccl::Scene& scene)
    : camera_updater_(scene),
      environment_updater_(scene),
      geometry_updater_(scene),
      light_updater_(scene),
      material_map_updater_(scene),
      material_updater_(scene),
      render_method_updater_(scene) {}

// The two parameter structs are written only when the camera or the render method changed. The
// caller must therefore keep them between calls, not pass fresh ones.
void SceneUpdater::Update(const world::RenderData& snapshot, ccl::BufferParams& buffer_params,
                          ccl::SessionParams& session_params) {
  const auto start = std::chrono::steady_clock::now();

  // These compare the pointers to the parts, not their contents: a table edited in place would
  // pass for unchanged. All comparisons are made before the first part is applied, as applying
  // overwrites the old pointers.
  const bool images_changed = snapshot.images != applied_.images;
  const bool textures_changed = snapshot.textures != applied_.textures;
  const bool materials_changed = snapshot.materials != applied_.materials;
  const bool camera_changed = snapshot.camera != applied_.camera;
  const bool render_method_changed = snapshot.render_method != applied_.render_method;
  const bool environment_changed = snapshot.environment != applied_.environment;
  const bool lights_changed = snapshot.lights != applied_.lights;
  const bool meshes_changed = snapshot.meshes != applied_.meshes;
  const bool objects_changed = snapshot.objects != applied_.objects;
  const bool scatters_changed = snapshot.scatters != applied_.scatters;

  // Shaders write the geometric normal only while it is shown.
  const bool normals_switched = ShowsGeometricNormals(snapshot) != ShowsGeometricNormals(applied_);

  if (render_method_changed) {
    applied_.render_method = snapshot.render_method;
    render_method_updater_.Update(*snapshot.render_method, session_params);
  }

  MaterialUpdateResult materials;
  if (images_changed || textures_changed || materials_changed || normals_switched) {
    applied_.images = snapshot.images;
    applied_.textures = snapshot.textures;
    applied_.materials = snapshot.materials;
    // Gets the applied data, not the snapshot. Its images, textures, materials and render method
    // are up to date by now, but its camera, lights and geometry may still be the previous ones.
    materials = material_updater_.Update(applied_, normals_switched);
  }

  if (camera_changed) {
    applied_.camera = snapshot.camera;
    camera_updater_.Update(*snapshot.camera, buffer_params);
  }

  // New images concern the environment only if it shows a texture.
  const bool background_image_changed =
      images_changed && std::holds_alternative<world::TextureEnvironment>(snapshot.environment->data);
  if (environment_changed || background_image_changed || normals_switched) {
    applied_.environment = snapshot.environment;
    environment_updater_.Update(snapshot);
  }

  if (lights_changed) {
    applied_.lights = snapshot.lights;
    light_updater_.Update(*snapshot.lights);
  }

  // Objects and scatter instances refer to meshes.
  GeometryUpdater::Ids uploaded_meshes, changed_objects;
  if (meshes_changed) {
    applied_.meshes = snapshot.meshes;
    uploaded_meshes = geometry_updater_.UpdateMeshes(*snapshot.meshes);
  }
  if (objects_changed || meshes_changed) {
    applied_.objects = snapshot.objects;
    changed_objects = geometry_updater_.UpdateObjects(*snapshot.objects);
  }
  if (scatters_changed || meshes_changed) {
    applied_.scatters = snapshot.scatters;
    geometry_updater_.UpdateScatters(*snapshot.scatters);
  }

  if (materials.shader_created || !uploaded_meshes.empty() || !changed_objects.empty()) {
    MaterialMapUpdater::Selection selection;
    // With a new shader any mesh or object may need it, so the selection is not narrowed to the
    // ones that changed.
    if (!materials.shader_created) selection = {uploaded_meshes, changed_objects};
    material_map_updater_.Update(*snapshot.meshes, *snapshot.objects, geometry_updater_.GetMeshes(),
                                 material_updater_.GetShaders(), geometry_updater_.GetObjects(), selection);
  }

  const std::chrono::duration<float, std::milli> time = std::chrono::steady_clock::now() - start;
  // The flags tell which parts differed, not which updaters ran: new textures alone give Mat=false
  // beside a count of rebuilt materials, and Env=false can go with an updated environment.
  spdlog::info(
      "Updated scene: time={:.1} ms: Im={} Tex={}, Mat={} ({} rebuilt), Cam={}, Li={}, RM={}, Env={}, "
      "Geo={} ({} uploaded), Obj={} ({} changed), Sc={} ({})",
      time.count(), images_changed, textures_changed, materials_changed, materials.rebuilt_materials.size(),
      camera_changed, lights_changed, render_method_changed, environment_changed, meshes_changed,
      uploaded_meshes.size(), objects_changed, changed_objects.size(), scatters_changed,
      geometry_updater_.GetScatterObjectCount());
}

}  // namespace engine
