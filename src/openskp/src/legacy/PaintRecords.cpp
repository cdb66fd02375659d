/*
 * Reads materials and layers, which share the texture block. What stands after the strings at the
 * start of the record tells whether that block or a plain colour follows; a layer keeps only the
 * colour of its block. Nothing gives the size of the optional parts, so they are recognized by
 * looking ahead, and the reads must stay in this order.
 */
#include "legacy/PaintRecords.h"

#include <algorithm>

#include "legacy/ClassRecords.h"

namespace openskp::legacy {
namespace {

constexpr std::uint32_t kColorizedTexture = 2;

double read_opacity(ObjectStream& stream) {
  // Both values are read in any case, to keep the cursor right. Without the flag the transparency
  // is ignored and the paint is opaque.
  const double transparency = stream.read_f64();
  return stream.read_u8() != 0 ? opacity_of(transparency) : 1;
}

Material read_texture_block(ObjectStream& stream) {
  read_entity_header(stream);
  Material result{.dib = stream.read_object("CDib").slot};

  // Some have a number before width and height.
  const std::size_t to_name = as_chars(stream.file).substr(stream.cursor, 28).find(kStringMarker);
  // Width and height take 16 bytes, so the name starts 16 bytes ahead, or 20 with the extra
  // number, of which 4 are then skipped.
  if (to_name != 16 && to_name != 20) throw std::runtime_error("texture size block misaligned");
  stream.skip(to_name - 16);
  const double width = stream.read_f64(), height = stream.read_f64();
  const Texture texture{stream.read_string(), width, height};

  const Bytes color = stream.read_bytes(9);
  stream.read_string();
  const bool is_colorized = stream.read_u32() == kColorizedTexture;
  const bool is_tinted = stream.read_u32() != 0;  // stays behind when the texture is made plain again
  // Initializers run in order, so the opacity is read here, after the two numbers above.
  result.material = {.red = color[0],
                     .green = color[1],
                     .blue = color[2],
                     .opacity = read_opacity(stream),
                     .type_flag = is_colorized,
                     .colorize_type = is_tinted};
  // A null picture reference means no texture, even though the block gave a name and a size.
  if (result.dib != 0) result.material.texture = texture;
  return result;
}

// Some layers end with twelve zeros and a number, before the next new object.
void skip_layer_zero_block(ObjectStream& stream) {
  // The 18 bytes are the zeros, the number and the tag of the next object. Only the first 16 are
  // skipped, so that the tag can still be read.
  if (!stream.has(18) || std::ranges::count(stream.file.subspan(stream.cursor, 12), 0) != 12) return;
  if (is_class_tag(stream.peek_u16(16)) || stream.has_object_at(stream.cursor + 16, "CLayer")) stream.skip(16);
}

// Of two references to layers that follow a layer, the first is its own.
void skip_layer_pair(ObjectStream& stream, Slot own_slot) {
  if (!stream.has(4)) return;
  // The layer's own slot is compared as a number, since its object isn't stored until the record
  // has been read. With own slot 20 and another layer 12, the pair 12, 20 loses its 12, and a pair
  // that starts with 20 stays whole.
  const auto is_layer = [&](Slot slot) { return slot < kLongTag && (slot == own_slot || stream.get<Layer>(slot)); };
  if (stream.peek_u16() != own_slot && is_layer(stream.peek_u16()) && is_layer(stream.peek_u16(2))) stream.skip(2);
}

}  // namespace

std::any read_material(ObjectStream& stream, Slot) {
  read_entity_header(stream);
  const std::string name = stream.read_string();
  // The test looks at two bytes, but a textured material takes up only one of them; the other
  // belongs to the block. A plain one skips both.
  if (stream.peek_u16() != 0) {
    stream.skip(1);
    Material textured = read_texture_block(stream);
    textured.material.name = name;
    return textured;
  }

  stream.skip(2);
  const Bytes color = stream.read_bytes(4);
  stream.read_string();
  stream.skip(8);
  return Material{{name, color[0], color[1], color[2], color[3], read_opacity(stream)}};
}

std::any read_layer(ObjectStream& stream, Slot slot) {
  const Slot attributes = read_entity_header(stream);
  Layer layer{.name = stream.read_string(), .attributes = attributes};
  // Up to eight bytes may precede the next string. Only the first can hide the layer, and with no
  // string after eight the read below throws.
  for (int i = 0; i < 8 && !stream.has_string_at(stream.cursor); ++i) {
    if (stream.read_u8() != 0 && i == 0) layer.hidden = true;
  }
  stream.read_string();

  if (stream.read_u8() != 0) {
    const RawMaterial paint = read_texture_block(stream).material;
    layer.color = {std::uint8_t(paint.red), std::uint8_t(paint.green), std::uint8_t(paint.blue)};
    stream.skip(4);
    return layer;
  }

  stream.skip(1);
  const Bytes color = stream.read_bytes(4);
  layer.color = {color[0], color[1], color[2]};
  stream.read_string();
  stream.skip(21);
  // Must go first, because the test for a pair looks at the tags right at the cursor.
  skip_layer_zero_block(stream);
  skip_layer_pair(stream, slot);
  return layer;
}

}  // namespace openskp::legacy
