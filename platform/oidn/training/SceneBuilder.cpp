/*
 * Shapes are collected as loose triangles in lists that grow in step, and turned into one mesh and
 * one object at the end. A material becomes a shader of the renderer, and its index ties together
 * the shader, the scale of its texture and the triangles that use it; so a material must be added
 * before its shapes. Boxes, spheres and flat quads all come down to AddSmoothQuad, the one place
 * where triangles are made. Positions stay Y-up until a vertex is stored or the camera is set,
 * where Turn converts them.
 */
#include "SceneBuilder.h"

#include <cmath>
#include <memory>
#include <numeric>
#include <utility>

#include "scene/scene.h"
#include "scene/shader_nodes.h"
#include "util/math.h"

namespace oidn::training {
namespace {

using ccl::float2;
using ccl::float3;
using ccl::kPi;

// Along a side of the image that is made of a texture.
int NumCells(const Texture& texture) { return texture.scale > 0 ? 5 : 1; }

// A piece of a texture, with opacity.
class TextureLoader final : public ccl::ImageLoader {
 public:
  static constexpr int kSize = 384;

  explicit TextureLoader(const Texture& texture) : texture_(texture) {}

  bool load_metadata(const ccl::ImageDeviceFeatures&, ccl::ImageMetaData& metadata) override {
    // Four floats a pixel: 384 * 384 * 16 = 2359296 bytes, which the buffer given to load_pixels
    // must hold.
    metadata = {4, kSize, kSize, std::size_t{kSize} * kSize * sizeof(ccl::float4), ccl::IMAGE_DATA_TYPE_FLOAT4};
    return true;
  }
  bool load_pixels(const ccl::ImageMetaData&, void* pixels, std::size_t, bool) override {
    auto* pixel = static_cast<ccl::float4*>(pixels);
    // The image spans 5 by 5 units of the texture if it repeats, or 1 by 1 if it is fitted to a
    // quad. Samples are taken at the centers of pixels.
    const float cell = static_cast<float>(NumCells(texture_)) / kSize;
    for (int i = 0; i < kSize * kSize; ++i) {
      const float s = cell * (static_cast<float>(i % kSize) + 0.5f), t = cell * (static_cast<float>(i / kSize) + 0.5f);
      const float3 color = texture_.At(s, t);
      *pixel++ = {color.x, color.y, color.z, texture_.OpacityAt(s, t)};
    }
    return true;
  }
  std::string name() const override { return "texture"; }
  ccl::ustring osl_filepath() const override { return {}; }
  // By identity, so two materials with equal textures still get an image each.
  bool equals(const ccl::ImageLoader& other) const override { return this == &other; }

