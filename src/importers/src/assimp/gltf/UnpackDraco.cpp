/*
 * Turns Draco-compressed primitives of a loaded glTF document into plain ones, in place.
 * UnpackDraco finds primitives that carry the extension, takes it off them and passes its content
 * to Unpack. That decodes the packed bytes, gives the primitive new indices and points its
 * existing attribute accessors at unpacked data. The numbers go through AddView into the same
 * buffer that the packed bytes came from.
 */
#include "assimp/gltf/UnpackDraco.h"

#include <draco/compression/decode.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "assimp/DamagedFiles.h"

namespace importer {
namespace {

using nlohmann::json;

std::unique_ptr<draco::Mesh> Decode(std::string_view bytes) {
  draco::DecoderBuffer buffer;
  buffer.Init(bytes.data(), bytes.size());
  auto mesh = draco::Decoder().DecodeMeshFromBuffer(&buffer);
  if (!mesh.ok()) RefuseDamagedFile();
  return std::move(mesh).value();
}

// Writes one value per point. Draco lets points share a stored value, which mapped_index finds,
// but glTF reads all attributes of a vertex with one index, so shared values are repeated. 5
// points of width 3 give 15 numbers.
template <class Number>
std::size_t AddValues(const draco::Mesh& mesh, const draco::PointAttribute& attribute, Gltf& gltf) {
  const auto width = static_cast<std::int8_t>(attribute.num_components());
  std::vector<Number> numbers(static_cast<std::size_t>(mesh.num_points()) * width);
  Number* target = numbers.data();
  for (draco::PointIndex i(0); i < mesh.num_points(); ++i, target += width) {
    attribute.ConvertValue(attribute.mapped_index(i), width, target);
  }
  return AddView(numbers, gltf);
}

// The accessor's own component type picks the number type, so the accessor can keep it. Unsigned
// int is refused like an unknown type.
std::size_t AddValues(std::size_t type, const draco::Mesh& mesh, const draco::PointAttribute& attribute, Gltf& gltf) {
  switch (type) {
    case kByte:
      return AddValues<std::int8_t>(mesh, attribute, gltf);
    case kUnsignedByte:
      return AddValues<std::uint8_t>(mesh, attribute, gltf);
    case kShort:
      return AddValues<std::int16_t>(mesh, attribute, gltf);
    case kUnsignedShort:
      return AddValues<std::uint16_t>(mesh, attribute, gltf);
    case kFloat:
      return AddValues<float>(mesh, attribute, gltf);
    default:
      RefuseDamagedFile();
  }
}

// Returns the index of a new accessor, while AddValues returns that of a view. Two faces give 6
// indices.
std::size_t AddIndices(const draco::Mesh& mesh, Gltf& gltf) {
  std::vector<std::uint32_t> indices;
  indices.reserve(std::size_t(3) * mesh.num_faces());
  for (draco::FaceIndex i(0); i < mesh.num_faces(); ++i) {
    for (const draco::PointIndex& corner : mesh.face(i)) indices.push_back(corner.value());
  }
  json& accessors = gltf.document["accessors"];
  accessors.push_back({{"bufferView", AddView(indices, gltf)},
                       {"componentType", kUnsignedInt},
                       {"count", indices.size()},
                       {"type", "SCALAR"}});
  return accessors.size() - 1;
}

void Unpack(json& primitive, const json& packed, Gltf& gltf) {
  const json& view = gltf.document["bufferViews"].at(ToSize(packed.at("bufferView")));
  // An offset past the end would make substr throw. With 100 bytes and offset 120, begin becomes
  // 100 and Decode gets an empty view.
  const std::size_t begin = std::min(GetOffset(view), gltf.buffer.size());
  const auto mesh = Decode(std::string_view(gltf.buffer).substr(begin, ToSize(view.at("byteLength"))));
  // Decoding must be over before data is added here, since a growing buffer can move the bytes
  // that Decode reads.
  primitive["indices"] = AddIndices(*mesh, gltf);
  primitive["mode"] = 4;  // triangles

  for (const auto& [name, id] : packed.at("attributes").items()) {
    const draco::PointAttribute* const attribute = mesh->GetAttributeByUniqueId(ToSize(id));
    constexpr std::array kTypes{"SCALAR", "VEC2", "VEC3", "VEC4"};
    // An id that the mesh lacks gives null, so width 0, and is refused like more than four
    // components. Width 3 becomes VEC3.
    const std::size_t width = attribute ? attribute->num_components() : 0;
    if (width < 1 || width > kTypes.size()) RefuseDamagedFile();
    json& accessor = gltf.document["accessors"].at(ToSize(primitive.at("attributes").at(name)));
    accessor["bufferView"] = AddValues(ToSize(accessor.at("componentType")), *mesh, *attribute, gltf);
    accessor["byteOffset"] = 0;
    accessor["count"] = mesh->num_points();
    accessor["type"] = kTypes[width - 1];
  }
}

}  // namespace

void UnpackDraco(Gltf& gltf) {
  constexpr const char* kExtension = "KHR_draco_mesh_compression";
  for (json& mesh : gltf.document["meshes"]) {
    for (json& primitive : mesh.at("primitives")) {
      const auto extensions = primitive.find("extensions");
      if (extensions == primitive.end() || !extensions->contains(kExtension)) continue;
      // A copy, because erase destroys the value that a reference would show.
      const json packed = extensions->at(kExtension);
      extensions->erase(kExtension);
      Unpack(primitive, packed, gltf);
    }
  }
}

}  // namespace importer
