/*
 * Decodes a PLY file held in memory into flat arrays of vertices, normals, texture coordinates and
 * face corners. ReadPly has ReadHeader turn the leading text into a list of elements with their
 * properties, then goes through those elements in file order with one Numbers cursor over the
 * remaining bytes. The cursor only moves forward, so each reader has to consume every value its
 * element declares, wanted or not, or everything behind it would be misread. Polygons stay whole
 * here, as a size in face_size and a run of that length in corner, while strips are cut into
 * triangles.
 */
#include "pbrtParser/Ply.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <limits>
#include <sstream>
#include <stdexcept>

namespace pbrt {
namespace {

enum class Type { kInt8, kUint8, kInt16, kUint16, kInt32, kUint32, kFloat32, kFloat64 };

// One value per item, or with is_list a count followed by that many values. The count_type matters
// only for lists.
struct Property {
  std::string name;
  Type type = Type::kFloat32;
  bool is_list = false;
  Type count_type = Type::kUint8;
};

// The order of the properties is the order of their values in the data, repeated count times.
struct Element {
  std::string name;
  std::size_t count = 0;
  std::vector<Property> properties;
};

// Takes both the C-style names and the sized ones. An empty name, as a cut-off property line
// gives, matches nothing and throws too.
Type ParseType(const std::string& name) {
  static const std::pair<const char*, Type> kTypes[] = {
      {"char", Type::kInt8},     {"int8", Type::kInt8},       {"uchar", Type::kUint8},    {"uint8", Type::kUint8},
      {"short", Type::kInt16},   {"int16", Type::kInt16},     {"ushort", Type::kUint16},  {"uint16", Type::kUint16},
      {"int", Type::kInt32},     {"int32", Type::kInt32},     {"uint", Type::kUint32},    {"uint32", Type::kUint32},
      {"float", Type::kFloat32}, {"float32", Type::kFloat32}, {"double", Type::kFloat64}, {"float64", Type::kFloat64}};
  for (const auto& [text, type] : kTypes) {
    if (name == text) return type;
  }
  throw std::runtime_error("unknown type '" + name + "'");
}

// Reads numbers one after the other, whatever the file's format.
class Numbers {
 public:
  enum Format { kText, kLittleEndian, kBigEndian };

  // Keeps a view and no copy, so the data has to outlive the reader.
  Numbers(std::string_view data, Format format) : data_(data), format_(format) {}

  // A double holds each of these types exactly, 32-bit integers included, so callers need only one
  // number type.
  double Read(Type type) {
    // Text is parsed without regard to the declared type: 300 in a uchar property comes out as
    // 300.
    if (format_ == kText) return ReadText();
    switch (type) {
      case Type::kInt8:
        return ReadBytes<std::int8_t>();
      case Type::kUint8:
        return ReadBytes<std::uint8_t>();
      case Type::kInt16:
        return ReadBytes<std::int16_t>();
      case Type::kUint16:
        return ReadBytes<std::uint16_t>();
      case Type::kInt32:
        return ReadBytes<std::int32_t>();
      case Type::kUint32:
        return ReadBytes<std::uint32_t>();
      case Type::kFloat32:
        return ReadBytes<float>();
      case Type::kFloat64:
        return ReadBytes<double>();
    }
    return 0;
  }

  // The bytes left. As every value takes at least one byte in each format, this bounds how many
  // values can still follow.
  std::size_t GetRest() const { return data_.size(); }

 private:
  template <class T>
  T ReadBytes() {
    if (data_.size() < sizeof(T)) throw std::runtime_error("the file ends too early");
    std::array<char, sizeof(T)> bytes;
    // Values in the file lie at any offset, so they are copied out instead of being read through a
    // cast pointer.
    std::memcpy(bytes.data(), data_.data(), sizeof(T));
    data_.remove_prefix(sizeof(T));
    // Brings the bytes into little-endian order, which the cast below expects to be the host's.
    if (format_ == kBigEndian) std::ranges::reverse(bytes);
    return std::bit_cast<T>(bytes);
  }

  double ReadText() {
    // With nothing but blanks left the search gives npos, which the minimum turns into the full
    // length, so the view ends up empty and the next line throws.
    data_.remove_prefix(std::min(data_.find_first_not_of(" \t\r\n"), data_.size()));
    if (data_.empty()) throw std::runtime_error("the file ends too early");
    double value = 0;
    const auto [end, error] = std::from_chars(data_.data(), data_.data() + data_.size(), value);
    // A number too large or too small for a double passes: from_chars leaves the value at 0 but
    // still points behind the digits, so reading goes on with the next number.
    if (error == std::errc::invalid_argument) throw std::runtime_error("expected a number");
    data_.remove_prefix(static_cast<std::size_t>(end - data_.data()));
    return value;
  }

