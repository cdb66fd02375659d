#pragma once

#include "legacy/ObjectStream.h"
#include "openskp/RawParsed.h"

// What is kept of the records of the old layout, where the model has no record that fits. Edge, EdgeUse, Text,
// Dimension, SectionPlane and GuideLine are kept as such, and the file of a picture as Bytes.
namespace openskp::legacy {

struct Vertex {
  Point position;
};

struct GuidePoint {
  Point position;
};

struct Loop {
  std::vector<EdgeUse> edge_uses;
};

// The dictionaries and the texture placement of an entity.
struct AttributeContainer {
  std::vector<Slot> children;
};

struct Dictionary {
  std::string name;
  Attributes entries;
};

struct TextureCoordinates {
  Projection front, back;
  bool front_flag = false, back_flag = false;
};

// Without what its AttributeContainer holds.
template <typename Record>
struct WithAttributes {
  Record record;
  Slot attributes = 0;
};

struct Layer {
  std::string name;
  Rgb color = {};
  bool hidden = false;
  Slot attributes = 0;
};

struct Material {
  RawMaterial material;  // without its picture
  Slot dib = 0;
};

struct EntityList {
  std::vector<Slot> entities;
  std::optional<IncompleteList> incomplete;
};

struct ComponentDefinition {
  Definition definition;  // without its geometry
  EntityList list;
};

}  // namespace openskp::legacy
