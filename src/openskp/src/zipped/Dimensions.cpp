/*
 * Finds dimensions in the raw bytes of a model and resolves both of their ends to points. The
 * anchors must be scanned first: that walk records vertex positions and composed instance
 * transforms under their id bytes. An end is either a point written in the dimension itself or a
 * reference to a vertex, with an optional path to the instance that places it.
 */
#include "zipped/Dimensions.h"

#include "Find.h"

namespace openskp {
namespace {

using enum Tag;

// The search tries every hit, so each must cost little. A dimension has about a dozen fields.
TlvList short_field_list(Bytes payload) { return parse_field_list(payload, 64); }

std::optional<Point> resolve_dimension_point(const Anchors& anchors, Bytes field) {
  constexpr std::uint32_t kExplicitPoint = 1;
  const TlvList anchor = short_field_list(short_field_list(field).payload(kAnchor));
  if (const Bytes mode = anchor.payload(kAnchorMode); mode.size() == 4 && read_le_u32(mode, 0) == kExplicitPoint) {
    return read_exact_point(anchor.payload(kAnchorPoint));
  }

  const TlvList reference = short_field_list(short_field_list(anchor.payload(kAnchorEntity)).payload(kReference));
  const auto vertex = reference.find(kReferenceVertex);
  const Point* position = vertex ? find(anchors.vertex_positions, as_chars(vertex->payload)) : nullptr;
  if (!position) return std::nullopt;

  const Bytes path = reference.payload(kReferencePath);
  // The first byte of the path is the length of the id after it, so a length of 2 needs at least 3
  // bytes. An empty or overlong path leaves the position untransformed, as does an unknown
  // instance below.
  if (path.empty() || path[0] == 0 || path[0] >= path.size()) return *position;
  const Transform* transform = find(anchors.instance_transforms, as_chars(path.subspan(1, path[0])));
  return transform ? transform_point(*transform, *position) : *position;
}

}  // namespace

// Goes down the tree with the placement of the nearest instance above; other nodes pass it on
// unchanged.
void scan_anchors(const TlvNode& node, Anchors& anchors, const Transform& parent) {
  if (node.tag == kVertex) {
    const auto entity = find_first_tlv(node, kEntity);
    const auto position = read_exact_point(find_payload(node, kVertexPosition));
    if (entity && position) anchors.vertex_positions[as_chars(unwrap_id_bytes(entity->payload))] = *position;
  }

  Transform placed;
  if (node.tag == kInstance) {
    const Bytes values = find_payload(node, kInstanceTransform);
    // Without a full set of 13 numbers the instance counts as placed where its parent is.
    placed =
        values.size() == 13 * sizeof(double) ? compose_transforms(parent, read_doubles(values, Transform(13))) : parent;
    // The id is sought within the instance's own properties, since a search of the whole node
    // could meet the entity of something inside it.
    if (const auto entity = find_first_tlv(find_first_tlv(node, kProperties).value_or(TlvNode()), kEntity)) {
      anchors.instance_transforms[as_chars(unwrap_id_bytes(entity->payload))] = placed;
    }
  }
  for (const TlvNode& child : node.children()) scan_anchors(child, anchors, node.tag == kInstance ? placed : parent);
}

std::vector<Dimension> parse_dimensions(Bytes model, const Anchors& anchors) {
  constexpr std::string_view kDimensionTag = "\xCC\x5B";
  constexpr std::size_t kMinSize = 40;

  std::vector<Dimension> dimensions;
  const std::string_view bytes = as_chars(model);
  // The two bytes can also occur by chance in other data, so a hit is only a candidate. The search
  // goes on one byte further and not behind the record, because a false hit could claim a length
  // that covers real dimensions.
  for (std::size_t at = bytes.find(kDimensionTag); at != bytes.npos; at = bytes.find(kDimensionTag, at + 1)) {
    const auto record = TlvList(model.subspan(at)).front();
    if (!record || record->payload.size() < kMinSize) continue;
    const TlvList fields = short_field_list(record->payload);
    const auto start = resolve_dimension_point(anchors, fields.payload(kDimensionStart));
    const auto end = resolve_dimension_point(anchors, fields.payload(kDimensionEnd));
    // Both ends must resolve, which also drops most chance hits.
    if (!start || !end) continue;

    // The number and the vectors are optional: a missing number becomes 0, and the vectors stay
    // without a value.
    const Bytes number = fields.payload(Tag{23506});
    dimensions.push_back({.start = start,
                          .end = end,
                          .number_23506 = number.size() == 8 ? read_le_f64(number, 0) : 0,
                          .vector_23503 = read_exact_point(fields.payload(Tag{23503})),
                          .vector_23504 = read_exact_point(fields.payload(Tag{23504}))});
  }
  return dimensions;
}

}  // namespace openskp
