#pragma once

#include <initializer_list>
#include <iterator>
#include <optional>
#include <string>

#include "BinaryReader.h"
#include "openskp/Definition.h"
#include "zipped/Tags.h"

// Tag-length-value records: two bytes of tag, four of length, and the payload, which may be records again. They are
// read where they lie: the tree is never built, and takes no memory.
namespace openskp {

constexpr std::size_t kTlvHeadSize = 6;
// Containers below this depth stay raw.
constexpr int kMaxTlvDepth = 200;

class TlvList;

struct TlvNode {
  Tag tag{};
  Bytes payload;
  std::uint64_t offset = 0;  // of its head
  int depth = 0;

  // The payload as records, whatever the tag.
  TlvList records() const;
  // The same for a container, otherwise none.
  TlvList children() const;
};

// Records one after the other. One that runs past the end ends the list quietly.
class TlvList {
 public:
  class Iterator;

  TlvList() = default;
  explicit TlvList(Bytes bytes, std::uint64_t offset = 0, int depth = 0)
      : bytes_(bytes), offset_(offset), depth_(depth) {}

  Iterator begin() const;
  std::default_sentinel_t end() const { return {}; }

  std::optional<TlvNode> front() const {
    if (bytes_.size() < kTlvHeadSize) return std::nullopt;
    const std::uint32_t length = read_le_u32(bytes_, 2);
    if (!fits(bytes_, kTlvHeadSize, length)) return std::nullopt;
    return TlvNode{Tag{read_le_u16(bytes_, 0)}, bytes_.subspan(kTlvHeadSize, length), offset_, depth_};
  }

  // The first with this tag, in the list itself.
  std::optional<TlvNode> find(Tag tag) const;
  // Its payload; empty when there is none.
  Bytes payload(Tag tag) const;
  // The records in the first record with the first tag, in those the first with the second tag, and so on.
  TlvList descend(std::initializer_list<Tag> path) const;

 private:
  Bytes bytes_;
  std::uint64_t offset_ = 0;
  int depth_ = 0;
};

class TlvList::Iterator {
 public:
  explicit Iterator(const TlvList& list) : rest_(list), node_(list.front()) {}

  const TlvNode& operator*() const { return *node_; }
  bool operator==(std::default_sentinel_t) const { return !node_; }
  Iterator& operator++() {
    const std::size_t size = kTlvHeadSize + node_->payload.size();
    rest_ = TlvList(rest_.bytes_.subspan(size), rest_.offset_ + size, rest_.depth_);
    node_ = rest_.front();
    return *this;
  }

 private:
  TlvList rest_;
  std::optional<TlvNode> node_;
};

inline TlvList::Iterator TlvList::begin() const { return Iterator(*this); }

inline TlvList TlvNode::records() const {
  return depth < kMaxTlvDepth ? TlvList(payload, offset + kTlvHeadSize, depth + 1) : TlvList();
}
inline TlvList TlvNode::children() const { return is_container(tag) ? records() : TlvList(); }

// The first record with this tag below a node, depth first.
std::optional<TlvNode> find_first_tlv(const TlvNode& node, Tag tag);
// Its payload; empty when there is none.
Bytes find_payload(const TlvNode& node, Tag tag);

// Visits every record with this tag, the node itself included, each before those within it.
template <typename Visit>
void for_each_tlv(const TlvNode& node, Tag tag, const Visit& visit) {
  if (node.tag == tag) visit(node);
  for (const TlvNode& child : node.children()) for_each_tlv(child, tag, visit);
}

// Records that fill the payload exactly and have no tag 0; otherwise none.
TlvList parse_field_list(Bytes payload, std::size_t max_fields = SIZE_MAX);

// A whole payload as a number; nothing for an empty one.
std::optional<Id> read_number(Bytes payload);
// A payload of exactly three doubles.
std::optional<Point> read_exact_point(Bytes payload);
// Of exactly 16 bytes; otherwise empty.
std::string read_guid(Bytes payload);

// The id of a kEntity record: that in the kEntityId at its start, or else the whole payload.
Bytes unwrap_id_bytes(Bytes payload);

// The two bytes of a tag in the file's order, as they show in a hex editor.
std::string read_tag_hex(Bytes bytes, std::size_t offset);

// From meta/meta.dat.
std::optional<std::string> read_meta_units(Bytes meta);

}  // namespace openskp