  std::string_view data_;
  Format format_;
};

int ToIndex(double value) {
  // Anything that is no vertex becomes -1, which whoever uses the mesh has to look out for anyway.
  return value >= 0 && value <= std::numeric_limits<int>::max() ? static_cast<int>(value) : -1;
}

// The size counts the header's bytes, including the end of its last line, and is therefore the
// offset at which the values begin.
struct Header {
  Numbers::Format format = Numbers::kText;
  std::vector<Element> elements;
  std::string texture;
  std::size_t size = 0;
};

Header ReadHeader(std::string_view data) {
  Header header;
  // Binary data may begin with "\n", which belongs to the last line only where the first ends in it, too.
  const char line_end = data.starts_with("ply\r") && !data.starts_with("ply\r\n") ? '\r' : '\n';
  bool has_format = false;
  std::size_t position = 0;
  for (int line_number = 0; position < data.size(); ++line_number) {
    const std::size_t end = std::min(data.find(line_end, position), data.size());
    // With "\r\n" the "\r" stays at the end of the line, where the extraction of words skips it as
    // white space.
    std::istringstream line(std::string(data.substr(position, end - position)));
    position = end + 1;
    std::string word;
    line >> word;
    if (line_number == 0) {
      if (word != "ply") throw std::runtime_error("not a PLY file");
    } else if (word == "format") {
      line >> word;
      has_format = true;
      if (word == "binary_little_endian") {
        header.format = Numbers::kLittleEndian;
      } else if (word == "binary_big_endian") {
        header.format = Numbers::kBigEndian;
      } else if (word != "ascii") {
        throw std::runtime_error("unknown format '" + word + "'");
      }
    } else if (word == "element") {
      Element element;
      if (!(line >> element.name >> element.count)) throw std::runtime_error("an element without a count");
      header.elements.push_back(std::move(element));
    } else if (word == "property") {
      if (header.elements.empty()) throw std::runtime_error("a property before the first element");
      Property property;
      // The word is either a type or "list". For "property list uchar int vertex_index" it becomes
      // "list", then "uchar" for the count and at last "int", which the shared ParseType call
      // below takes.
      line >> word;
      if (word == "list") {
        property.is_list = true;
        line >> word;
        property.count_type = ParseType(word);
        line >> word;
      }
      property.type = ParseType(word);
      line >> property.name;
      header.elements.back().properties.push_back(std::move(property));
    } else if (word == "comment") {
      // Programs that write textured meshes agree on this comment.
      if (line >> word && word == "TextureFile") std::getline(line >> std::ws, header.texture);
      while (header.texture.ends_with('\r')) header.texture.pop_back();
    } else if (word == "end_header") {
      if (!has_format) throw std::runtime_error("no format");
      // When the data stops right after "end_header", position is one past the size, and substr in
      // ReadPly would throw std::out_of_range without this limit.
      header.size = std::min(position, data.size());
      return header;
    }
  }
  throw std::runtime_error("the header does not end");
}

bool IsCorners(const Property& property) {
  return property.name == "vertex_indices" || property.name == "vertex_index";
}

// Reads one value or list of an element.
void ReadProperty(Numbers& numbers, const Property& property, std::vector<double>& values) {
  values.clear();
  // A plain property counts as a list of one, so both kinds share the loop below.
  const double count = property.is_list ? numbers.Read(property.count_type) : 1;
  // Written as a negation so that NaN, which text may contain, is refused along with negative
  // counts. The upper bound stops a damaged count before the loop fills memory.
  if (!(count >= 0) || count > static_cast<double>(numbers.GetRest())) {
    throw std::runtime_error("the file ends too early");
  }
  for (std::size_t i = 0; i < static_cast<std::size_t>(count); ++i) values.push_back(numbers.Read(property.type));
}

void ReadVertices(Numbers& numbers, const Element& element, Ply& ply) {
  vec3f position, normal;
  vec2f coordinate;
  float unused = 0;
  bool has_normal = false, has_coordinate = false;
  // Entry k is where the value of property k goes. Properties nobody asks for point to the same
  // unused float, so they are read and dropped.
  std::vector<float*> targets;
  for (const Property& property : element.properties) {
    float* target = &unused;
    const std::string& name = property.name;
    if (name == "x") target = &position.x;
    if (name == "y") target = &position.y;
    if (name == "z") target = &position.z;
    if (name == "nx") target = &normal.x;
    if (name == "ny") target = &normal.y;
    if (name == "nz") target = &normal.z;
    if (name == "u" || name == "s" || name == "texture_u" || name == "texture_s") target = &coordinate.x;
    if (name == "v" || name == "t" || name == "texture_v" || name == "texture_t") target = &coordinate.y;
    // The x component alone decides whether the element has normals, and likewise the first
    // coordinate below.
    has_normal |= target == &normal.x;
    has_coordinate |= target == &coordinate.x;
    targets.push_back(target);
  }

  std::vector<double> list;
  for (std::size_t i = 0; i < element.count; ++i) {
    for (std::size_t k = 0; k < targets.size(); ++k) {
      const Property& property = element.properties[k];
      if (property.is_list) {
        // The list is not used, but its values have to be consumed to reach the next property.
        ReadProperty(numbers, property, list);
      } else {
        *targets[k] = static_cast<float>(numbers.Read(property.type));
      }
    }
    ply.vertex.push_back(position);
    if (has_normal) ply.normal.push_back(normal);
    if (has_coordinate) ply.texcoord.push_back(coordinate);
  }
}

void ReadFaces(Numbers& numbers, const Element& element, Ply& ply) {
  const bool has_coordinates =
      std::ranges::any_of(element.properties, [](const Property& property) { return property.name == "texcoord"; });
  std::vector<double> values, coordinates;
  for (std::size_t i = 0; i < element.count; ++i) {
    const std::size_t first = ply.corner.size();
    // Emptied for each face, as the pairs are used only after all properties are read; the list
    // may stand before or after the corners.
    coordinates.clear();
    for (const Property& property : element.properties) {
      const bool is_texcoord = property.name == "texcoord";
      ReadProperty(numbers, property, is_texcoord ? coordinates : values);
      if (!IsCorners(property)) continue;
      std::ranges::transform(values, std::back_inserter(ply.corner), ToIndex);
    }
    const std::size_t size = ply.corner.size() - first;
    ply.face_size.push_back(static_cast<int>(size));
    if (!has_coordinates) continue;
    // A short list is filled up with zeros and a long one cut, so the loop below stays in range. A
    // face of 4 corners needs 8 numbers.
    coordinates.resize(2 * size);  // pairs
    for (std::size_t k = 0; k < size; ++k) {
      ply.corner_texcoord.push_back(
          {static_cast<float>(coordinates[2 * k]), static_cast<float>(coordinates[2 * k + 1])});
    }
  }
}

// Each corner makes a triangle with the two before it, and a negative one begins a new strip.
void ReadStrips(Numbers& numbers, const Element& element, Ply& ply) {
  std::vector<double> values;
  for (std::size_t i = 0; i < element.count; ++i) {
    for (const Property& property : element.properties) {
      ReadProperty(numbers, property, values);
      if (!IsCorners(property)) continue;
      std::vector<int> strip;
      std::ranges::transform(values, std::back_inserter(strip), ToIndex);
      int length = 0;
      for (std::size_t k = 0; k < strip.size(); ++k) {
        // Counts the corners since the last negative one. In 0 1 2 -1 4 5 6 it runs 1 2 3 0 1 2 3,
        // which gives the triangles 0 1 2 and 4 5 6 and none across the gap.
        length = strip[k] < 0 ? 0 : length + 1;
        if (length < 3) continue;
        const std::size_t turn = length % 2 == 0 ? 1 : 0;  // every other triangle lies the other way round
        // For the strip 0 1 2 3, length 3 gives 0 1 2, and length 4 swaps the first two to give 2
        // 1 3, so both face the same way.
        ply.corner.insert(ply.corner.end(), {strip[k - 2 + turn], strip[k - 1 - turn], strip[k]});
        ply.face_size.push_back(3);
      }
    }
  }
}

}  // namespace

Ply ReadPly(std::string_view data) {
  Ply ply;
  const Header header = ReadHeader(data);
  ply.texture = header.texture;
  Numbers numbers(data.substr(header.size), header.format);
  for (const Element& element : header.elements) {
    // Such an element has no values in the file. It is passed over before the check below, which
    // would otherwise refuse its count.
    if (element.properties.empty()) continue;
    // Every element takes at least a byte, so a larger count is a damaged file and not worth the wait.
    if (element.count > numbers.GetRest()) throw std::runtime_error("the file ends too early");

    if (element.name == "vertex") {
      ReadVertices(numbers, element, ply);
    } else if (element.name == "face") {
      ReadFaces(numbers, element, ply);
    } else if (element.name == "tristrips") {
      ReadStrips(numbers, element, ply);
    } else {
      // Unknown elements are read to the end and dropped, since only their values tell where the
      // next element starts.
      std::vector<double> values;
      for (std::size_t i = 0; i < element.count; ++i) {
        for (const Property& property : element.properties) ReadProperty(numbers, property, values);
      }
    }
  }
  // There may be several elements of a kind, and not each has all that the others have.
  if (!ply.normal.empty()) ply.normal.resize(ply.vertex.size());
  if (!ply.texcoord.empty()) ply.texcoord.resize(ply.vertex.size());
  if (!ply.corner_texcoord.empty()) ply.corner_texcoord.resize(ply.corner.size());
  return ply;
}

}  // namespace pbrt
