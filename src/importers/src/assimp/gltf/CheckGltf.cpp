/*
 * Walks the accessors, primitives, skins and nodes of a document without changing it, and throws
 * where their numbers don't fit the data. An accessor is checked in two steps: its view has to lie
 * within the buffer, and its elements within the view. Sizes and offsets pass through ToSize,
 * which limits them, and at() throws for a missing key or an index behind the end of a list.
 */
#include "assimp/gltf/CheckGltf.h"

#include <algorithm>
#include <map>
#include <string>

#include "assimp/DamagedFiles.h"

namespace importer {
namespace {

using nlohmann::json;

void Require(bool condition) {
  if (!condition) RefuseDamagedFile();
}

// Whether so many elements, each of them `stride` bytes after the last, lie within the bytes.
bool Fits(std::size_t bytes, std::size_t offset, std::size_t count, std::size_t stride, std::size_t element) {
  if (count == 0) return true;
  // Each subtraction follows the test that keeps it from going below zero, and nothing is
  // multiplied that could overflow. With 100 bytes, an offset of 10, a stride of 16 and elements
  // of 12 bytes, 78 / 16 is 4, so five elements fit, the last from 74 to 86. The stride must not
  // be 0.
  return offset <= bytes && element <= bytes - offset && count - 1 <= (bytes - offset - element) / stride;
}

// Views that nothing uses may reach too far, and Assimp itself checks those of pictures.
const json& GetView(const json& user, const Gltf& gltf) {
  const json& view = gltf.document.at("bufferViews").at(ToSize(user.at("bufferView")));
  // Offsets count from the start of the one buffer that ReadGltf has joined. The view is tested as
  // a single element, so its stride has no effect.
  Require(Fits(gltf.buffer.size(), GetOffset(view), 1, 1, ToSize(view.at("byteLength"))));
  return view;
}

std::size_t GetComponentSize(const json& object) {
  static const std::map<std::size_t, std::size_t> kSizes{{5120, 1}, {5121, 1}, {5122, 2},
                                                         {5123, 2}, {5125, 4}, {5126, 4}};
  const auto size = kSizes.find(ToSize(object.at("componentType")));
  Require(size != kSizes.end());
  return size->second;
}

void CheckAccessor(const json& accessor, const Gltf& gltf) {
  static const std::map<std::string, std::size_t> kWidths{{"SCALAR", 1}, {"VEC2", 2}, {"VEC3", 3}, {"VEC4", 4},
                                                          {"MAT2", 4},   {"MAT3", 9}, {"MAT4", 16}};
  const auto width = kWidths.find(accessor.at("type"));
  Require(width != kWidths.end());
  const std::size_t element = width->second * GetComponentSize(accessor), count = ToSize(accessor.at("count"));
  if (accessor.contains("bufferView")) {
    const json& view = GetView(accessor, gltf);
    // ConvertToFloats works out its stride in the same way. The two have to agree, or it would
    // read bytes that weren't checked here.
    const std::size_t stride = std::max(ToSize(view.value("byteStride", json(0))), element);
    Require(Fits(ToSize(view.at("byteLength")), GetOffset(accessor), count, stride, element));
  }
  if (accessor.contains("sparse")) {
    const json &sparse = accessor["sparse"], &indices = sparse.at("indices"), &values = sparse.at("values");
    const std::size_t changed = ToSize(sparse.at("count")), size = GetComponentSize(indices);
    // Indices and values are packed, so the stride is the size of one element.
    Require(Fits(ToSize(GetView(indices, gltf).at("byteLength")), GetOffset(indices), changed, size, size));
    Require(Fits(ToSize(GetView(values, gltf).at("byteLength")), GetOffset(values), changed, element, element));
  }
}

// Each set of weights has its set of joints.
void CheckWeights(const json& attributes, const json& accessors) {
  const auto count = [&](const std::string& name) -> std::size_t {
    if (!attributes.contains(name)) return 0;
    return ToSize(accessors.at(ToSize(attributes[name])).at("count"));
  };
  for (const auto& [name, accessor] : attributes.items()) {
    if (!name.starts_with("WEIGHTS")) continue;
    // "WEIGHTS" has 7 letters, so "WEIGHTS_1" leads to "JOINTS_1". A missing attribute counts as
    // 0, so weights without joints are refused unless they are empty.
    Require(count(name) == count("JOINTS" + name.substr(7)) && count(name) == count("POSITION"));
  }
}

}  // namespace

void CheckGltf(const Gltf& gltf) {
  const json &document = gltf.document, &accessors = document.at("accessors"), &skins = document.at("skins");
  for (const json& accessor : accessors) CheckAccessor(accessor, gltf);
  for (const json& mesh : document.at("meshes")) {
    for (const json& primitive : mesh.at("primitives")) CheckWeights(primitive.at("attributes"), accessors);
  }
  for (const json& skin : skins) {
    // CompleteSkins adds these matrices later, one for each joint.
    if (!skin.contains("inverseBindMatrices")) continue;
    const json& matrices = accessors.at(ToSize(skin.at("inverseBindMatrices")));
    Require(ToSize(matrices.at("count")) >= skin.at("joints").size());
  }
  for (const json& node : document.at("nodes")) Require(!node.contains("skin") || node["skin"] < skins.size());
}

}  // namespace importer
