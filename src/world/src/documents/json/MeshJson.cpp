/*
 * Stores the triangle mesh or null, and reads a missing or null one as an empty TriangleMesh, so
 * the pointer is set after a read.
 */
#include "world/documents/Json.h"

namespace world {

void to_json(nlohmann::json& json, const Mesh& mesh) {
  json = {{"mesh", mesh.mesh ? nlohmann::json(*mesh.mesh) : nlohmann::json()}};
}

void from_json(const nlohmann::json& json, Mesh& mesh) {
  const bool has_mesh = json.is_object() && json.contains("mesh") && !json["mesh"].is_null();
  mesh.mesh = std::make_shared<const TriangleMesh>(has_mesh ? json["mesh"].get<TriangleMesh>() : TriangleMesh{});
}

}  // namespace world
