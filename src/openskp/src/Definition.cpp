/*
 * Builds guide lines whose ends may be open, and turns the loops of a face from directed edge uses
 * into rings of vertex ids.
 */
#include "openskp/Definition.h"

#include "Find.h"

namespace openskp {

GuideLine make_guide_line(const Point& origin, const Point& direction, double start, double end) {
  // A parameter of 1e20 or more either way, or NaN, means that the line has no end on that side.
  const auto at = [&](double t) { return std::abs(t) < 1e20 ? std::optional(origin + direction * t) : std::nullopt; };
  return {origin, direction, at(start), at(end)};
}

std::vector<std::vector<Id>> loop_vertices(const GeometryBuilder& geometry, const Face& face) {
  std::vector<std::vector<Id>> loops;
  for (const auto& uses : face.loops) {
    std::vector<Id> loop;
    loop.reserve(uses.size());
    for (const EdgeUse& use : uses) {
      const Edge* edge = find(geometry.edges, use.edge);
      if (!edge) continue;
      // Each use gives the vertex it sets out from: edge 5 to 6 gives 5 with sign 1 and otherwise
      // 6.
      const std::optional<Id>& vertex = use.sign == 1 ? edge->start : edge->end;
      if (vertex && (loop.empty() || loop.back() != *vertex)) loop.push_back(*vertex);
    }
    // Rings close implicitly, so 5, 6, 7, 5 becomes 5, 6, 7.
    if (loop.size() > 1 && loop.back() == loop.front()) loop.pop_back();
    if (loop.size() >= 3) loops.push_back(std::move(loop));
  }
  return loops;
}

}  // namespace openskp