 private:
  // A copy, because the pixels may be asked for after the caller's material is gone.
  Texture texture_;
};

// Z is up for the renderer.
float3 Turn(float3 v) { return {v.x, -v.z, v.y}; }

}  // namespace

// Returns the index that the shapes take. It is also the position in used_shaders, so the order of
// shaders_ must not change.
int SceneBuilder::AddMaterial(const Material& material) {
  const Texture& texture = material.texture;
  auto graph = std::make_unique<ccl::ShaderGraph>();
  ccl::ShaderOutput *color = nullptr, *alpha = nullptr;
  if (texture.pattern != Pattern::kPlain) {
    auto* image = graph->create_node<ccl::ImageTextureNode>();
    image->handle = scene_.image_manager->add_image(std::make_unique<TextureLoader>(texture), {});
    graph->connect(graph->create_node<ccl::TextureCoordinateNode>()->output("UV"), image->input("Vector"));
    color = image->output("Color");
    alpha = image->output("Alpha");
  }

  // Cloth mixes light scattered back with light let through, and takes only the flat color a;
  // pattern, roughness and emission have no effect on it.
  if (material.kind == Material::kCloth) {
    auto* front = graph->create_node<ccl::DiffuseBsdfNode>();
    auto* through = graph->create_node<ccl::TranslucentBsdfNode>();
    auto* both = graph->create_node<ccl::MixClosureNode>();
    front->set("color", texture.a);
    through->set("color", texture.a);
    graph->connect(front->output("BSDF"), both->input("Closure1"));
    graph->connect(through->output("BSDF"), both->input("Closure2"));
    graph->connect(both->output("Closure"), graph->output()->input("Surface"));
  } else {
    auto* surface = graph->create_node<ccl::PrincipledBsdfNode>();
    surface->set("base_color", texture.a);
    surface->set("roughness", material.roughness);
    surface->set("metallic", material.kind == Material::kMetal ? 1.0f : 0.0f);
    surface->set("transmission_weight", material.kind == Material::kGlass ? 1.0f : 0.0f);
    surface->set("emission_color", material.emission);
    surface->set("emission_strength", is_zero(material.emission) ? 0.0f : 1.0f);
    // A connected image takes the place of the flat base color set above.
    if (color) graph->connect(color, surface->input("Base Color"));
    // Only leaves are cut out by their opacity; for other patterns it is ignored.
    if (alpha && texture.pattern == Pattern::kLeaf) graph->connect(alpha, surface->input("Alpha"));
    graph->connect(surface->output("BSDF"), graph->output()->input("Surface"));
  }

  auto* shader = scene_.create_node<ccl::Shader>();
  shader->set_graph(std::move(graph));
  shader->tag_update(&scene_);
  shaders_.push_back(shader);
  // An image holds several repetitions, so coordinates must grow more slowly: at 2 repetitions a
  // metre and 5 in the image, 0.4 images a metre. A scale of 0 stays 0, which AddSmoothQuad reads
  // as one image for each quad.
  texture_scales_.push_back(texture.scale / static_cast<float>(NumCells(texture)));
  return static_cast<int>(shaders_.size()) - 1;
}

void SceneBuilder::AddVertex(float3 position, float3 normal, float2 uv) {
  positions_.push_back(Turn(position));
  normals_.push_back(Turn(normal));
  uv_.push_back(uv);
}

void SceneBuilder::AddQuad(float3 corner, float3 u, float3 v, int material) {
  // The quad faces along u x v. If the sides are parallel or zero, the normal is up instead of
  // undefined.
  const float3 n = ccl::safe_normalize(cross(u, v), {0, 1, 0});
  AddSmoothQuad(
      corner, corner + u, corner + u + v, corner + v, [n](float3) { return n; }, material);
}

void SceneBuilder::AddSmoothQuad(float3 a, float3 b, float3 c, float3 d, const Function& normal, int material) {
  const float scale = texture_scales_[material];
  // The largest component tells which axis the quad faces most, and the pattern is projected along
  // it.
  const float3 side = cross(b - a, d - a), n{std::abs(side.x), std::abs(side.y), std::abs(side.z)};
  const std::pair<float3, float2> corners[] = {{a, {0, 0}}, {b, {1, 0}}, {c, {1, 1}}, {d, {0, 1}}};
  // Two triangles that share the diagonal from a to c. Their vertices are stored twice, so each
  // corner keeps its own normal and coordinates.
  for (const int i : {0, 1, 2, 0, 2, 3}) {
    const auto& [p, uv] = corners[i];
    // Patterns are laid on from the side that the quad faces.
    const float2 place = n.x > n.y && n.x > n.z ? float2{p.z, p.y} : n.y > n.z ? float2{p.x, p.z} : float2{p.x, p.y};
    // Coordinates from the place in the scene let a pattern run on across neighbouring quads that
    // face the same way.
    AddVertex(p, normal(p), scale > 0 ? place * scale : uv);
  }
  // One entry for each triangle, so there are always three times as many positions as materials.
  materials_.insert(materials_.end(), 2, material);
}

void SceneBuilder::AddBox(float3 center, float3 size, const Function& turn, int material) {
  // The function must be a pure rotation. Opposite faces below use the same two sides in swapped
  // order, which makes each normal point outward: x, y for the face at +z, and y, x for the one at
  // -z.
  const float3 x = turn({size.x, 0, 0}), y = turn({0, size.y, 0}), z = turn({0, 0, size.z});
  const float3 corner = center - (x + y + z) * 0.5f;
  AddQuad(corner + z, x, y, material);
  AddQuad(corner, y, x, material);
  AddQuad(corner + x, y, z, material);
  AddQuad(corner, z, y, material);
  AddQuad(corner + y, z, x, material);
  AddQuad(corner, x, z, material);
}

// The radius is given for each axis, so this makes ellipsoids too. It takes steps * steps quads,
// 1600 at the default of 40, with rows running from the top pole down.
void SceneBuilder::AddSphere(float3 center, float3 radius, int material, int steps) {
  const auto at = [&](int i, int j) {
    const float theta = kPi * static_cast<float>(i) / static_cast<float>(steps);
    const float phi = 2 * kPi * static_cast<float>(j) / static_cast<float>(steps);
    return center + float3{std::sin(theta) * std::cos(phi), std::cos(theta), std::sin(theta) * std::sin(phi)} * radius;
  };
  // Dividing by the squared radii gives the true normal of an ellipsoid; the direction from the
  // center would be right only for a ball. No radius may be 0.
  const auto normal = [&](float3 p) { return normalize((p - center) / (radius * radius)); };
  for (int i = 0; i < steps; ++i) {
    for (int j = 0; j < steps; ++j) {
      // At the poles two corners fall together, so one of the two triangles has no area. The
      // normals don't suffer, as they come from the position alone.
      AddSmoothQuad(at(i, j), at(i, j + 1), at(i + 1, j + 1), at(i + 1, j), normal, material);
    }
  }
}

void SceneBuilder::Finish() {
  auto* mesh = scene_.create_node<ccl::Mesh>();
  std::vector<int> corners(positions_.size());
  // No vertices are shared, so the corners of the triangles are simply 0, 1, 2 and so on.
  std::iota(corners.begin(), corners.end(), 0);
  mesh->reserve_mesh(static_cast<int>(positions_.size()), static_cast<int>(materials_.size()));
  for (const float3 position : positions_) mesh->add_vertex(position);
  // Counted before the list is moved away below, after which its size can't be relied on.
  const std::size_t num_triangles = materials_.size();
  mesh->set("triangles", ccl::array<int>(std::move(corners)));
  mesh->set("shader", ccl::array<int>(std::move(materials_)));
  // Smooth everywhere, so that the stored normals count. Flat quads still look flat, as their
  // corners have equal normals.
  mesh->set("smooth", ccl::array<bool>(num_triangles, true));
  mesh->set("N", ccl::array<float3>(std::move(normals_)));
  mesh->set("uv", ccl::array<float2>(std::move(uv_)));
  mesh->set("used_shaders", ccl::array<ccl::Shader*>(std::move(shaders_)));
  mesh->tag_update(&scene_, true);

  auto* object = scene_.create_node<ccl::Object>();
  object->set("geometry", static_cast<ccl::Geometry*>(mesh));
  object->tag_update(&scene_);
}

void SceneBuilder::PointCamera(ccl::Scene& scene, float3 eye, float3 target, float fov) {
  // The target must differ from the eye and not lie straight above or below it, or a vector of
  // length 0 would be normalized.
  const float3 forward = normalize(target - eye), right = normalize(cross(forward, {0, 1, 0}));
  // The columns are the camera's right, up and forward axes and its position, each turned to Z-up
  // like the vertices.
  scene.camera->set("matrix",
                    ccl::transform_from_columns(Turn(right), Turn(cross(right, forward)), Turn(forward), Turn(eye)));
  scene.camera->set("fov", fov);
}

}  // namespace oidn::training
