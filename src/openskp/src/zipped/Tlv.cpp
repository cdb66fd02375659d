/*
 * Looks up records by tag and decodes their payloads. TlvList::find stays within one list, while
 * find_first_tlv goes down through containers. What is missing becomes a default node with an
 * empty payload, so that lookups can be chained without a check at each step.
 */
#include "zipped/Tlv.h"

#include "Texts.h"

namespace openskp {

std::optional<TlvNode> TlvList::find(Tag tag) const {
  for (const TlvNode& node : *this) {
    if (node.tag == tag) return node;
  }
  return std::nullopt;
}

Bytes TlvList::payload(Tag tag) const { return find(tag).value_or(TlvNode()).payload; }

TlvList TlvList::descend(std::initializer_list<Tag> path) const {
  TlvList list = *this;
  // Goes through records(), so the path may cross tags that are no containers. One missing step
  // leaves the list empty for the rest.
  for (const Tag tag : path) list = list.find(tag).value_or(TlvNode()).records();
  return list;
}

std::optional<TlvNode> find_first_tlv(const TlvNode& node, Tag tag) {
  for (const TlvNode& child : node.children()) {
    if (child.tag == tag) return child;
    if (const auto found = find_first_tlv(child, tag)) return found;
  }
  return std::nullopt;
}

Bytes find_payload(const TlvNode& node, Tag tag) { return find_first_tlv(node, tag).value_or(TlvNode()).payload; }

TlvList parse_field_list(Bytes payload, std::size_t max_fields) {
  const TlvList fields(payload);
  std::size_t count = 0, size = 0;
  for (const TlvNode& field : fields) {
    if (field.tag == Tag{0} || ++count > max_fields) return {};
    size += kTlvHeadSize + field.payload.size();
  }
  // Fields with payloads of 2 and 4 bytes must fill exactly 6 + 2 + 6 + 4 = 18 bytes; with a 19th
  // the result is empty.
  return size == payload.size() ? fields : TlvList();
}

std::optional<Id> read_number(Bytes payload) {
  if (payload.empty()) return std::nullopt;
  // The lowest byte comes first: 2C 01 gives 300.
  return static_cast<Id>(read_le_uint(payload, 0, payload.size()));
}

std::optional<Point> read_exact_point(Bytes payload) {
  return payload.size() == 24 ? std::optional(read_point(payload)) : std::nullopt;
}

std::string read_guid(Bytes payload) { return payload.size() == 16 ? hex_encode(payload) : ""; }

Bytes unwrap_id_bytes(Bytes payload) {
  const auto first = TlvList(payload).front();
  return first && first->tag == Tag::kEntityId ? first->payload : payload;
}

std::string read_tag_hex(Bytes bytes, std::size_t offset) {
  const std::uint16_t tag = read_le_u16(bytes, offset);
  return hex_encode(std::array{static_cast<std::uint8_t>(tag), static_cast<std::uint8_t>(tag >> 8)});
}

std::optional<std::string> read_meta_units(Bytes meta) {
  constexpr int kMaxDepth = 16;
  TlvList list(meta);
  while (const auto block = list.find(Tag::kMetaBlock)) {
    // Depth starts at 0, so up to 16 nested blocks are followed and a 17th gives up.
    if (block->depth == kMaxDepth) return std::nullopt;
    list = block->records();
  }
  const auto units = list.find(Tag::kMetaUnits);
  return units ? std::optional(utf8_to_text(units->payload)) : std::nullopt;
}

}  // namespace openskp
