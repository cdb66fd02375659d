#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "openskp/Definition.h"

// Small SketchUp files, with only the records that the reader looks at. Lengths are inches.
namespace skp_writer {

using openskp::Point;
using Loop = std::vector<Point>;

// Materials, layers and definitions are named by their places in the model's lists; -1 is none.
struct Face {
  std::vector<Loop> loops;
  Point normal{0, 0, 1};
  int material = -1, layer = -1;
  bool hidden = false;
  Loop smooth;  // the edges between these points
  std::optional<openskp::Projection> projection;
};

struct Instance {
  int definition = 0;
  std::string name;
  Point origin;
  double divisor = 1;
  int material = -1, layer = -1;
  std::map<std::string, std::pair<std::string, std::string>> dictionaries;  // each with one key and text
  bool hidden = false;
};

struct Definition {
  std::string name;
  std::vector<Face> faces;
  std::vector<Instance> instances;
};

struct Material {
  std::string name;
  std::array<std::uint8_t, 3> color = {};
  double transparency = 0;
  std::string picture;  // a file, laid in tiles of 50 x 25
  bool is_tinted = false;
};

struct Layer {
  std::string name;
  bool hidden = false;
};

struct Model {
  std::vector<Material> materials;
  std::vector<Layer> layers = {{"Layer0"}};
  std::vector<Definition> definitions;  // in the old layout each may place only itself and earlier ones
  Definition root;
  std::string scene_document;  // only in the zipped layout
};

inline Loop Square(double side, double x = 0, double y = 0) {
  return {{x, y, 0}, {x + side, y, 0}, {x + side, y + side, 0}, {x, y + side, 0}};
}

template <typename... Numbers>
std::string Raw(Numbers... numbers) {
  return (std::string(reinterpret_cast<const char*>(&numbers), sizeof(numbers)) + ...);
}
inline std::string U8(int value) { return Raw(static_cast<std::uint8_t>(value)); }
inline std::string U16(int value) { return Raw(static_cast<std::uint16_t>(value)); }
inline std::string U32(std::uint64_t value) { return Raw(static_cast<std::uint32_t>(value)); }
inline std::string Zeros(std::size_t count) { return std::string(count, '\0'); }
inline std::string Placement(const Instance& instance) {
  return Raw(1., 0., 0., 0., 1., 0., 0., 0., 1., instance.origin, instance.divisor);
}
inline openskp::Bytes AsBytes(const std::string& file) {
  return {reinterpret_cast<const std::uint8_t*>(file.data()), file.size()};
}

std::string Text(const std::u16string& text);
std::string Text(const std::string& ascii);
std::string Header(int version);

// The old layout, piece by piece. Functions that write an object return its slot.
class OldFile {
 public:
  explicit OldFile(int version) : bytes(Header(version) + Zeros(40)), version_(version) {}

  void WriteTables(const Model& model);
  void WriteDefinitions(const Model& model);
  // What stands between the tables and the next count from version 20 on.
  void WriteGapBeforeCount();
  void WriteEntities(const Definition& definition);

  int BeginObject(const std::string& class_name);
  int BeginEntity(const std::string& class_name);
  int BeginDrawing(const std::string& class_name);
  int WriteVertex(const Point& point);
  void WriteFace(const Face& face);

  std::string bytes;

 private:
  void WriteHeaderEnd();
  void WriteAppearance(int material, int layer, bool hidden, bool smooth);
  bool WriteEdge(const Point& start, const Point& end, bool smooth);
  void WriteInstance(const Instance& instance);

  int version_;
  int next_slot_ = 300;
  std::map<std::string, int> classes_;
  std::map<std::string, int> shared_;  // vertices and edges, by their bytes
  std::vector<int> materials_, layers_, definitions_;
};

// Several tags, such as "F901 7017", give records within each other.
std::string Record(const std::string& tags, const std::string& payload);

using Entries = std::map<std::string, std::string>;
Entries ZippedEntries(const Model& model);
std::string ZippedFile(const Entries& entries);

// In the layout of that version.
std::string WriteSkp(const Model& model, int version);

}  // namespace skp_writer
