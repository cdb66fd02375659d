/*
 * Writes a model as tagged records in model.dat, with an XML file for each material and layer, and
 * packs them into an uncompressed ZIP archive. Every record holds its payload's length, so strings
 * are built from the inside out. Objects refer to each other by id, and each kind counts up from
 * its own start. One EntityWriter serves all definitions and then the root, so entity ids go on
 * rising from one to the next.
 */
#include <algorithm>

#include "SkpWriter.h"

namespace skp_writer {
namespace {

// The first id of each kind.
constexpr int kLayers = 1, kMaterials = 100, kDefinitions = 1000, kEntities = 100000;

std::string Identity(int id, const std::string& more = {}) { return Record("DC05", Record("DE05", U32(id)) + more); }

std::string Dictionary(const std::string& name, const std::string& key, const std::string& text) {
  return Record("B236", Record("B436", name) + Record("B536", Record("B636", key) + Record("A438 AD38", text)));
}

struct EntityWriter {
  // Raised before use, so the first entity gets 100001.
  int last_id = kEntities;
  std::map<std::string, int> shared = {};  // vertices and edges, by their bytes
  std::string bytes = {};

  // Takes a new id, which last_id still holds afterwards; UseEdge relies on that. A negative
  // material or layer leaves its record out.
  std::string Properties(int material, int layer, int flags, const std::string& attributes = {}) {
    return Record("D007", Identity(++last_id, Record("DD05 B136", attributes)) + Record("D307", U8(flags)) +
                              (material < 0 ? "" : Record("D107", U32(kMaterials + material))) +
                              (layer < 0 ? "" : Record("D207", U32(kLayers + layer))));
  }

  int AddVertex(const Point& point) {
    // Stores the id that the next line is about to take; a known point leaves last_id alone.
    const auto [known, is_new] = shared.try_emplace(Raw(point), last_id + 1);
    if (is_new) bytes += Record("C409", Identity(++last_id) + Record("C509", Raw(point)));
    return known->second;
  }

  std::string UseEdge(const Point& start, const Point& end, bool smooth) {
    const bool reversed = shared.contains(Raw(end, start));
    if (!reversed) {
      // The vertices must be added before Properties is called. They write their own records and
      // raise last_id, which has to be the edge's id when it is stored below.
      const std::string ends = Record("B90B", U32(AddVertex(start))) + Record("BA0B", U32(AddVertex(end)));
      bytes += Record("B80B", Properties(-1, -1, smooth ? 16 : 0) + ends);
      shared[Raw(start, end)] = last_id;
    }
    return Record("A00F", Record("A10F", U32(shared[reversed ? Raw(end, start) : Raw(start, end)])) +
                              Record("A20F", U8(reversed)));
  }

  // Vertices and edges go to bytes as records of their own ahead of the face, which keeps only
  // references. In a new writer, a lone square takes 100001 to 100008 for its four vertices and
  // four edges, and 100009 for the face.
  void AddFace(const Face& face) {
    std::string loops;
    for (const Loop& points : face.loops) {
      std::string uses;
      for (std::size_t i = 0; i < points.size(); ++i) {
        const Point &start = points[i], &end = points[(i + 1) % points.size()];
        uses += UseEdge(start, end, std::ranges::count(face.smooth, start) && std::ranges::count(face.smooth, end));
      }
      loops += Record("9411 9511", uses);
    }
    const std::string placement = face.projection ? Record("B236 1027 1127 1327 1527", Raw(*face.projection)) : "";
    bytes += Record("AC0D", Properties(face.material, face.layer, face.hidden, placement) +
                                Record("AD0D", Raw(face.normal)) + Record("AE0D", loops));
  }

