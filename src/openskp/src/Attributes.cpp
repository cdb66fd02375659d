/*
 * Turns parsed attribute values into plain text. One value becomes a string according to its kind,
 * and the two map functions apply that to a dictionary and then to a set of dictionaries under the
 * same keys. The kind itself is lost on the way: the integer 1 and the text "1" read the same.
 */
#include "openskp/Attributes.h"

#include <charconv>

namespace openskp {
namespace {

std::string shortest(double number) {
  char text[32];
  // Writes the fewest digits that read back as the same double, so 0.1 stays "0.1". The longest
  // such text has 24 characters, so the buffer suffices and the error code needs no check.
  return {text, std::to_chars(std::begin(text), std::end(text), number).ptr};
}

}  // namespace

std::string attribute_to_string(const ParsedAttribute& attribute) {
  switch (attribute.kind) {
    case AttributeKind::kNone:
      break;
    case AttributeKind::kString:
      return attribute.text;
    case AttributeKind::kInt:
    case AttributeKind::kBool:
      return std::to_string(attribute.integer);
    case AttributeKind::kDouble:
    case AttributeKind::kDoubleAlt:
      return shortest(attribute.number);
    case AttributeKind::kVector3:
      return shortest(attribute.vector.x) + ',' + shortest(attribute.vector.y) + ',' + shortest(attribute.vector.z);
    case AttributeKind::kArray: {
      std::string text;
      for (const ParsedAttribute& element : attribute.elements) {
        if (!text.empty()) text += ',';
        // Nested arrays come out flat: 1 followed by the array 2, 3 gives "1,2,3".
        text += attribute_to_string(element);
      }
      return text;
    }
  }
  return {};
}

AttributeTexts attributes_to_strings(const Attributes& attributes) {
  AttributeTexts texts;
  for (const auto& [key, value] : attributes) texts[key] = attribute_to_string(value);
  return texts;
}

DictionaryTexts dictionaries_to_strings(const Dictionaries& dictionaries) {
  DictionaryTexts texts;
  for (const auto& [name, attributes] : dictionaries) texts[name] = attributes_to_strings(attributes);
  return texts;
}

}  // namespace openskp
