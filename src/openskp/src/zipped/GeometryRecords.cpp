/*
 * Turns the records of vertices, edges, faces, instances and guides into the contents of a
 * GeometryBuilder. scan_geometry_records walks down through the containers and hands a record of a
 * known kind to its reader, which looks up the fields inside it. Vertices, edges and faces are
 * kept by id, so a later record replaces an earlier one with the same id, while instances and
 * guides are appended in the order met. Edges, faces and instances share read_properties, which
 * passes attribute records back to its caller through a callback.
 */
#include "zipped/GeometryRecords.h"

#include "Find.h"
#include "Texts.h"
#include "zipped/AttributeRecords.h"

namespace openskp {
namespace {

using enum Tag;

// Bits of the first byte of kFlags: 9 is 1 + 8, so hidden and soft but not smooth.
constexpr std::uint8_t kHiddenBit = 1, kSoftBit = 8, kSmoothBit = 16;

// What everything that is drawn has.
struct Properties {
  std::optional<Id> material;
  // The layer's id in decimal, not its name; it stays empty when the record gives no layer.
  std::string layer;
  std::uint8_t flags = 0;
};

// `read_entity` gets the records that hold attributes.
template <typename ReadEntity>
Properties read_properties(const TlvNode& node, const ReadEntity& read_entity) {
  Properties properties;
  for (const TlvNode& child : node.children()) {
    if (child.tag != kProperties) continue;
    for (const TlvNode& field : child.children()) {
      if (field.tag == kEntity) read_entity(field);
      // A kEntity goes to the callback even when empty, but the lines below need at least one
      // byte: payload[0] and the dereferenced read_number would have nothing to read.
      if (field.payload.empty()) continue;
      if (field.tag == kMaterialId) properties.material = read_number(field.payload);
      if (field.tag == kLayerId) properties.layer = std::to_string(*read_number(field.payload));
      if (field.tag == kFlags) properties.flags = field.payload[0];
    }
  }
  return properties;
}

// Uses the first three doubles, 24 bytes, of a payload that may be longer; a shorter one counts as
// missing.
std::optional<Point> find_point(const TlvNode& node, Tag tag) {
  const Bytes payload = find_payload(node, tag);
  return payload.size() >= 24 ? std::optional(read_point(payload)) : std::nullopt;
}

Edge read_edge(const TlvNode& node) {
  const std::uint8_t flags = read_properties(node, [](const TlvNode&) {}).flags;
  return {read_number(find_payload(node, kEdgeStart)), read_number(find_payload(node, kEdgeEnd)),
          (flags & kHiddenBit) != 0, (flags & kSoftBit) != 0, (flags & kSmoothBit) != 0};
}

std::vector<EdgeUse> read_loop(const TlvNode& loop) {
  std::vector<EdgeUse> uses;
  for_each_tlv(loop, kEdgeUse, [&](const TlvNode& use) {
    // Both fields must be there or the use is dropped, though an empty payload counts as 0.
    // kEdgeUse is no container, so records() is needed to get at its fields.
    std::optional<Id> edge, reversed;
    for (const TlvNode& field : use.records()) {
      if (field.tag == kEdgeUseEdge) edge = read_number(field.payload).value_or(0);
      if (field.tag == kEdgeUseReversed) reversed = read_number(field.payload).value_or(0);
    }
    // A reversed value of 0 is stored as 1, any other value as -1.
    if (edge && reversed) uses.push_back({*edge, *reversed != 0 ? -1 : 1});
  });
  return uses;
}

std::optional<Projection> read_texture_projection(const TlvList& coordinates, Tag side) {
  const Bytes matrix = coordinates.descend({side, kProjection}).payload(kProjectionMatrix);
  return matrix.size() == sizeof(Projection) ? std::optional(read_doubles<Projection>(matrix)) : std::nullopt;
}

Face read_face(const TlvNode& node) {
  Face face;
  face.normal = find_point(node, kFaceNormal).value_or(face.normal);
  // Without kFaceLoops a default node stands in; its tag 0 is no container, so no loop is visited.
  // Loops without a single complete use are left out.
  for_each_tlv(find_first_tlv(node, kFaceLoops).value_or(TlvNode()), kLoop, [&](const TlvNode& loop) {
    if (auto uses = read_loop(loop); !uses.empty()) face.loops.push_back(std::move(uses));
  });

  Properties properties = read_properties(node, [&](const TlvNode& entity) {
    // The placement is one of the face's attributes, and need not be the first.
    for (const TlvNode& attribute : entity.records().descend({kEntityAttributes, kAttributeList})) {
      const TlvList coordinates = attribute.records().descend({kTextureCoordinates});
      if (attribute.tag != kAttribute || !coordinates.front()) continue;
      face.front.projection = read_texture_projection(coordinates, kFrontProjection);
      face.back.projection = read_texture_projection(coordinates, kBackProjection);
      // Both sides come from the first attribute that has texture coordinates; going on would let
      // a later one overwrite them.
      break;
    }
  });
  face.front.material = properties.material;
  // The back material is a direct child of the face, while the front one comes from its
  // kProperties.
  face.back.material = read_number(node.children().payload(kFaceBackMaterialId));
  face.layer = std::move(properties.layer);
  face.hidden = properties.flags & kHiddenBit;
  return face;
}

Instance read_instance(const TlvNode& node) {
  Instance instance{.persistent_id = find_entity_id(node),
                    .guid = read_guid(find_payload(node, kInstanceGuid)),
                    .name = utf8_to_text(find_payload(node, kInstanceName)),
                    .definition_id = read_number(find_payload(node, kInstanceDefinition)),
                    .offset = node.offset,
                    .records = {node.payload.begin(), node.payload.end()}};
  // The transform takes 13 doubles, 104 bytes; with fewer the default one stays.
  if (const Bytes values = find_payload(node, kInstanceTransform); values.size() >= 13 * sizeof(double)) {
    instance.transform = read_doubles(values, Transform(13));
  }

  Properties properties = read_properties(
      node, [&](const TlvNode& entity) { extract_attribute_dictionaries(entity, instance.attribute_dictionaries); });
  instance.material_id = properties.material;
  instance.layer = std::move(properties.layer);
  instance.hidden = properties.flags & kHiddenBit;
  // Needs the dictionaries that the callback above has filled by now.
  if (const Attributes* dynamic = find(instance.attribute_dictionaries, kDynamicAttributes)) {
    instance.dynamic_attributes = attributes_to_strings(*dynamic);
  }
  return instance;
}

}  // namespace

std::optional<Id> find_entity_id(const TlvNode& node) {
  // An id stands either in a kEntityId of its own or in one at the start of a kEntity. All
  // children are tried before the search goes deeper, so that the id of something nested does not
  // pass for the record's own.
  for (const TlvNode& child : node.children()) {
    if (child.tag == kEntityId && !child.payload.empty()) return read_number(child.payload);
    if (child.tag != kEntity) continue;
    const auto first = TlvList(child.payload).front();
    // An empty id counts as 0 here, while an empty kEntityId directly among the children is passed
    // over.
    if (first && first->tag == kEntityId) return read_number(first->payload).value_or(0);
  }
  for (const TlvNode& child : node.children()) {
    if (const auto id = find_entity_id(child)) return id;
  }
  return std::nullopt;
}

void scan_geometry_records(const TlvNode& parent, GeometryBuilder& geometry) {
  // Ids mostly ascend, which makes the end the place to insert.
  const auto store = [](auto& map, Id id, auto value) { map.insert_or_assign(map.end(), id, std::move(value)); };

  // A record of a known kind is not searched for further geometry; only the last branch goes
  // deeper.
  for (const TlvNode& node : parent.children()) {
    if (node.tag == kVertex) {
      const auto id = find_entity_id(node);
      const auto position = find_point(node, kVertexPosition);
      // A vertex is of use only with both id and position; edges and faces are stored as soon as
      // they have an id.
      if (id && position) store(geometry.vertices, *id, *position);
    } else if (node.tag == kEdge) {
      if (const auto id = find_entity_id(node)) store(geometry.edges, *id, read_edge(node));
    } else if (node.tag == kFace) {
      if (const auto id = find_entity_id(node)) store(geometry.faces, *id, read_face(node));
    } else if (node.tag == kInstance) {
      geometry.instances.push_back(read_instance(node));
    } else if (node.tag == kGuideLine) {
      const Bytes data = find_payload(node, kGuideLineData);
      // Eight doubles, 64 bytes: a point at 0, three more doubles at 24, and single ones at 48 and
      // 56.
      if (data.size() < 8 * sizeof(double)) continue;
      geometry.guide_lines.push_back(
          make_guide_line(read_point(data), read_point(data, 24), read_le_f64(data, 48), read_le_f64(data, 56)));
    } else if (node.tag == kGuidePoint) {
      if (const auto position = find_point(node, kGuidePointPosition)) geometry.guide_points.push_back(*position);
    } else {
      scan_geometry_records(node, geometry);
    }
  }
}

}  // namespace openskp
