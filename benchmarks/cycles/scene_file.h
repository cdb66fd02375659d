/*
 * Builds simple shapes as vertex lists and packs them, with materials, nodes and a camera, into
 * one binary glTF file. SceneFile grows two things side by side: a JSON tree that describes the
 * scene and a byte buffer that holds the vertices and images it refers to. Its Add methods return
 * an index that the next step needs, so a material comes before its mesh and a mesh before its
 * places. Write comes last, since it records the buffer's final length.
 */
#pragma once

#include <OpenImageIO/imageio.h>

#include <cmath>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <nlohmann/json.hpp>
#include <random>
#include <string>
#include <vector>

#include "util/math.h"

// Scenes to measure with, written as glTF files so that other renderers can open them too.
namespace benchmark_scenes {

using ccl::float2;
using ccl::float3;

// positions, normals and uv run in parallel, one entry per vertex, and triangles holds three
// indices into them per triangle. Add keeps the three equally long.
struct Mesh {
  std::vector<float3> positions, normals;
  std::vector<float2> uv;
  std::vector<uint32_t> triangles;

  uint32_t Add(float3 position, float3 normal, float2 place) {
    positions.push_back(position);
    normals.push_back(normal);
    uv.push_back(place);
    return static_cast<uint32_t>(positions.size()) - 1;
  }

  // Rows by columns of f(u, v) -> position; the normals follow from the neighbours.
  template <typename Function>
  void AddSurface(int columns, int rows, Function f) {
    const auto start = static_cast<uint32_t>(positions.size());
    // Both ends are included, so there is one more vertex than cells each way: 2 columns and 1 row
    // make 6 vertices and 4 triangles.
    for (int row = 0; row <= rows; ++row) {
      for (int column = 0; column <= columns; ++column) {
        // f is also called a step outside of 0 to 1, to get a slope at the borders, and has to
        // work there. Where the surface shrinks to a point, as at v = 0 of a Sphere, along_u is
        // zero and the normal falls back to (0, 1, 0).
        const float u = static_cast<float>(column) / columns, v = static_cast<float>(row) / rows, step = 1e-3f;
        const float3 along_u = f(u + step, v) - f(u - step, v), along_v = f(u, v + step) - f(u, v - step);
        Add(f(u, v), ccl::safe_normalize(cross(along_u, along_v), {0, 1, 0}), {u, v});
      }
    }
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        // a is a cell's first corner, b the one in the next row. With 2 columns and start 0, the
        // cell in row 0, column 1 has a = 1, b = 4 and the triangles 1 2 5 and 1 5 4.
        const uint32_t a = start + row * (columns + 1) + column, b = a + columns + 1;
        for (const uint32_t corner : {a, a + 1, b + 1, a, b + 1, b}) triangles.push_back(corner);
      }
    }
  }

  // A flat rectangle; `normal` is cross(x, y).
  void AddRectangle(float3 middle, float3 x, float3 y) {
    // x and y reach from the middle to the edges, so {2, 0, 0} makes a side of 4. The rectangle
    // has four vertices of its own, which keeps edges sharp where rectangles meet.
    const float3 normal = ccl::normalize(cross(x, y));
    const uint32_t a = Add(middle - x - y, normal, {0, 1}), b = Add(middle + x - y, normal, {1, 1});
    const uint32_t c = Add(middle + x + y, normal, {1, 0}), d = Add(middle - x + y, normal, {0, 0});
    for (const uint32_t corner : {a, b, c, a, c, d}) triangles.push_back(corner);
  }

  // The order of the two axes differs from face to face so that the normal points outwards:
  // cross(x, y) is +z, cross(y, x) is -z.
  void AddBox(float3 middle, float3 half) {
    const float3 x{half.x, 0, 0}, y{0, half.y, 0}, z{0, 0, half.z};
    AddRectangle(middle + z, x, y);
    AddRectangle(middle - z, y, x);
    AddRectangle(middle + x, y, z);
    AddRectangle(middle - x, z, y);
    AddRectangle(middle + y, z, x);
    AddRectangle(middle - y, x, z);
  }
};

inline Mesh Sphere(int detail) {
  Mesh mesh;
  mesh.AddSurface(2 * detail, detail, [](float u, float v) {
    const float azimuth = -2 * ccl::kPi * u, polar = ccl::kPi * v;
    return float3{std::sin(polar) * std::cos(azimuth), std::cos(polar), std::sin(polar) * std::sin(azimuth)};
  });
  return mesh;
}

struct Material {
  float3 color{0.8f, 0.8f, 0.8f};
  float metallic = 0;
  float roughness = 1;
  float ior = 1;  // 1: no gloss
  float3 emission{0, 0, 0};
  std::vector<uint8_t> png = {};  // colour and opacity, instead of the colour
};

