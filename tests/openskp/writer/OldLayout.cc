/*
 * Writes a model as one stream of nested objects that refer to each other by slot number. Slots
 * are handed out in writing order, so the tables must come first, then the definitions, then the
 * root's entities: each step looks up slots that the earlier ones stored. Vertices and edges are
 * written inside the first face that uses them and are just numbers afterwards. The version
 * decides which filler and header bytes appear between the fields.
 */
#include <algorithm>

#include "SkpWriter.h"

namespace skp_writer {

// The length is counted in UTF-16 units, in one byte below 255, else as 255 and two more bytes.
// "abc" starts FF FE FF 03, and 300 units start FF FE FF FF 2C 01.
std::string Text(const std::u16string& text) {
  std::string bytes = "\xFF\xFE\xFF" + (text.size() < 255 ? U8(text.size()) : U8(255) + U16(text.size()));
  for (const char16_t unit : text) bytes += U16(unit);
  return bytes;
}

std::string Text(const std::string& ascii) { return Text(std::u16string(ascii.begin(), ascii.end())); }

std::string Header(int version) { return Text("SketchUp Model") + Text("{" + std::to_string(version) + ".0.1}"); }

// The first object of a class brings the class's name, which takes a slot of its own before the
// object does. With 300 as the next slot, the first CMaterial makes its class 300 and itself 301;
// the second writes just 0x812C and becomes 302. Objects whose slot nobody needs must still pass
// through here, or all later numbers would be off.
int OldFile::BeginObject(const std::string& class_name) {
  const auto [known, is_new] = classes_.try_emplace(class_name, next_slot_);
  bytes += is_new ? U16(0xFFFF) + U16(0) + U16(class_name.size()) + class_name : U16(0x8000 | known->second);
  next_slot_ += is_new;
  return next_slot_++;
}

void OldFile::WriteHeaderEnd() {
  if (version_ > 16) bytes += U8(0b101) + "id";
}

int OldFile::BeginEntity(const std::string& class_name) {
  const int slot = BeginObject(class_name);
  bytes += U16(0);
  WriteHeaderEnd();
  return slot;
}

int OldFile::BeginDrawing(const std::string& class_name) {
  const int slot = BeginEntity(class_name);
  WriteAppearance(-1, -1, false, false);
  return slot;
}

// Takes places in the model's lists and writes the slots stored by WriteTables; a negative place
// gives 0, for none.
void OldFile::WriteAppearance(int material, int layer, bool hidden, bool smooth) {
  bytes += U16(material < 0 ? 0 : materials_[material]) + U8(hidden) + Zeros(3) + U8(smooth) + Zeros(1);
  bytes += U16(layer < 0 ? 0 : layers_[layer]);
}

void OldFile::WriteTables(const Model& model) {
  bytes += U32(model.materials.size());
  for (const Material& material : model.materials) {
    materials_.push_back(BeginEntity("CMaterial"));
    bytes += Text(material.name);
    if (material.picture.empty()) {
      bytes += U16(0) + Raw(material.color) + U8(255);
    } else {
      bytes += U8(1) + U16(0);
      WriteHeaderEnd();
      BeginObject("CDib");
      bytes += U32(4) + U32(material.picture.size()) + material.picture + Raw(50., 25.) + Text("C:\\picture.png");
      bytes += Raw(material.color) + U8(255) + Zeros(5);
    }
    bytes += Text("") + U32(material.is_tinted ? 2 : 1) + U32(1) + Raw(material.transparency) + U8(1);
  }

  bytes += Zeros(version_ > 16 ? 5 : 4) + U32(model.layers.size());
  for (const Layer& layer : model.layers) {
    layers_.push_back(BeginEntity("CLayer"));
    bytes += Text(layer.name) + U8(layer.hidden) + Text("") + U16(0) + "\1\2\3\xFF" + Text("") + Zeros(21);
  }
  // Needs at least one layer, as do the definitions; Model starts with Layer0 for this.
  bytes += U16(layers_[0]);
}

void OldFile::WriteGapBeforeCount() {
  if (version_ >= 20) bytes += Text("") + Zeros(1);
}

void OldFile::WriteDefinitions(const Model& model) {
  WriteGapBeforeCount();
  bytes += U32(model.definitions.size());
  for (const Definition& definition : model.definitions) {
    // The slot is stored before the entities are written, so a definition can place itself, but
    // not a later one.
    definitions_.push_back(BeginEntity("CComponentDefinition"));
    bytes += Zeros(version_ > 16 ? 22 : 20) + U32(0) + (version_ == 19 ? U16(0) : "") + U16(layers_[0]) + U32(0);
    WriteEntities(definition);
    bytes += U32(0) + U16(0) + "0123456789abcdef" + Text(definition.name) + Text("") + Text("") + U32(0) + Zeros(9);
    BeginEntity("CThumbnail");
    bytes += U16(0);
    BeginObject("CDib");
    bytes += U32(1) + U32(4) + "JPEG" + U32(90);
  }
}

void OldFile::WriteEntities(const Definition& definition) {
  // Vertices and edges are shared within one definition only. The count below leaves them out,
  // because they are nested in the faces.
  shared_.clear();
  bytes += U32(definition.faces.size() + definition.instances.size());
  for (const Face& face : definition.faces) WriteFace(face);
  for (const Instance& instance : definition.instances) WriteInstance(instance);
}

// The key is the point's bytes. Edges use the same map without clashing, since their keys are
// twice as long.
int OldFile::WriteVertex(const Point& point) {
  if (const auto known = shared_.find(Raw(point)); known != shared_.end()) {
    bytes += U16(known->second);
  } else {
    shared_[Raw(point)] = BeginEntity("CVertex");
    bytes += Raw(point);
  }
  return shared_[Raw(point)];
}

// Returns whether it was there already, the other way round.
bool OldFile::WriteEdge(const Point& start, const Point& end, bool smooth) {
  // Only the opposite direction is looked up: two faces turned the same way run along their common
  // edge in opposite directions. The edge keeps the smoothness that its first face gave it.
  if (const auto known = shared_.find(Raw(end, start)); known != shared_.end()) {
    bytes += U16(known->second);
    return true;
  }
  shared_[Raw(start, end)] = BeginEntity("CEdge");
  WriteAppearance(-1, -1, false, smooth);
  WriteVertex(start);
  WriteVertex(end);
  bytes += U16(0);
  return false;
}

void OldFile::WriteFace(const Face& face) {
  // Not BeginEntity, since that would write the zero at once, and the attributes have to stand
  // before it.
  BeginObject("CFace");
  if (face.projection) {
    BeginEntity("CAttributeContainer");
    BeginEntity("CFaceTextureCoords");
    bytes += U32(0) + Raw(*face.projection, Point(), *face.projection, Point()) + Zeros(16);
  }
  // Stands for no attributes, or ends the list of those just written.
  bytes += U16(0);
  WriteHeaderEnd();
  WriteAppearance(face.material, face.layer, face.hidden, false);
  bytes += Raw(face.normal, 0.) + U32(face.loops.size());
  for (const Loop& points : face.loops) {
    // Each edge use refers back to its loop by this slot.
    const int loop = BeginEntity("CLoop");
    bytes += Zeros(2);
    for (std::size_t i = 0; i < points.size(); ++i) {
      // The remainder closes the loop: of 4 points, the last edge runs from 3 to 0.
      const Point &start = points[i], &end = points[(i + 1) % points.size()];
      BeginEntity("CEdgeUse");
      const bool reversed =
          WriteEdge(start, end, std::ranges::count(face.smooth, start) && std::ranges::count(face.smooth, end));
      bytes += U8(reversed) + U16(loop);
    }
    bytes += U16(0);
  }
  bytes += U16(0);
}

void OldFile::WriteInstance(const Instance& instance) {
  BeginObject("CComponentInstance");
  // One container holds all dictionaries, and the zero after the loop ends it.
  if (!instance.dictionaries.empty()) BeginEntity("CAttributeContainer");
  for (const auto& [name, entry] : instance.dictionaries) {
    BeginEntity("CAttributeNamed");
    bytes += Zeros(4) + Text(name) + Text(entry.first) + U8(10) + Text(entry.second) + Text("") +
             Zeros(version_ >= 7 ? 4 : 0);
  }
  bytes += U16(0);
  WriteHeaderEnd();
  WriteAppearance(instance.material, instance.layer, instance.hidden, false);
  bytes += U16(definitions_[instance.definition]) + Placement(instance) + Text(instance.name) +
           Zeros(version_ > 13 ? 16 : 0);
}

std::string WriteSkp(const Model& model, int version) {
  // Versions from 21 on share the zipped layout, whose header says 21 whichever was asked for.
  if (version >= 21) return ZippedFile(ZippedEntries(model));
  OldFile file(version);
  file.WriteTables(model);
  file.WriteDefinitions(model);
  file.WriteEntities(model.root);
  return file.bytes;
}

}  // namespace skp_writer
