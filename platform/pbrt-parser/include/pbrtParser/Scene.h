#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace pbrt {

struct vec2f {
  float x = 0, y = 0;
};

struct vec3f {
  float x = 0, y = 0, z = 0;
};

struct vec2i {
  int x = 0, y = 0;
};

struct vec3i {
  int x = 0, y = 0, z = 0;
};

// The images of the three axes.
struct linear3f {
  vec3f vx{1, 0, 0}, vy{0, 1, 0}, vz{0, 0, 1};
};

struct affine3f {
  linear3f l;
  vec3f p;
};

// Pairs of wavelength in nanometres and value, as they stand in the file.
struct Spectrum {
  std::vector<std::pair<float, float>> spd;
};

// Texture kinds that are not listed here arrive as a plain Texture.
struct Texture {
  using SP = std::shared_ptr<Texture>;
  virtual ~Texture() = default;
};

struct ImageTexture : Texture {
  std::string fileName;
  float uscale = 1, vscale = 1;
};

struct ConstantTexture : Texture {
  vec3f value{1, 1, 1};
};

struct CheckerTexture : Texture {
  float uscale = 1, vscale = 1;
  vec3f tex1{1, 1, 1}, tex2{0, 0, 0};
};

// Material kinds without members are known by name only.
struct Material {
  using SP = std::shared_ptr<Material>;
  virtual ~Material() = default;
  std::string name;
};

struct MatteMaterial : Material {
  vec3f kd{0.5f, 0.5f, 0.5f};
  Texture::SP map_kd;
};

struct PlasticMaterial : Material {
  vec3f kd{0.25f, 0.25f, 0.25f}, ks{0.25f, 0.25f, 0.25f};
  float roughness = 0.1f;
  Texture::SP map_kd, map_ks, map_roughness;
};

struct SubstrateMaterial : Material {
  vec3f kd{0.5f, 0.5f, 0.5f}, ks{0.5f, 0.5f, 0.5f};
  float uRoughness = 0.1f, vRoughness = 0.1f;
  Texture::SP map_kd, map_ks, map_uRoughness, map_vRoughness;
};

struct MirrorMaterial : Material {
  vec3f kr{0.9f, 0.9f, 0.9f};
  Texture::SP map_kr;
};

struct MetalMaterial : Material {
  // Copper, the format's default. A spectrum without samples means that the colour holds.
  vec3f eta{0.200f, 0.924f, 1.102f}, k{3.912f, 2.452f, 2.142f};
  Spectrum spectrum_eta, spectrum_k;
  float roughness = 0.01f;
  Texture::SP map_roughness;
};

struct GlassMaterial : Material {
  vec3f kr{1, 1, 1}, kt{1, 1, 1};
  float index = 1.5f;
};

struct DisneyMaterial : Material {};
struct FourierMaterial : Material {};
struct HairMaterial : Material {};
struct MixMaterial : Material {};
struct SubSurfaceMaterial : Material {};
struct TranslucentMaterial : Material {};
struct UberMaterial : Material {};

struct AreaLight {
  using SP = std::shared_ptr<AreaLight>;
  virtual ~AreaLight() = default;
};

struct DiffuseAreaLightRGB : AreaLight {
  vec3f L{1, 1, 1};
};

struct DiffuseAreaLightBB : AreaLight {
  float temperature = 0;
  float scale = 1;
};

// Shapes other than triangle meshes arrive as a plain Shape.
struct Shape {
  using SP = std::shared_ptr<Shape>;
  virtual ~Shape() = default;
  Material::SP material;
  AreaLight::SP areaLight;
};

// Vertices and normals are in world space. Triangles wind counter-clockwise seen from outside.
struct TriangleMesh : Shape {
  using SP = std::shared_ptr<TriangleMesh>;
  std::vector<vec3f> vertex, normal;
  std::vector<vec2f> texcoord;
  std::vector<vec3i> index;
};

// Lights other than infinite ones arrive as a plain LightSource.
struct LightSource {
  using SP = std::shared_ptr<LightSource>;
  virtual ~LightSource() = default;
};

struct InfiniteLightSource : LightSource {
  std::string mapName;
  vec3f L{1, 1, 1}, scale{1, 1, 1};
};

struct Object;

struct Instance {
  using SP = std::shared_ptr<Instance>;
  std::shared_ptr<Object> object;
  affine3f xfm;
};

struct Object {
  using SP = std::shared_ptr<Object>;
  std::string name;
  std::vector<Shape::SP> shapes;
  std::vector<Instance::SP> instances;
  std::vector<LightSource::SP> lightSources;
};

struct Camera {
  using SP = std::shared_ptr<Camera>;
  float fov = 90;  // degrees, along the shorter side of the picture
  float lensRadius = 0;
  float focalDistance = 1e6f;
  affine3f frame;  // camera to world: looks along +z, +y is up
};

struct Film {
  using SP = std::shared_ptr<Film>;
  vec2i resolution{1280, 720};
};

struct PixelFilter {
  using SP = std::shared_ptr<PixelFilter>;
  enum Type { Box = 0, Gaussian = 1, Triangle = 2 };
  Type type = Box;
  vec2f radius{0.5f, 0.5f};
};

struct Sampler {
  using SP = std::shared_ptr<Sampler>;
  int samplesPerPixel = 16;
};

// Parts that the file doesn't have, or has of an unknown kind, are null.
struct Scene {
  using SP = std::shared_ptr<Scene>;
  std::vector<Camera::SP> cameras;
  Film::SP film;
  Sampler::SP sampler;
  PixelFilter::SP pixelFilter;
  Object::SP world;
};

// Reads a scene. Files that it names are looked up below basePath, or beside the scene when that is empty.
// Throws std::runtime_error with file and line.
Scene::SP importPBRT(const std::string& fileName, const std::string& basePath = "");

}  // namespace pbrt
