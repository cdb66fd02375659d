/*
 * Changes a glTF document and its buffer in place, so that Assimp finds plain floats, its usual
 * keys for glow and pictures, complete skins and nodes that it can tell apart. The lists that are
 * walked here exist even if they are empty, since ReadGltf adds them. New numbers go to the end of
 * the buffer through AddView, which leaves the offsets of the older views as they are.
 */
#include "assimp/gltf/AdaptGltf.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "assimp/DamagedFiles.h"

namespace importer {
namespace {

using nlohmann::json;

// ---- Numbers

template <class Integer>
float ReadNumber(const char* data, bool normalized) {
  // The bytes are copied because nothing says that they are aligned for the type.
  Integer value{};
  std::memcpy(&value, data, sizeof value);
  const auto number = static_cast<float>(value);
  // Normalized numbers are divided by the largest one of their type: an unsigned byte of 255
  // becomes 1. A signed one of -128 would give about -1.008, which the lower bound lifts to -1.
  return normalized ? std::max(number / static_cast<float>(std::numeric_limits<Integer>::max()), -1.0f) : number;
}

struct NumberFormat {
  float (*read)(const char* data, bool normalized);
  std::size_t size;
};

NumberFormat GetFormat(std::size_t component_type) {
  if (component_type == kByte) return {ReadNumber<std::int8_t>, 1};
  if (component_type == kUnsignedByte) return {ReadNumber<std::uint8_t>, 1};
  if (component_type == kShort) return {ReadNumber<std::int16_t>, 2};
  if (component_type == kUnsignedShort) return {ReadNumber<std::uint16_t>, 2};
  RefuseDamagedFile();
}

// Assimp copies the bits of integers into its floats.
void ConvertToFloats(json& accessor, Gltf& gltf) {
  const std::size_t type = ToSize(accessor.at("componentType"));
  // Primitives may share an accessor. The second time its type is already kFloat, so it isn't
  // converted twice.
  if (type == kFloat || accessor.contains("sparse")) return;
  accessor["componentType"] = kFloat;
  if (!accessor.contains("bufferView")) return;  // all of them are zero

  const std::string shape = accessor.at("type");
  if (!shape.starts_with("VEC")) RefuseDamagedFile();
  // The last sign is the width: "VEC3" gives '3' - '0', which is 3.
  const std::size_t width = shape.back() - '0', count = ToSize(accessor.at("count"));
  const auto [read, size] = GetFormat(type);
  const bool normalized = accessor.value("normalized", false);
  const json& view = gltf.document["bufferViews"].at(ToSize(accessor.at("bufferView")));
  // Without a stride the elements lie side by side. Three shorts take 6 bytes, and a stride of 8
  // would skip two more after each element.
  const std::size_t stride = std::max(ToSize(view.value("byteStride", json(0))), width * size);
  const std::size_t begin = GetOffset(view) + GetOffset(accessor);

  std::vector<float> numbers;
  numbers.reserve(count * width);
  for (std::size_t i = 0; i < count; ++i) {
    const char* const element = gltf.buffer.data() + begin + i * stride;
    for (std::size_t j = 0; j < width; ++j) numbers.push_back(read(element + j * size, normalized));
  }
  // The old view stays, as other accessors may use it. AddView lets the list of views grow, which
  // can move its entries, so `view` must not be used from here on. The offset counts from the new
  // view and therefore becomes 0.
  accessor["bufferView"] = AddView(numbers, gltf);
  accessor["byteOffset"] = 0;
}

void AdaptMeshes(Gltf& gltf) {
  json& accessors = gltf.document["accessors"];
  for (json& mesh : gltf.document["meshes"]) {
    for (json& primitive : mesh.at("primitives")) {
      for (const auto& [name, accessor] : primitive.at("attributes").items()) {
        // Other attributes keep their integers, such as JOINTS_0, which holds indices.
        const bool has_floats = name == "POSITION" || name == "NORMAL" || name == "TANGENT" ||
                                name.starts_with("TEXCOORD_") || name.starts_with("WEIGHTS_");
        if (has_floats) ConvertToFloats(accessors.at(ToSize(accessor)), gltf);
      }
    }
  }
}

// ---- Materials

// Assimp passes over the extension that lets surfaces glow more brightly than a factor of 1.
void AdaptMaterials(json& document) {
  static const json::json_pointer kStrength("/extensions/KHR_materials_emissive_strength/emissiveStrength");
  for (json& material : document["materials"]) {
    // A factor of 0.5 with a strength of 10 becomes 5. Without a factor glTF takes black, which no
    // strength changes.
    const float strength = material.value(kStrength, 1.0f);
    if (strength == 1 || !material.contains("emissiveFactor")) continue;
    for (json& channel : material["emissiveFactor"]) channel = strength * channel.get<float>();
  }
}

// Assimp passes over the extension that names pictures in this format.
void AdaptTextures(json& document) {
  static const json::json_pointer kPicture("/extensions/EXT_texture_webp/source");
  for (json& texture : document["textures"]) {
    // This also replaces a picture that the file names for readers without the extension.
    if (texture.contains(kPicture)) texture["source"] = texture[kPicture];
  }
}

// ---- Nodes

const json::json_pointer kLightOfNode("/extensions/KHR_lights_punctual/light");

// Assimp gives each mesh one skeleton and each light one place.
void GiveNodesTheirOwn(json& document) {
  json& nodes = document["nodes"];
  std::map<json, int> mesh_uses;
  for (const json& node : nodes) {
    if (node.contains("mesh")) ++mesh_uses[node["mesh"]];
  }
  std::set<json> placed_lights;
  const auto copy = [](json& list, json& index) {
    // The inner json makes a full copy before the list grows, since growing may move the element
    // that it is taken from. The node then refers to the new last entry.
    list.push_back(json(list.at(ToSize(index))));
    index = list.size() - 1;
  };
  for (json& node : nodes) {
    // The uses aren't counted down, so each node with a skin gets a copy if its mesh is shared,
    // the first one too. Lights differ: the first node keeps the original.
    if (node.contains("skin") && node.contains("mesh") && mesh_uses[node["mesh"]] > 1) {
      copy(document["meshes"], node["mesh"]);
    }
    if (node.contains(kLightOfNode) && !placed_lights.insert(node[kLightOfNode]).second) {
      copy(document.at("extensions").at("KHR_lights_punctual").at("lights"), node[kLightOfNode]);
    }
  }
}

// Some programs write numbers there.
std::string GetName(const json& node) {
  const auto name = node.find("name");
  return name != node.end() && name->is_string() ? name->get<std::string>() : "";
}

// Assimp finds joints, lights and cameras by the names of their nodes.
void MakeNamesUnique(json& document) {
  json& nodes = document["nodes"];
  std::set<std::size_t> looked_up;
  for (const json& skin : document["skins"]) {
    for (const json& joint : skin.at("joints")) looked_up.insert(ToSize(joint));
  }
  std::map<std::string, int> uses;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    ++uses[GetName(nodes[i])];
    if (nodes[i].contains("camera") || nodes[i].contains(kLightOfNode)) looked_up.insert(i);
  }
  for (const std::size_t i : looked_up) {
    const std::string name = GetName(nodes.at(i));
    // If nodes 3 and 7 are joints called "Bone", they become "Bone 3" and "Bone 7". Nodes that
    // aren't looked up keep their names.
    if (!name.empty() && uses[name] > 1) nodes[i]["name"] = fmt::format("{} {}", name, i);
  }
}

// Assimp crashes without these matrices, which a skin may leave out where they are the identity.
void CompleteSkins(Gltf& gltf) {
  for (json& skin : gltf.document["skins"]) {
    if (skin.contains("inverseBindMatrices")) continue;
    const std::size_t count = skin.at("joints").size();
    std::vector<float> matrices(count * 16);
    // Within each 16 numbers the diagonal is at 0, 5, 10 and 15, the multiples of 5.
    for (std::size_t i = 0; i < matrices.size(); ++i) matrices[i] = i % 16 % 5 == 0 ? 1.0f : 0.0f;
    json& accessors = gltf.document["accessors"];
    // The size before the push is the index that the new accessor will have.
    skin["inverseBindMatrices"] = accessors.size();
    accessors.push_back(
        {{"bufferView", AddView(matrices, gltf)}, {"componentType", kFloat}, {"count", count}, {"type", "MAT4"}});
  }
}

}  // namespace

void AdaptGltf(Gltf& gltf) {
  AdaptMeshes(gltf);
  AdaptMaterials(gltf.document);
  AdaptTextures(gltf.document);
  CompleteSkins(gltf);
  GiveNodesTheirOwn(gltf.document);
  MakeNamesUnique(gltf.document);
}

}  // namespace importer
