#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "openskp/Attributes.h"
#include "openskp/Bytes.h"
#include "openskp/Point.h"
#include "openskp/Transform.h"

// What a model and its component definitions consist of. Both layouts fill these records, and they pass from the parse
// into the model as they are, but for `layer`: that is a layer's id in decimal at first, and its name in the model.
namespace openskp {

using Id = std::int64_t;
using Vertices = std::map<Id, Point>;

struct Edge {
  std::optional<Id> start, end;
  bool hidden = false;
  bool soft = false;
  bool smooth = false;  // the faces on its sides share their normals
};

struct EdgeUse {
  Id edge = 0;
  int sign = 1;  // +1 from the edge's start to its end, -1 the other way
};

// A 3 x 3 matrix, row by row, from the texture into the plane of the face.
using Projection = std::array<double, 9>;

struct FaceSide {
  std::optional<Id> material;
  std::optional<Projection> projection;
  bool mapping_flag = false;
};

struct Face {
  std::vector<std::vector<EdgeUse>> loops;  // the outer one, then the holes
  Point normal{0, 0, 1};
  FaceSide front, back;
  bool hidden = false;
  std::string layer;
};

// A placed component, group or image.
struct Instance {
  std::optional<Id> persistent_id;
  std::string guid;
  std::string name;
  std::optional<Id> definition_id;
  std::optional<Id> material_id;
  Transform transform;
  std::string layer;
  AttributeTexts dynamic_attributes;
  Dictionaries attribute_dictionaries;
  bool hidden = false;

  // Of the zipped layout: where its record begins, and what that holds.
  std::uint64_t offset = 0;
  ByteBuffer records;
};

struct SectionPlane {
  std::array<double, 4> plane = {0, 0, 1, 0};
  std::string name, second_name;
  bool hidden = false;
};

struct Text {
  std::string text;
  bool hidden = false;
};

// The old layout gives only text and flag, the zipped one only the rest. What the last three mean is unknown; they
// carry the numbers of their fields.
struct Dimension {
  std::string text;
  bool hidden = false;
  std::optional<Point> start, end;
  double number_23506 = 0;
  std::optional<Point> vector_23503, vector_23504;
};

struct GuideLine {
  Point origin, direction;
  std::optional<Point> start, end;  // none where it runs on for ever
};

struct GeometryBuilder {
  Vertices vertices;
  std::map<Id, Edge> edges;
  std::map<Id, Face> faces;
  std::vector<Instance> instances;
  std::vector<SectionPlane> section_planes;
  std::vector<Text> texts;
  std::vector<Dimension> dimensions;
  std::vector<GuideLine> guide_lines;
  std::vector<Point> guide_points;
};

struct Definition {
  Id id = 0;
  std::string guid;
  std::string name;
  bool flag0 = false, flag1 = false;  // of its behaviour
  bool is_image = false;
  GeometryBuilder geometry;
};

using Definitions = std::map<Id, Definition>;

// The definition that stands for the model itself, still empty.
inline Definition make_root_definition() { return {.guid = "ROOT", .name = "ROOT_MODEL"}; }

// From the parameters of its two ends, which are huge for an endless one.
GuideLine make_guide_line(const Point& origin, const Point& direction, double start, double end);

// The vertices of each loop of a face, without the loops that have fewer than three.
std::vector<std::vector<Id>> loop_vertices(const GeometryBuilder& geometry, const Face& face);

}  // namespace openskp
