#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Picks elements and attributes out of XML, well-formed or not, in one pass and without recursion. Names are given in
// lower case; they match in any case, those of elements with any namespace prefix.
namespace openskp {

struct XmlElement {
  std::string_view attributes;
  std::string_view content;
};

// The attribute text of the first such element.
std::optional<std::string_view> find_start_tag(std::string_view xml, std::string_view name);

// All such elements, each up to the first end tag of its name. One that closes itself has no content.
std::vector<XmlElement> find_elements(std::string_view xml, std::string_view name);

// Names and decoded values, in their order.
std::vector<std::pair<std::string, std::string>> xml_attributes(std::string_view attributes);
// Empty when it is absent.
std::string xml_attribute(std::string_view attributes, std::string_view name);

std::string decode_xml_entities(std::string_view text);

}  // namespace openskp
