/*
 * Splits a mesh into separate triangle corners, has MikkTSpace compute a tangent for each, and
 * joins equal corners into vertices again. The corner list carries the data throughout: the
 * callbacks read positions, normals and texture coordinates from it and write the tangents back
 * into it. Joining has to wait until then, because corners that shared a vertex in the mesh can
 * get different tangents.
 */
#include "updater/TangentSpaceGenerator.h"

#include <mikktspace.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace engine {

namespace {

// Position, normal, texture coordinate, tangent and its sign.
using Corner = std::array<float, 12>;
// Offsets into a corner; the sign at 11 is the last of the 12 floats.
constexpr int kPosition = 0, kNormal = 3, kUv = 6, kTangent = 8, kSign = 11;

// Corner k of triangle f lands at f * 3 + k, which GetCorner relies on.
std::vector<Corner> GatherCorners(const world::TriangleMesh& mesh) {
  std::vector<Corner> corners;
  corners.reserve(mesh.index.size() * 3);
  for (const auto& triangle : mesh.index) {
    for (const int vertex : {triangle.x, triangle.y, triangle.z}) {
      const auto& p = mesh.vertex[vertex];
      const auto& n = mesh.normal[vertex];
      const auto& uv = mesh.texture_coord[vertex];
      // The four floats not given here, tangent and sign, start as zero.
      corners.push_back({p.x, p.y, p.z, n.x, n.y, n.z, uv.x, uv.y});
    }
  }
  return corners;
}

Corner& GetCorner(const SMikkTSpaceContext* context, int face, int vertex) {
  return (*static_cast<std::vector<Corner>*>(context->m_pUserData))[static_cast<std::size_t>(face) * 3 + vertex];
}

// The library takes plain function pointers, so the lambdas can't capture anything and reach the
// corners through the context's user data. Returns false if the library fails, as it does without
// triangles.
bool GenerateTangents(std::vector<Corner>& corners) {
  SMikkTSpaceInterface callbacks{};
  callbacks.m_getNumFaces = [](const SMikkTSpaceContext* context) {
    return static_cast<int>(static_cast<std::vector<Corner>*>(context->m_pUserData)->size() / 3);
  };
  callbacks.m_getNumVerticesOfFace = [](const SMikkTSpaceContext*, int) { return 3; };
  callbacks.m_getPosition = [](const SMikkTSpaceContext* context, float* out, int face, int vertex) {
    std::copy_n(&GetCorner(context, face, vertex)[kPosition], 3, out);
  };
  callbacks.m_getNormal = [](const SMikkTSpaceContext* context, float* out, int face, int vertex) {
    std::copy_n(&GetCorner(context, face, vertex)[kNormal], 3, out);
  };
  callbacks.m_getTexCoord = [](const SMikkTSpaceContext* context, float* out, int face, int vertex) {
    std::copy_n(&GetCorner(context, face, vertex)[kUv], 2, out);
  };
  callbacks.m_setTSpaceBasic = [](const SMikkTSpaceContext* context, const float* tangent, float sign, int face,
                                  int vertex) {
    Corner& corner = GetCorner(context, face, vertex);
    std::copy_n(tangent, 3, &corner[kTangent]);
    corner[kSign] = sign;
  };

  const SMikkTSpaceContext context{&callbacks, &corners};
  return genTangSpaceDefault(&context) != 0;
}

// Equal corners must have equal hashes. Since 0.0 == -0.0 although their bits differ, both count
// as 0 here; otherwise such corners would probe from different slots and might not be joined.
std::uint64_t Hash(const Corner& corner) {
  std::uint64_t seed = 0;
  for (const float value : corner) {
    const std::uint64_t bits = value == 0.0f ? 0 : std::bit_cast<std::uint32_t>(value);
    seed ^= bits + 0x9e3779b9 + (seed << 6) + (seed >> 2);
  }
  return seed;
}

// Finds the vertex that a corner can share, by open addressing: one probe for most corners, no allocation for any.
class VertexTable {
 public:
  // At least twice as many slots as corners, so a free one always ends the probing. The power of
  // two lets a mask replace the modulo: 3 corners give 8 slots and the mask 7. The corners are
  // only referenced and must stay unchanged while the table is in use.
  VertexTable(const std::vector<Corner>& corners)
      : corners_(corners), slots_(std::bit_ceil(corners.size() * 2), Slot{}), mask_(slots_.size() - 1) {}

  // The vertex of an earlier corner like this one, or `next_vertex`, which is then remembered for it.
  int FindOrAdd(std::size_t corner, int next_vertex) {
    std::uint64_t position = Hash(corners_[corner]);
    // The mask keeps only low bits, so the high half is mixed into them.
    position ^= position >> 32;
    for (;; ++position) {
      Slot& slot = slots_[position & mask_];
      if (slot.vertex < 0) {
        slot = {next_vertex, static_cast<std::uint32_t>(corner)};
        return next_vertex;
      }
      // Different corners can meet in a slot, hence the full comparison. A corner with a NaN
      // equals none, not even itself, and gets its own vertex.
      if (corners_[slot.corner] == corners_[corner]) return slot.vertex;
    }
  }

 private:
  struct Slot {
    int vertex = -1;
    std::uint32_t corner = 0;
  };

  const std::vector<Corner>& corners_;
  // Declared before the mask, which is initialised from its size.
  std::vector<Slot> slots_;
  std::uint64_t mask_;
};

}  // namespace

bool TangentSpaceGenerator::Generate(Output& output) const {
  const std::size_t vertex_count = mesh_.vertex.size();
  // The test for empty lists also rejects a mesh without vertices, which the comparisons of sizes
  // would let through.
  if (mesh_.normal.empty() || mesh_.texture_coord.empty() || mesh_.normal.size() < vertex_count ||
      mesh_.texture_coord.size() < vertex_count) {
    spdlog::error("Mesh does not have enough data to generate tangent space.");
    return false;
  }

  std::vector<Corner> corners = GatherCorners(mesh_);
  if (!GenerateTangents(corners)) {
    spdlog::error("Failed to generate tangent space for mesh.");
    return false;
  }

  output.positions.reserve(vertex_count);
  output.normals.reserve(vertex_count);
  output.indices.reserve(corners.size());
  output.uvs.reserve(corners.size());
  output.tangents.reserve(corners.size());
  output.tangent_signs.reserve(corners.size());

  VertexTable vertices(corners);
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Corner& c = corners[i];
    const int next_vertex = static_cast<int>(output.positions.size());
    const int vertex = vertices.FindOrAdd(i, next_vertex);
    // Vertices handed out earlier are all below next_vertex, so equality means a new one. A quad
    // of two triangles whose shared corners agree gives 6 indices, but 4 positions and normals.
    if (vertex == next_vertex) {
      output.positions.push_back({c[kPosition], c[kPosition + 1], c[kPosition + 2]});
      output.normals.push_back({c[kNormal], c[kNormal + 1], c[kNormal + 2]});
    }
    output.indices.push_back(vertex);
    output.uvs.push_back({c[kUv], c[kUv + 1]});
    output.tangents.push_back({c[kTangent], c[kTangent + 1], c[kTangent + 2]});
    output.tangent_signs.push_back(c[kSign]);
  }
  return true;
}

}  // namespace engine