  std::string Write(const Definition& definition) {
    // Each definition gets its own vertices and edges, but last_id is kept, so that ids stay
    // unique in the whole model.
    shared.clear();
    bytes.clear();
    for (const Face& face : definition.faces) AddFace(face);
    for (const Instance& instance : definition.instances) {
      std::string attributes;
      for (const auto& [name, entry] : instance.dictionaries) attributes += Dictionary(name, entry.first, entry.second);
      bytes += Record("6419", Properties(instance.material, instance.layer, instance.hidden, attributes) +
                                  Record("6519", instance.name) + Record("6619", Placement(instance)) +
                                  Record("6719", U32(kDefinitions + instance.definition)));
    }
    return bytes;
  }
};

// The name goes into the path and the XML as it is, so it must suit both. A second material of the
// same name would replace the first one's XML. Whole numbers come out like colorRed="120", and
// transparency like trans="0.500000".
void Describe(const Material& material, Entries& entries) {
  const auto attribute = [](const std::string& name, auto value) {
    return ' ' + name + "=\"" + std::to_string(value) + '"';
  };
  const std::string folder = "materials/" + material.name + '/';
  std::string& xml = entries[folder + "material.xml"];
  xml = "<materialDocument><mat:material name=\"" + material.name + '"' + attribute("colorRed", material.color[0]) +
        attribute("colorGreen", material.color[1]) + attribute("colorBlue", material.color[2]) +
        attribute("trans", material.transparency) + attribute("useTrans", 1) +
        attribute("type", material.is_tinted ? 2 : 1) + attribute("colorizeType", material.is_tinted) + '>';
  if (material.picture.empty()) return;
  xml += R"(<mat:texture textureFilename="picture.png" xScale="50" yScale="25"/>)";
  entries[folder + "picture.png"] = material.picture;
}

// The CRC-32 that ZIP uses, bit by bit from the lowest; empty content gives 0.
std::uint32_t Crc32(const std::string& bytes) {
  std::uint32_t crc = ~0u;
  for (const unsigned char byte : bytes) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
  }
  return ~crc;
}

}  // namespace

// Tags are four hex digits with one space between them; the first becomes the outermost record.
// Record("8E3C", U8(1)) gives 8E 3C, the length 01 00 00 00, then 01.
std::string Record(const std::string& tags, const std::string& payload) {
  const std::string inner = tags.size() > 4 ? Record(tags.substr(5), payload) : payload;
  const int tag = std::stoi(tags.substr(0, 4), nullptr, 16);
  return U8(tag >> 8) + U8(tag) + U32(inner.size()) + inner;
}

Entries ZippedEntries(const Model& model) {
  Entries entries;
  std::string materials, layers, definitions;
  for (int id = kMaterials; const Material& material : model.materials) {
    Describe(material, entries);
    materials += Record("C832", Identity(id++) + Record("CC32", material.name));
  }
  for (int id = kLayers; const Layer& layer : model.layers) {
    // A layer's colour is kept as a material file too, but that material isn't listed in
    // model.dat.
    Describe({"Layer_" + layer.name, {1, 2, 3}}, entries);
    layers += Record("8C3C", Identity(id++) + Record("8D3C", layer.name) + Record("8E3C", U8(layer.hidden)));
  }
  EntityWriter entities;
  for (int id = kDefinitions; const Definition& definition : model.definitions) {
    // Instances find their definition by kDefinitions plus its place, so here one may also place a
    // later definition.
    definitions +=
        Record("7C15", Identity(id++) + Record("7E15", definition.name) + Record("8813", entities.Write(definition)));
  }
  const std::string stored =
      entities.Properties(-1, -1, 0, Dictionary("Lumentide_Data", "scene_data", model.scene_document));
  entries["model.dat"] = Record("F701 D430 D530", materials) + Record("F801 983A 993A", layers) +
                         Record("F901 7017 7117", definitions) +
                         Record("F601 8813", stored + entities.Write(model.root));
  return entries;
}

// Without compression.
std::string ZippedFile(const Entries& entries) {
  std::string files, directory;
  for (const auto& [name, content] : entries) {
    // These 26 bytes are the same in a file's own header and in the directory. The zeros include
    // method 0, stored, so both sizes are equal.
    const std::string about = U16(20) + Zeros(8) + U32(Crc32(content)) + U32(content.size()) + U32(content.size()) +
                              U16(name.size()) + U16(0);
    // Has to come before files grows, because its size is the offset of this entry. A name of 5
    // bytes with 3 of content takes 30 + 5 + 3, so the next entry is at 38.
    directory += "PK\1\2" + U16(20) + about + Zeros(10) + U32(files.size()) + name;
    files += "PK\3\4" + about + name + content;
  }
  // Offsets count from the end of the SketchUp header, not from the start of the returned bytes.
  return Header(21) + files + directory + "PK\5\6" + Zeros(4) + U16(entries.size()) + U16(entries.size()) +
         U32(directory.size()) + U32(files.size()) + U16(0);
}

}  // namespace skp_writer
