/*
 * Converts a scene in steps that build on each other: shaders become programs, meshes get their
 * indices, objects become instances that refer to those indices, and objects without a mesh are
 * then searched for lights. The members keep the results of the last call, and the modified marks
 * on shaders, meshes and objects tell which of them are out of date. Lights, camera, film,
 * integrator and background are packed on every call. Loops over shaders, meshes and objects run
 * in parallel, with each task writing to its own slot.
 */
#include "scene/scene_packer.h"

#include <tbb/blocked_range.h>
#include <tbb/concurrent_vector.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_reduce.h>

#include <algorithm>
#include <utility>

#include "scene/shader_graph.h"
#include "scene/vertex_normals.h"

namespace ccl {
namespace {

// Up to 4096 nodes are looked at in one piece, without splitting. In a longer list, a piece stops
// at its first modified node, but the others still run until they find one of their own or reach
// their end.
template <class T>
bool AnyModified(const std::vector<T*>& nodes) {
  return tbb::parallel_reduce(
      tbb::blocked_range<std::size_t>(0, nodes.size(), 4096), false,
      [&](const auto& range, bool found) {
        for (std::size_t i = range.begin(); i != range.end() && !found; ++i) found = nodes[i]->is_modified();
        return found;
      },
      std::logical_or<>());
}

// An attribute that doesn't have one element for each place counts as absent.
template <class T>
SharedArray<T> Attribute(const array<T>& values, std::size_t count) {
  // For 10 triangles, a list of 30 corner values is shared, while one of 20 gives null.
  return !values.empty() && values.size() == count ? values.share() : nullptr;
}

// The AOV pass, of which there is one at most.
ustring FindAovName(const Scene& scene) {
  for (const Pass* pass : scene.passes) {
    if (pass->pass_type == PASS_AOV_COLOR) return pass->name;
  }
  return ustring();
}

CameraData PackCamera(const Camera& camera, const BufferParams& buffer) {
  CameraData data;
  data.camera_to_world = camera.matrix;
  // The resolution comes from the buffer that is rendered to, not from the camera node.
  data.width = buffer.width;
  data.height = buffer.height;
  data.near_clip = camera.nearclip;
  data.fov = camera.fov;
  data.left = camera.viewplane_left;
  data.right = camera.viewplane_right;
  data.bottom = camera.viewplane_bottom;
  data.top = camera.viewplane_top;
  switch (camera.camera_type) {
    case CAMERA_ORTHOGRAPHIC:
      data.type = CameraType::kOrthographic;
      break;
    case CAMERA_PANORAMA:
      data.type = CameraType::kEquirectangular;
      break;
    // Only this type takes over the lens values; the others keep the defaults of CameraData.
    default:
      data.type = CameraType::kPerspective;
      data.aperture_radius = camera.aperturesize;
      data.focal_distance = camera.focaldistance;
  }
  return data;
}

FilmData PackFilm(const Film& film) {
  constexpr int kPasses[] = {PASS_AO, PASS_POSITION, PASS_NORMAL, PASS_UV, PASS_AOV_COLOR, PASS_DENOISING_ALBEDO};
  // The cast below keeps the number as it is, so a pass may be listed in kPasses only if it has
  // the same value in PassType. Passes that aren't listed show the combined image.
  const bool is_known = std::ranges::find(kPasses, film.display_pass) != std::end(kPasses);
  return {.filter = film.filter_type == FILTER_GAUSSIAN ? FilterType::kGaussian : FilterType::kBox,
          .filter_width = film.filter_width,
          .pass = is_known ? static_cast<PassType>(film.display_pass) : PassType::kCombined};
}

IntegratorData PackIntegrator(const Integrator& integrator, int samples) {
  return {.max_bounce = integrator.max_bounce,
          .max_diffuse_bounce = integrator.max_diffuse_bounce,
          .max_glossy_bounce = integrator.max_glossy_bounce,
          .max_transmission_bounce = integrator.max_transmission_bounce,
          .max_transparent_bounce = integrator.transparent_max_bounce,
          .clamp_direct = integrator.sample_clamp_direct,
          .clamp_indirect = integrator.sample_clamp_indirect,
          .filter_glossy = integrator.filter_glossy,
          .ao_distance = integrator.ao_distance,
          .planned_samples = samples};
}

MeshData PackMesh(const Mesh& mesh, const MeshData* last) {
  const std::size_t triangle_count = mesh.num_triangles(), corner_count = triangle_count * 3;
  MeshData data;
  data.positions = mesh.verts.share();
  data.triangles = mesh.triangles.share();
  // Most meshes have one shader throughout: then there is nothing to look up.
  if (std::ranges::any_of(mesh.shader, [](int index) { return index != 0; })) {
    // Indices 0, 0, 0 leave this null, while 0, 1, 0 are shared.
    data.shader = Attribute(mesh.shader, triangle_count);
  }
  data.smooth = Attribute(mesh.smooth, triangle_count);
  data.normals = Attribute(mesh.normal, mesh.verts.size());
  data.uv = Attribute(mesh.uv, corner_count);
  data.tangents = Attribute(mesh.tangent, corner_count);
  data.tangent_sign = Attribute(mesh.tangent_sign, corner_count);
  // An empty slot gets scene index 0 rather than being skipped, as the triangles' indices count
  // the slots.
  for (const Shader* shader : mesh.used_shaders) data.shaders.push_back(shader ? shader->scene_index() : 0);

  // Without a list of flags the whole mesh counts as smooth. If every flag is false, no vertex
  // normals are needed and none are computed.
  const bool has_smooth = !data.smooth || std::ranges::find(*data.smooth, true) != data.smooth->end();
  if (!data.normals && has_smooth) {
    // Vertex normals follow from positions and triangles alone, so a change to something else,
    // such as the UVs, needn't compute them again.
    const bool has_same_shape = last && last->positions == data.positions && last->triangles == data.triangles;
    data.normals = has_same_shape && last->normals && last->normals->size() == data.positions->size()
                       ? last->normals
                       : ComputeVertexNormals(*data.positions, *data.triangles);
  }
  return data;
}

LightData PackLight(const Light& light, const Object& object) {
  // The order must follow the numbers of light_type: 3 picks kArea. Numbers outside the table go
  // to its nearest end, so 7 becomes kSpot and -1 becomes kPoint.
  constexpr LightType kTypes[] = {LightType::kPoint, LightType::kDistant, LightType::kBackground, LightType::kArea,
                                  LightType::kSpot};
  const Shader* shader = light.used_shaders.empty() ? nullptr : light.used_shaders[0];
  return {.type = kTypes[std::clamp(light.light_type, 0, 4)],
          .object_to_world = object.tfm,
          .shader = shader ? shader->scene_index() : 0,
          .strength = light.strength,
          .visibility = light.is_enabled ? static_cast<std::uint32_t>(object.visibility) : 0,
          .size = light.size,
          .angle = light.angle,
          .size_u = light.sizeu * light.size,
          .size_v = light.sizev * light.size,
          .ellipse = light.ellipse,
          .normalize = light.normalize,
          .spread = light.spread,
          .spot_angle = light.spot_angle,
          .spot_smooth = light.spot_smooth};
}

}  // namespace

std::shared_ptr<const SceneData> ScenePacker::Pack(Scene& scene, const BufferParams& buffer, int samples) {
  PackShaders(scene);
  PackMeshes(scene);
  PackObjects(scene);
  PackLights(scene);

  const Background& background = *scene.background;
  const Shader* shader = background.shader ? background.shader : scene.default_background;
  auto data = std::make_shared<SceneData>();
  // Copied, not moved: the next call compares with these members and reuses what hasn't changed.
  data->meshes = meshes_;
  data->instances = instances_;
  data->lights = lights_;
  data->shaders = programs_;
  data->background = {shader->scene_index(), background.use_shader, background.transparent};
  data->camera = PackCamera(*scene.camera, buffer);
  data->film = PackFilm(*scene.film);
  data->integrator = PackIntegrator(*scene.integrator, samples);
  return data;
}

void ScenePacker::PackShaders(Scene& scene) {
  // A program holds only the colours of the AOV pass that exists, so another one changes them all.
  const ustring aov_name = FindAovName(scene);
  const bool compile_all = aov_name != aov_name_;
  aov_name_ = aov_name;

  // Programs are matched to shaders by position alone, which works because deleting a shader
  // leaves it in the list. Slots for new shaders start out null and are therefore compiled. The
  // tasks pass the same resources_ to the compiler at the same time, so it has to allow for that.
  programs_.resize(scene.shaders.size());
  tbb::parallel_for(std::size_t{0}, programs_.size(), [&](std::size_t i) {
    Shader& shader = *scene.shaders[i];
    if (programs_[i] && !shader.is_modified() && !compile_all) return;
    programs_[i] = ShaderCompiler::Compile(shader.graph.get(), aov_name, resources_);
    shader.clear_modified();
  });
}

void ScenePacker::PackMeshes(Scene& scene) {
  std::vector<const Geometry*> nodes;
  for (const Geometry* node : scene.geometry) {
    if (node->is_mesh()) nodes.push_back(node);
  }
  // The order counts too. When the first of three meshes is deleted, the last one moves to the
  // front, and instances that refer to it need its new index.
  meshes_moved_ = nodes != mesh_nodes_;

  std::vector<MeshData> meshes(nodes.size());
  tbb::parallel_for(std::size_t{0}, nodes.size(), [&](std::size_t i) {
    // The lookup goes by node, since a mesh may have had another index last time. Both meshes_ and
    // mesh_indices_ must still hold the last state here, so they are replaced only after the loop.
    const auto known = mesh_indices_.find(nodes[i]);
    const MeshData* last = known == mesh_indices_.end() ? nullptr : &meshes_[known->second];
    meshes[i] = last && !nodes[i]->is_modified() ? *last : PackMesh(static_cast<const Mesh&>(*nodes[i]), last);
  });
  meshes_ = std::move(meshes);
  for (Geometry* node : scene.geometry) {
    if (node->is_mesh()) node->clear_modified();
  }
  if (!meshes_moved_) return;

  mesh_nodes_ = std::move(nodes);
  mesh_indices_.clear();
  for (const Geometry* node : mesh_nodes_) {
    // The size is read before the insertion, so the nodes get 0, 1, 2 and so on, the same as their
    // places in meshes_.
    mesh_indices_.emplace(node, static_cast<std::uint32_t>(mesh_indices_.size()));
  }
}

void ScenePacker::PackObjects(Scene& scene) {
  const std::vector<Object*>& objects = scene.objects;
  // The count is compared because deleting an object leaves no modified object behind to notice.
  if (!meshes_moved_ && objects.size() == object_count_ && !AnyModified(objects)) return;
  object_count_ = objects.size();

  instances_.Resize(scene.instance_count());
  // Clears the entries of deleted objects, which would otherwise keep showing their mesh. Entries
  // without a mesh need no second write.
  for (const std::uint32_t index : scene.free_instance_indices()) {
    if (instances_[index].mesh != InstanceData::kNoMesh) instances_.Set(index, {});
  }

  // Not a vector of bool, which packs several flags into one byte: tasks that write neighbouring
  // flags would then race.
  std::vector<char> has_changed(objects.size());
  tbb::concurrent_vector<const Object*> others;
  tbb::parallel_for(std::size_t{0}, objects.size(), [&](std::size_t i) {
    Object& object = *objects[i];
    const InstanceData instance = PackObject(object);
    if (instance.mesh == InstanceData::kNoMesh) others.push_back(&object);
    has_changed[i] = instance != instances_[object.instance_index];
    if (object.is_modified()) object.clear_modified();
  });
  // The table is written by one thread, and only where an entry differs. Packing these few again
  // saves keeping an instance for every object.
  for (std::size_t i = 0; i < objects.size(); ++i) {
    if (has_changed[i]) instances_.Set(objects[i]->instance_index, PackObject(*objects[i]));
  }

  light_objects_.assign(others.begin(), others.end());
  // The tasks add objects in whatever order they run. Sorting by index gives the lights the same
  // order each time.
  std::ranges::sort(light_objects_, {}, &Object::instance_index);
}

InstanceData ScenePacker::PackObject(const Object& object) const {
  // Needs the indices from PackMeshes. An object whose geometry is a light, or that has none,
  // isn't found and gets kNoMesh, by which PackObjects picks the candidates for lights.
  const auto mesh = mesh_indices_.find(object.geometry);
  return {.object_to_world = object.tfm,
          .mesh = mesh == mesh_indices_.end() ? InstanceData::kNoMesh : mesh->second,
          .visibility = static_cast<std::uint32_t>(object.visibility),
          .shader = object.shader ? object.shader->scene_index() : 0,
          .uv_scale = {object.shader_scale_u, object.shader_scale_v}};
}

void ScenePacker::PackLights(const Scene& scene) {
  std::unordered_map<const Geometry*, const Light*> lights;
  for (const Geometry* node : scene.geometry) {
    // Objects are matched by address, so a null geometry simply finds nothing. Several objects may
    // share one light node, and each of them then adds a light with its own transform.
    if (node->is_light()) lights.emplace(node, static_cast<const Light*>(node));
  }
  lights_.clear();
  for (const Object* object : light_objects_) {
    const auto light = lights.find(object->geometry);
    if (light != lights.end() && light->second->is_enabled) lights_.push_back(PackLight(*light->second, *object));
  }
}

}  // namespace ccl
