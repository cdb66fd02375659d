/*
 * Reads the records of a legacy file, one function for each layout, and finds the right one by
 * class name in read_class_record. Records have no length that could be used to step over them, so
 * a reader must consume exactly its own bytes, including those whose values are dropped. Most
 * begin with read_entity_header, those that are drawn with read_drawing. Objects refer to each
 * other by slot, and a new one stands in full at the place where it is first referred to, so
 * readers nest. The stream carries what they share: the cursor, the version, the current loop and
 * whether texts have the older layout.
 */
#include "legacy/ClassRecords.h"

#include <utility>

#include "Find.h"
#include "Texts.h"
#include "legacy/DefinitionRecord.h"
#include "legacy/PaintRecords.h"

namespace openskp::legacy {
namespace {

// Counts beyond these limits are taken for damaged data and refused before any element is read.
constexpr std::uint32_t kMaxLoops = 10'000;
constexpr std::uint32_t kMaxArrayLength = 100'000;

// What everything that is drawn begins with.
struct Drawing {
  Slot attributes = 0;
  std::optional<Id> material;
  // The slot of the layer in decimal digits, or empty when none is given.
  std::string layer;
  bool hidden = false, soft = false, smooth = false;
};

std::optional<Id> unless_null(Slot slot) { return slot != 0 ? std::optional(slot) : std::nullopt; }

Drawing read_drawing(ObjectStream& stream) {
  Drawing drawing{.attributes = read_entity_header(stream)};
  const Bytes bytes = stream.read_bytes(8);
  // The eight bytes hold the slot of the material in 0 and 1 and the flags in 2, 5 and 6; slot 0
  // means no material.
  drawing.material = unless_null(read_le_u16(bytes, 0));
  drawing.hidden = bytes[2] != 0;
  drawing.soft = bytes[5] != 0;
  drawing.smooth = bytes[6] != 0;

  // Layers that come this late are none of the model's.
  if (is_class_tag(stream.peek_u16()) && stream.has_object_at(stream.cursor, "CLayer")) {
    // Read only to move past it; the name of the layer stays empty.
    stream.read_object("CLayer");
  } else if (const std::uint16_t layer = stream.read_u16(); layer == kLongTag) {
    if (stream.read_u32() & kLongClassBit) throw std::runtime_error("drawbase layer: unexpected class");
  } else if (layer != kNullTag) {
    // A tag of 5 gives the layer "5".
    drawing.layer = std::to_string(layer);
  }
  return drawing;
}

// The number of an earlier object, which is not looked up.
Slot read_entity_ref(ObjectStream& stream, const char* error_if_new) {
  const std::uint16_t tag = stream.read_u16();
  // A short tag is the slot itself; kLongTag announces that the slot follows in four bytes. A
  // class bit in either form marks a new object, which can't stand here.
  const std::uint32_t slot = tag == kLongTag ? stream.read_u32() : tag;
  if ((tag & kClassBit) || (slot & kLongClassBit)) throw std::runtime_error(error_if_new);
  return slot;
}

// Objects up to a null reference.
template <typename Take>
void read_until_null(ObjectStream& stream, std::string_view class_name, const Take& take) {
  while (stream.peek_u16() != kNullTag) take(stream.read_object(class_name));
  // The loop only peeks at the tag, so the closing null has yet to be consumed.
  stream.read_u16();
}

// Geometry

std::any read_vertex(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  return Vertex{stream.read_point()};
}

std::any read_edge(ObjectStream& stream, Slot) {
  const Drawing drawing = read_drawing(stream);
  const Slot start = stream.read_object("CVertex").slot;
  const Slot end = stream.read_object("CVertex").slot;
  // Its value isn't needed, but it may be a new object, whose record must be read to get to the
  // next one.
  stream.read_object();  // its curve
  return Edge{start, end, drawing.hidden, drawing.soft, drawing.smooth};
}

std::any read_edge_use(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  const Slot edge = stream.read_object("CEdge").slot;
  const bool reversed = stream.read_u8() != 0;
  // The parent is the loop that is being read, as set by read_loop. Any other number means that
  // the stream is out of step.
  if (read_entity_ref(stream, "edge-use parent is a new object") != stream.current_loop) {
    throw std::runtime_error("edge-use parent mismatch");
  }
  return EdgeUse{edge, reversed ? -1 : 1};
}

std::any read_loop(ObjectStream& stream, Slot slot) {
  // Loops can nest, as an edge use may bring in new objects, so the loop around this one is kept
  // and put back at the end.
  const Slot outer_loop = std::exchange(stream.current_loop, slot);
  read_entity_header(stream);
  stream.skip(2);
  Loop loop;
  read_until_null(stream, "CEdgeUse", [&](const ObjectRef& object) {
    const EdgeUse* use = object.get<EdgeUse>();
    // An edge use whose slot holds no Edge is left out, so each one in the loop can be resolved.
    if (use && stream.get<Edge>(use->edge)) loop.edge_uses.push_back(*use);
  });
  stream.current_loop = outer_loop;
  return loop;
}

std::any read_face(ObjectStream& stream, Slot) {
  const Drawing drawing = read_drawing(stream);
  // Initializers run in order, and the normal is the only one that reads. The material of the
  // drawing belongs to the front; that of the back follows after the loops.
  Face face{
      .normal = stream.read_point(), .front = {drawing.material}, .hidden = drawing.hidden, .layer = drawing.layer};
  stream.read_f64();  // the distance of its plane

  const std::uint32_t count = stream.read_u32();
  if (count > kMaxLoops) throw std::runtime_error("implausible loop count");
  for (std::uint32_t i = 0; i < count; ++i) {
    // A loop belongs to one face.
    const ObjectRef loop = stream.read_object("CLoop");
    // A reference to a loop that was read before is consumed but adds nothing to this face.
    if (loop.is_new && loop.get<Loop>()) face.loops.push_back(loop.get<Loop>()->edge_uses);
  }
  face.back.material = unless_null(stream.read_u16());
  return WithAttributes<Face>{std::move(face), drawing.attributes};
}

// kSize is what follows the header: 5 bytes for a plain curve, and 5 + 14 * 8 = 117 for an arc.
template <std::size_t kSize>
std::any skip_curve(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  stream.skip(kSize);
  return {};
}

// Placed definitions

Instance read_placement(ObjectStream& stream, const Drawing& drawing, std::string_view expected_class,
                        std::size_t values) {
  // The definition stands before the transform and may be new, so it has to be read in a statement
  // of its own first.
  const Slot definition = stream.read_object(expected_class).slot;
  return {.definition_id = definition,
          .material_id = drawing.material,
          .transform = read_doubles(stream.read_bytes(values * sizeof(double)), Transform(values)),
          .layer = drawing.layer,
          .hidden = drawing.hidden};
}

// Up to version 13 there is none, and no bytes are consumed.
Bytes read_instance_guid(ObjectStream& stream) { return stream.read_bytes(stream.version > 13 ? 16 : 0); }

std::any read_instance(ObjectStream& stream, Slot) {
  const Drawing drawing = read_drawing(stream);
  Instance instance = read_placement(stream, drawing, "CComponentDefinition", 13);
  instance.name = stream.read_string();
  read_instance_guid(stream);
  return WithAttributes<Instance>{std::move(instance), drawing.attributes};
}

std::any read_image(ObjectStream& stream, Slot) {
  // Unlike in read_instance, the slot of the attributes is not passed on.
  Instance image = read_placement(stream, read_drawing(stream), {}, 12);
  stream.read_f64();
  stream.read_string();
  image.guid = hex_encode(read_instance_guid(stream));
  return WithAttributes<Instance>{std::move(image)};
}

std::any skip_relationship(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  for (int i = 0; i < 2; ++i) read_entity_ref(stream, "entity ref is a new object");
  return {};
}

std::any skip_thumbnail(ObjectStream& stream, Slot) {
  constexpr std::uint32_t kJpeg = 1;
  read_entity_header(stream);
  stream.read_object("CCamera");
  const ObjectRef dib = stream.read_object("CDib");
  // A JPEG has four more bytes behind it. The format was not returned, so it is looked up again in
  // front of the size: with 100 bytes of picture and the cursor at 1108, it is at 1108 - 100 - 8 =
  // 1000. This only works for a new picture, as otherwise the cursor isn't right behind it.
  if (const Bytes* picture = dib.get<Bytes>(); picture && dib.is_new) {
    const std::size_t format_offset = stream.cursor - picture->size() - 2 * sizeof(std::uint32_t);
    if (read_le_u32(stream.file, format_offset) == kJpeg) stream.read_u32();
  }
  return {};
}

// Attributes

ParsedAttribute read_legacy_attribute(ObjectStream& stream, int nesting) {
  using enum AttributeKind;
  // The type byte decides how many bytes follow, so an unknown type can't be skipped and has to
  // throw.
  switch (stream.read_u8()) {
    case 0:
      return {};
    case 4:
      return {.kind = kInt, .integer = read_le_i32(stream.read_bytes(4), 0)};
    case 6:
      return {.kind = kDouble, .number = stream.read_f64()};
    case 7:
      return {.kind = kBool, .integer = stream.read_u8() != 0};
    case 9:
      // Unsigned, unlike type 4: four bytes of FF are 4294967295 here and -1 there.
      return {.kind = kInt, .integer = stream.read_u32()};
    case 10:
      return {.kind = kString, .text = stream.read_string()};
    case 11: {
      // A NestingError, because skip_to_text lets only this kind through and takes other errors
      // for a sign of the older layout.
      if (nesting == kMaxArrayNesting) throw NestingError("attr arrays nested too deeply");
      const std::uint32_t count = stream.read_u32();
      if (count > kMaxArrayLength) throw std::runtime_error("attr array too large");
      ParsedAttribute array{.kind = kArray};
      while (array.elements.size() < count) array.elements.push_back(read_legacy_attribute(stream, nesting + 1));
      return array;
    }
    case 12:
      return {.kind = kDoubleAlt, .number = stream.read_f64()};
    case 17:
    case 18:
      return {.kind = kVector3, .vector = stream.read_point()};
    default:
      throw std::runtime_error("unknown legacy attribute type");
  }
}

std::any read_attribute_container(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  AttributeContainer container;
  read_until_null(stream, "CAttributeNamed", [&](const ObjectRef& child) {
    // Only slots are kept; whoever uses the container looks the dictionaries up.
    if (child.object) container.children.push_back(child.slot);
  });
  return container;
}

std::any read_dictionary(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  stream.skip(4);
  Dictionary dictionary{.name = stream.read_string()};
  // An empty key ends the list and has no value after it. If a key comes twice, the later value
  // stays.
  for (std::string key = stream.read_string(); !key.empty(); key = stream.read_string()) {
    dictionary.entries[key] = read_legacy_attribute(stream, 0);
  }
  if (stream.version >= 7) stream.read_u32();
  return dictionary;
}

std::any read_texture_coordinates(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  stream.read_u32();
  TextureCoordinates coordinates;
  for (Projection* side : {&coordinates.front, &coordinates.back}) {
    *side = read_doubles<Projection>(stream.read_bytes(12 * sizeof(double)));
  }
  // A count comes before the pins of each side, and a pin is four doubles: two of them take 64
  // bytes.
  for (int side = 0; side < 2; ++side) stream.skip(stream.read_u32() * (4 * sizeof(double)));  // the pins
  coordinates.front_flag = stream.read_u32() & 2;
  coordinates.back_flag = stream.read_u32() & 2;
  return coordinates;
}

// Guides and annotations

std::any read_guide_line(ObjectStream& stream, Slot) {
  read_drawing(stream);
  // Read into variables first, since C++ leaves open in which order the arguments of a call are
  // evaluated, while declarations run from left to right.
  const Point origin = stream.read_point(), direction = stream.read_point();
  const double start = stream.read_f64(), end = stream.read_f64();
  stream.skip(4);
  return make_guide_line(origin, direction, start, end);
}

std::any read_guide_point(ObjectStream& stream, Slot) {
  read_drawing(stream);
  const GuidePoint point{stream.read_point()};
  stream.skip(25);
  return point;
}

std::any read_section_plane(ObjectStream& stream, Slot) {
  SectionPlane section{.hidden = read_drawing(stream).hidden};
  // What can't be part of a unit normal is a reference.
  if (std::abs(read_le_f64(stream.file, stream.cursor)) > 1.0001) stream.read_object();
  for (double& value : section.plane) value = stream.read_f64();
  // The names are not in every file. Without a string at the cursor nothing is consumed, and both
  // stay empty.
  if (stream.has_string_at(stream.cursor)) {
    section.name = stream.read_string();
    section.second_name = stream.read_string();
  }
  return section;
}

std::any skip_font(ObjectStream& stream, Slot) {
  stream.read_object("CAttributeContainer");
  // A fixed byte from version 17 on, not the mask that read_entity_header expects there.
  if (stream.version > 16) stream.skip(1);
  stream.read_string();
  stream.skip(15);
  return {};
}

// What a text or an end of a dimension holds on to: two entities, and the instances around each. Any of them may be
// new.
void skip_anchor(ObjectStream& stream) {
  // These are read rather than skipped because a new object can have any size and takes a slot
  // that later references count on.
  for (int i = 0; i < 2; ++i) stream.read_object();
  for (int i = 0; i < 2; ++i) {
    for (std::uint32_t count = stream.read_u32(); count > 0; --count) stream.read_object();
  }
}

std::any read_dimension(ObjectStream& stream, Slot) {
  const bool hidden = read_drawing(stream).hidden;
  // The text stands before the font here, but after it in read_text.
  const Dimension dimension{stream.read_string(), hidden};
  stream.read_object("CSkFont");
  stream.skip(37);
  skip_anchor(stream);
  stream.skip(32);
  skip_anchor(stream);
  stream.skip(72);
  return dimension;
}

// Whether a text is found in its place.
bool skip_to_text(ObjectStream& stream) {
  try {
    stream.skip(48);
    // With the wrong layout these reads meet arbitrary bytes and may throw, which just means that
    // no text is found here.
    skip_anchor(stream);
    stream.skip(63);
    return stream.has_string_at(stream.cursor);
  } catch (const NestingError&) {
    throw;
  } catch (const std::exception&) {
    return false;
  }
}

// In older versions what stands before a text varies in size, but ends in a known way.
void search_text(ObjectStream& stream) {
  using namespace std::string_view_literals;
  // At most 512 bytes from the cursor are searched. The span starts with the file, so `at` remains
  // an offset in the file.
  const Bytes ahead = stream.file.first(std::min(stream.file.size(), stream.cursor + 512));
  std::size_t at = stream.cursor;
  while (!has_bytes(ahead, at, "\1\0\0\0"sv) || !has_bytes(ahead, at + 6, "\3\0\0\0\1\xFF\xFE\xFF"sv)) {
    if (++at >= ahead.size()) throw std::runtime_error("text delimiter not found");
  }
  // Two free bytes lie between the patterns. Found at 100, the second one begins at 106, and the
  // cursor goes to 111, where its last three bytes, FF FE FF, open the string.
  stream.cursor = at + 11;
}

std::any read_text(ObjectStream& stream, Slot) {
  const bool hidden = read_drawing(stream).hidden;
  stream.read_object("CSkFont");

  const ObjectStream::Place start = stream.place();
  // The first text that fails the trial settles the layout for the whole stream; later ones are
  // searched for directly. The cursor must go back first, as the trial has moved it.
  if (stream.has_older_texts || !skip_to_text(stream)) {
    stream.has_older_texts = true;
    stream.go_back(start);
    search_text(stream);
  }
  const Text text{stream.read_string(), hidden};
  stream.skip(5);
  return text;
}

}  // namespace

// A class without an entry ends the reading, as nothing tells where its record would stop.
std::any read_class_record(ObjectStream& stream, const std::string& class_name, Slot slot) {
  static const std::unordered_map<std::string_view, std::any (*)(ObjectStream&, Slot)> kReaders = {
      {"CArcCurve", skip_curve<5 + 14 * sizeof(double)>},
      {"CAttributeContainer", read_attribute_container},
      {"CAttributeNamed", read_dictionary},
      {"CCamera", [](ObjectStream& from, Slot) { return skip_camera_record(from), std::any(); }},
      {"CComponentDefinition", read_definition},
      {"CComponentInstance", read_instance},
      {"CConstructionLine", read_guide_line},
      {"CConstructionPoint", read_guide_point},
      {"CCurve", skip_curve<5>},
      {"CDib", [](ObjectStream& from, Slot) { return std::any(read_dib_record(from)); }},
      {"CDimensionLinear", read_dimension},
      {"CEdge", read_edge},
      {"CEdgeUse", read_edge_use},
      {"CFace", read_face},
      {"CFaceTextureCoords", read_texture_coordinates},
      {"CGroup", read_instance},
      {"CImage", read_image},
      {"CLayer", read_layer},
      {"CLoop", read_loop},
      {"CMaterial", read_material},
      {"CRelationship", skip_relationship},
      {"CSectionPlane", read_section_plane},
      {"CSkFont", skip_font},
      {"CText", read_text},
      {"CThumbnail", skip_thumbnail},
      {"CVertex", read_vertex}};
  const auto* reader = find(kReaders, class_name);
  if (!reader) throw std::runtime_error("no legacy reader for " + class_name);
  return (*reader)(stream, slot);
}

Slot read_entity_header(ObjectStream& stream) {
  const Slot attributes = stream.read_object("CAttributeContainer").slot;
  // The persistent id: a mask tells which of its eight bytes follow.
  if (stream.version > 16) stream.skip(std::popcount(stream.read_u8()));
  return attributes;
}

void skip_camera_record(ObjectStream& stream) {
  stream.skip(139);
  stream.read_string();
  stream.skip(33);
}

Bytes read_dib_record(ObjectStream& stream) {
  stream.read_u32();  // the format
  const std::uint32_t size = stream.read_u32();
  // Refuses a size that can't be right before the bytes are asked for.
  if (size > stream.file.size()) throw std::runtime_error("implausible dib length");
  return stream.read_bytes(size);
}

}  // namespace openskp::legacy
