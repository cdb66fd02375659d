#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "openskp/Point.h"

namespace openskp {

enum class AttributeKind : std::uint8_t { kNone, kString, kInt, kDouble, kVector3, kArray, kBool, kDoubleAlt };

// A value of an attribute dictionary. Only the member of its kind is set.
struct ParsedAttribute {
  AttributeKind kind = AttributeKind::kNone;
  std::string text;
  std::int64_t integer = 0;  // also a boolean
  double number = 0;
  Point vector;
  std::vector<ParsedAttribute> elements;
};

constexpr int kMaxArrayNesting = 64;

using Attributes = std::map<std::string, ParsedAttribute>;
using AttributeTexts = std::map<std::string, std::string>;

// By the dictionary's name.
using Dictionaries = std::map<std::string, Attributes>;
using DictionaryTexts = std::map<std::string, AttributeTexts>;

// The dictionary that holds the parameters of a dynamic component.
inline constexpr char kDynamicAttributes[] = "dynamic_attributes";

// Numbers in the shortest form that reads back the same; vectors and arrays joined by commas.
std::string attribute_to_string(const ParsedAttribute& attribute);
AttributeTexts attributes_to_strings(const Attributes& attributes);
DictionaryTexts dictionaries_to_strings(const Dictionaries& dictionaries);

}  // namespace openskp