// Collects a glTF scene: y is up, the camera looks along its -z.
class SceneFile {
 public:
  int Add(const Material& material) {
    nlohmann::json json;
    auto& surface = json["pbrMetallicRoughness"];
    surface["baseColorFactor"] = {material.color.x, material.color.y, material.color.z, 1};
    surface["metallicFactor"] = material.metallic;
    surface["roughnessFactor"] = material.roughness;
    // Unique within the file, since ReadEmissionStrengths looks materials up by name.
    json["name"] = "material " + std::to_string(gltf_["materials"].size());
    json["doubleSided"] = true;
    json["extensions"]["KHR_materials_ior"]["ior"] = material.ior;
    // glTF limits the factor to 0 to 1, so the brightness goes into the extension: {14, 12, 9}
    // becomes {1, 0.86, 0.64} with a strength of 14. Black skips this and with it a division by
    // zero.
    if (const float strength = reduce_max(material.emission); strength > 0) {
      const float3 color = material.emission / strength;
      json["emissiveFactor"] = {color.x, color.y, color.z};
      json["extensions"]["KHR_materials_emissive_strength"]["emissiveStrength"] = strength;
    }
    if (!material.png.empty()) {
      const int view = AddView(material.png.data(), material.png.size());
      gltf_["images"].push_back({{"bufferView", view}, {"mimeType", "image/png"}});
      gltf_["textures"].push_back({{"source", gltf_["images"].size() - 1}});
      surface["baseColorTexture"]["index"] = gltf_["textures"].size() - 1;
      json["alphaMode"] = "BLEND";
    }
    return Push("materials", json);
  }

  int Add(const Mesh& mesh, int material) {
    float3 low{1e30f, 1e30f, 1e30f}, high = -low;
    for (const float3 p : mesh.positions) low = min(low, p), high = max(high, p);
    nlohmann::json positions = Accessor(mesh.positions, "VEC3", 5126);
    // glTF demands these bounds for positions.
    positions["min"] = {low.x, low.y, low.z};
    positions["max"] = {high.x, high.y, high.z};
    nlohmann::json part;
    part["attributes"]["POSITION"] = Push("accessors", positions);
    part["attributes"]["NORMAL"] = Push("accessors", Accessor(mesh.normals, "VEC3", 5126));
    part["attributes"]["TEXCOORD_0"] = Push("accessors", Accessor(mesh.uv, "VEC2", 5126));
    part["indices"] = Push("accessors", Accessor(mesh.triangles, "SCALAR", 5125));
    part["material"] = material;
    return Push("meshes", {{"primitives", nlohmann::json::array({part})}});
  }

  // Adds a node that refers to the mesh, so a mesh can be placed many times and is stored once.
  // turn is in radians about the y axis; the quaternion takes half of it.
  void Place(int mesh, float3 position = {0, 0, 0}, float scale = 1, float turn = 0) {
    PushNode({{"mesh", mesh},
              {"translation", {position.x, position.y, position.z}},
              {"scale", {scale, scale, scale}},
              {"rotation", {0, std::sin(turn / 2), 0, std::cos(turn / 2)}}});
  }

  void SetCamera(float3 position, float3 target, float fov) {
    // z points from the target back to the camera. Looking straight up or down leaves no x axis,
    // because the cross product is zero then.
    const float3 z = ccl::normalize(position - target), x = ccl::normalize(cross({0, 1, 0}, z)), y = cross(z, x);
    Push("cameras", {{"type", "perspective"}, {"perspective", {{"yfov", fov}, {"znear", 0.01f}, {"aspectRatio", 1}}}});
    // The node names camera 0, so SetCamera is to be called once per file.
    PushNode(
        {{"camera", 0},
         {"matrix", {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, position.x, position.y, position.z, 1}}});
  }

  void Write(const std::filesystem::path& path) {
    gltf_["asset"]["version"] = "2.0";
    gltf_["scene"] = 0;
    gltf_["extensionsUsed"] = {"KHR_materials_ior", "KHR_materials_emissive_strength"};
    gltf_["buffers"] = {{{"byteLength", data_.size()}}};
    std::string json = gltf_.dump();
    // Chunks have to be multiples of 4 bytes long, and JSON may end in spaces: 101 bytes become
    // 104. AddView has padded data_ already.
    json.resize((json.size() + 3) / 4 * 4, ' ');
    std::ofstream file(path, std::ios::binary);
    const auto number = [&](size_t value) {
      const auto word = static_cast<uint32_t>(value);
      file.write(reinterpret_cast<const char*>(&word), 4);
    };
    // 28 is the file header of 12 bytes plus two chunk headers of 8.
    for (const size_t word : {size_t{0x46546c67}, size_t{2}, 28 + json.size() + data_.size()}) number(word);
    number(json.size()), number(0x4e4f534a), file << json;
    number(data_.size()), number(0x004e4942), file.write(reinterpret_cast<const char*>(data_.data()), data_.size());
  }

 private:
  int Push(const char* list, nlohmann::json item) {
    gltf_[list].push_back(std::move(item));
    return static_cast<int>(gltf_[list].size()) - 1;
  }

  void PushNode(nlohmann::json node) {
    if (!gltf_.contains("scenes")) gltf_["scenes"] = {{{"nodes", nlohmann::json::array()}}};
    gltf_["scenes"][0]["nodes"].push_back(Push("nodes", std::move(node)));
  }

  int AddView(const void* bytes, size_t size) {
    // The view keeps the true size while the buffer is padded, so that the next view starts at a
    // multiple of 4: after 10 bytes at offset 0 it starts at 12.
    const size_t offset = data_.size();
    data_.insert(data_.end(), static_cast<const uint8_t*>(bytes), static_cast<const uint8_t*>(bytes) + size);
    data_.resize((data_.size() + 3) / 4 * 4);
    return Push("bufferViews", {{"buffer", 0}, {"byteOffset", offset}, {"byteLength", size}});
  }

  template <typename T>
  nlohmann::json Accessor(const std::vector<T>& values, const char* type, int component) {
    return {{"bufferView", AddView(values.data(), values.size() * sizeof(T))},
            {"componentType", component},
            {"count", values.size()},
            {"type", type}};
  }

  nlohmann::json gltf_;
  std::vector<uint8_t> data_;
};

}  // namespace benchmark_scenes
