/*
 * Gathers the entities of one list into a GeometryBuilder. Each slot is looked up in the stream,
 * and the type of its object decides which collection it is copied to. Faces bring in their edges,
 * and edges their vertices, whether or not the list names them. Texture placement and dictionaries
 * come from the attribute container of the entity. The stream is only read, so its records must be
 * complete beforehand.
 */
#include "legacy/LegacyGeometry.h"

#include <span>
#include <unordered_set>

#include "Find.h"

namespace openskp::legacy {
namespace {

std::span<const Slot> children_of(Slot container, const ObjectStream& stream) {
  const auto* attributes = stream.get<AttributeContainer>(container);
  return attributes ? std::span(attributes->children) : std::span<const Slot>();
}

void add_edge(Slot slot, const ObjectStream& stream, GeometryBuilder& geometry) {
  const Edge* edge = stream.get<Edge>(slot);
  // An edge shared by two faces, or also listed by itself, is added once; its vertices came with
  // it the first time.
  if (!edge || !geometry.edges.try_emplace(slot, *edge).second) return;
  for (const Slot end : {*edge->start, *edge->end}) {
    if (const auto* vertex = stream.get<Vertex>(end)) geometry.vertices[end] = vertex->position;
  }
}

void add_face(Slot slot, const WithAttributes<Face>& source, const ObjectStream& stream, GeometryBuilder& geometry) {
  // A reference to the copy in the builder, so the changes below leave the record in the stream as
  // it was.
  Face& face = geometry.faces[slot] = source.record;
  for (const auto& loop : face.loops) {
    for (const EdgeUse& use : loop) add_edge(use.edge, stream, geometry);
  }
  for (const Slot child : children_of(source.attributes, stream)) {
    if (const auto* coordinates = stream.get<TextureCoordinates>(child)) {
      // Only the placement is replaced and the material stays. With several sets of coordinates
      // the last one wins.
      face.front = {face.front.material, coordinates->front, coordinates->front_flag};
      face.back = {face.back.material, coordinates->back, coordinates->back_flag};
    }
  }
}

void add_instance(const WithAttributes<Instance>& source, const ObjectStream& stream, GeometryBuilder& geometry) {
  Instance& instance = geometry.instances.emplace_back(source.record);
  instance.attribute_dictionaries = collect_attribute_dictionaries(source.attributes, stream);
  // These stay among the dictionaries as well; the instance gets a second copy of them as strings.
  if (const Attributes* dynamic = find(instance.attribute_dictionaries, kDynamicAttributes)) {
    instance.dynamic_attributes = attributes_to_strings(*dynamic);
  }
}

}  // namespace

GeometryBuilder build_legacy_geometry(const EntityList& list, const ObjectStream& stream) {
  GeometryBuilder geometry;
  std::unordered_set<Slot> seen;
  for (const Slot slot : list.entities) {
    // Texts, instances and the like are appended to lists, so a slot named twice would otherwise
    // appear twice.
    if (!seen.insert(slot).second) continue;
    add_edge(slot, stream, geometry);
    const std::any* object = &stream.slots().at(slot).object;
    // A cast to the wrong type gives null, so at most one of these branches applies to a slot.
    if (const auto* face = std::any_cast<WithAttributes<Face>>(object)) add_face(slot, *face, stream, geometry);
    if (const auto* instance = std::any_cast<WithAttributes<Instance>>(object))
      add_instance(*instance, stream, geometry);
    if (const auto* text = std::any_cast<Text>(object)) geometry.texts.push_back(*text);
    if (const auto* dimension = std::any_cast<Dimension>(object)) geometry.dimensions.push_back(*dimension);
    if (const auto* section = std::any_cast<SectionPlane>(object)) geometry.section_planes.push_back(*section);
    if (const auto* line = std::any_cast<GuideLine>(object)) geometry.guide_lines.push_back(*line);
    if (const auto* point = std::any_cast<GuidePoint>(object)) geometry.guide_points.push_back(point->position);
  }
  return geometry;
}

Dictionaries collect_attribute_dictionaries(Slot container, const ObjectStream& stream) {
  Dictionaries dictionaries;
  for (const Slot child : children_of(container, stream)) {
    const auto* dictionary = stream.get<Dictionary>(child);
    // Nameless dictionaries are left out, and a later one replaces an earlier one of the same
    // name.
    if (dictionary && !dictionary->name.empty()) dictionaries[dictionary->name] = dictionary->entries;
  }
  return dictionaries;
}

}  // namespace openskp::legacy
