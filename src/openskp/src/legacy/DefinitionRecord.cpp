/*
 * Turns the record of a component definition into its id, names and flags, and the slots of its
 * entities. The record carries no lengths, so every step has to leave the cursor exactly where the
 * next one starts: header, layers, entities, relationships, GUID, strings, thumbnail. Where the
 * layout varies, small probes look ahead for something recognizable before the cursor moves.
 * Entities are kept as slots, while their objects stay in the stream.
 */
#include "legacy/DefinitionRecord.h"

#include <utility>

#include "Texts.h"
#include "legacy/ClassRecords.h"

namespace openskp::legacy {
namespace {

constexpr std::uint32_t kMaxLayers = 10'000;
constexpr std::uint32_t kMaxRelationships = 100'000;
constexpr std::size_t kGuidSize = 16;

// A class tag must name a slot already known as a class, and a plain one must lie below the next
// free slot. The slot behind a long tag isn't looked up.
bool can_begin_reference(const ObjectStream& stream, std::uint16_t tag) {
  if (is_class_tag(tag)) return stream.is_class(tag & ~kClassBit);
  return tag == kLongTag || tag == kNewClassTag || tag < stream.next_slot();
}

// Version 20 puts an empty string and some zeros before a count. Moves the cursor past the count, if it finds one.
std::optional<std::uint32_t> probe_count(ObjectStream& stream, std::uint32_t maximum) {
  // The marker is followed by a length byte, so distance + 4 covers an empty string whole. A
  // length other than zero rules the place out.
  const std::size_t distance = as_chars(stream.file).substr(stream.cursor, 13).find(kStringMarker);
  if (distance == std::string_view::npos || !stream.has(distance + 4)) return std::nullopt;
  const std::size_t after_string = stream.cursor + distance + 4;
  if (stream.file[after_string - 1] != 0) return std::nullopt;

  // Tries seven places, four bytes apart, each with room for a count and the tag after it. With
  // zeros at +1 and a count of 3 at +5, the first is passed over, and the cursor ends at +9 if a
  // reference can begin there. Zero is never accepted here.
  for (std::size_t at = after_string + 1; at <= after_string + 25 && fits(stream.file, at, 6); at += 4) {
    const std::uint32_t count = read_le_u32(stream.file, at);
    if (count == 0 || count > maximum || !can_begin_reference(stream, read_le_u16(stream.file, at + 4))) continue;
    stream.cursor = at + 4;
    return count;
  }
  return std::nullopt;
}

void skip_layers(ObjectStream& stream) {
  const std::uint32_t count = stream.read_u32();
  if (count > kMaxLayers) throw std::runtime_error("implausible def layers");
  while (count > 0 && stream.has(4) && stream.peek_u16() == kNullTag) stream.skip(2);
  // A null reference has an empty class name and ends the run before the count is reached.
  for (std::uint32_t i = 0; i < count; ++i) {
    if (stream.read_object("CLayer").class_name.empty()) break;
  }
  // Must go before the active layer is read, or this zero would be taken for it and the cursor
  // would stay two bytes short.
  if (stream.version == 19 && stream.peek_u16() == kNullTag) stream.skip(2);
  if (stream.read_u16() == kLongTag) stream.read_u32();  // the active one
}

std::uint32_t read_entity_count(ObjectStream& stream) {
  if (stream.version >= 20) {
    // A failed probe leaves the cursor alone, so the fixed layout below is still read from the
    // same place.
    if (const auto count = probe_count(stream, kMaxEntities)) return *count;
  }
  stream.read_u32();
  return read_count(stream, kMaxEntities, "implausible def entities");
}

// Up to four more bytes may stand before the GUID. The name after it tells.
void find_guid(ObjectStream& stream) {
  stream.read_u16();
  for (std::size_t extra = 0; extra <= 4; ++extra) {
    if (stream.has_string_at(stream.cursor + extra + kGuidSize)) return stream.skip(extra);
  }
}

Bytes read_up_to_thumbnail(ObjectStream& stream) {
  for (std::size_t size = 0; size < 96; ++size) {
    if (stream.has_object_at(stream.cursor + size, "CThumbnail")) return stream.read_bytes(size);
  }
  throw std::runtime_error("definition thumbnail not found");
}

}  // namespace

std::any read_definition(ObjectStream& stream, Slot slot) {
  read_entity_header(stream);
  stream.skip(stream.version >= 17 ? 22 : 20);
  skip_layers(stream);
  EntityList list = read_entity_list(stream, read_entity_count(stream), false);
  // The results are dropped, but the objects must be read to move the cursor and to keep the slot
  // numbers in step with the file.
  for (auto left = read_count(stream, kMaxRelationships, "definition list misaligned"); left > 0; --left) {
    stream.read_object("CRelationship");
  }

  find_guid(stream);
  // Braced initializers run in order, so the GUID is read before the name.
  Definition definition{.id = slot, .guid = hex_encode(stream.read_bytes(kGuidSize)), .name = stream.read_string()};
  stream.read_string();  // its description
  stream.read_string();  // the file it came from
  stream.read_u32();
  // The flags are counted from the end: of 12 bytes before the thumbnail, the one at index 3 holds
  // them, in bits 0 and 1.
  if (const Bytes behavior = read_up_to_thumbnail(stream); behavior.size() >= 9) {
    definition.flag0 = behavior.last(9)[0] & 1;
    definition.flag1 = behavior.last(9)[0] & 2;
  }
  stream.read_object("CThumbnail");

  // The list was read before the name was known, so the name is filled in now, before it is moved
  // away.
  if (list.incomplete) list.incomplete->definition = definition.name;
  return ComponentDefinition{std::move(definition), std::move(list)};
}

EntityList read_entity_list(ObjectStream& stream, std::uint32_t count, bool lenient) {
  EntityList list;
  for (std::uint32_t read = 0; read < count && !list.incomplete; ++read) {
    const std::size_t start = stream.cursor;
    try {
      const ObjectRef entity = stream.read_object();
      // Null references and those to what precedes the stream have no object. They use up the
      // count but add no slot.
      if (entity.object) list.entities.push_back(entity.slot);
    } catch (const NestingError&) {
      throw;
    } catch (const std::exception& error) {
      if (!lenient) throw;
      stream.cursor = start;
      list.incomplete = {.read = read, .count = count, .cause = error.what()};
    }
  }

  // A reader that has lost its place may find nothing but references that lead nowhere.
  if (!list.incomplete && list.entities.size() < count) {
    // With a count of 10 and only 8 references that led to an object, this reports 8 of 10, in
    // strict lists too.
    list.incomplete = {.read = list.entities.size(), .count = count, .cause = "the others refer to no entity"};
  }
  return list;
}

std::uint32_t read_count(ObjectStream& stream, std::uint32_t maximum, const char* error) {
  if (read_le_u32(stream.file, stream.cursor) <= maximum) return stream.read_u32();
  if (const auto count = probe_count(stream, maximum)) return *count;
  throw std::runtime_error(error);
}

}  // namespace openskp::legacy
