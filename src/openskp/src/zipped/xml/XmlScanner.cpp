/*
 * Scans XML text by searching for angle brackets and names instead of building a tree, so broken
 * input yields fewer results rather than an error. Element searches return views into the caller's
 * text, which must outlive them; attribute values are decoded into strings of their own.
 * find_elements builds on find_start_tag, and both compare names through match_name. xml_attribute
 * is a lookup in the list from xml_attributes.
 */
#include "zipped/xml/XmlScanner.h"

#include <algorithm>
#include <charconv>

#include "Texts.h"
#include "util/Text.h"

namespace openskp {
namespace {

constexpr std::size_t kNone = std::string_view::npos;

bool starts_name(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }
bool is_word(char c) { return starts_name(c) || (c >= '0' && c <= '9'); }
bool continues_prefix(char c) { return is_word(c) || c == '.' || c == '-'; }
bool continues_name(char c) { return continues_prefix(c) || c == ':'; }
bool is_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// Past the end, and for kNone too, this gives '\0', so callers can test a position without
// checking it first.
char at(std::string_view text, std::size_t i) { return i < text.size() ? text[i] : '\0'; }

// `passes` must refuse '\0', or the loop wouldn't stop at the end of the text.
std::size_t skip(std::string_view text, std::size_t i, bool (*passes)(char)) {
  while (passes(at(text, i))) ++i;
  return i;
}

// Where the element name that begins at `start` ends, if it is this one.
std::size_t match_name(std::string_view xml, std::size_t start, std::string_view name) {
  const std::size_t colon = skip(xml, start, continues_prefix);
  // Steps over a namespace prefix: in "a:image" the comparison starts at "image".
  if (starts_name(at(xml, start)) && at(xml, colon) == ':') start = colon + 1;
  const std::size_t end = start + name.size();
  // The character after the name is checked so that "image" doesn't match "images". If the text
  // ends too early, the shorter substring can't be equal.
  return !is_word(at(xml, end)) && util::ToLowerCase(std::string(xml.substr(start, name.size()))) == name ? end : kNone;
}

// Where the first start tag's name ends.
std::size_t find_name_end(std::string_view xml, std::string_view name) {
  for (std::size_t open = xml.find('<'); open != kNone; open = xml.find('<', open + 1)) {
    if (const std::size_t end = match_name(xml, open + 1, name); end != kNone) return end;
  }
  return kNone;
}

std::size_t find_end_tag(std::string_view xml, std::string_view name) {
  for (std::size_t open = xml.find("</"); open != kNone; open = xml.find("</", open + 1)) {
    // A mismatch returns kNone, which at() turns into '\0', so one comparison covers both
    // conditions.
    if (at(xml, match_name(xml, open + 2, name)) == '>') return open;
  }
  return kNone;
}

// Of what stands between the ampersand and the semicolon.
std::optional<std::uint32_t> entity_code(std::string_view entity) {
  constexpr std::pair<std::string_view, char> kNamed[] = {
      {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"apos", '\''}, {"quot", '"'}};
  for (const auto& [name, character] : kNamed) {
    if (entity == name) return character;
  }
  if (!entity.starts_with('#')) return std::nullopt;
  const bool is_hex = at(entity, 1) == 'x' || at(entity, 1) == 'X';
  const char* end = entity.data() + entity.size();
  std::uint32_t code = 0;
  const auto result = std::from_chars(entity.data() + (is_hex ? 2 : 1), end, code, is_hex ? 16 : 10);
  // The digits must reach the end: "#65" and "#x41" both give 65, while "#", "#6z" and numbers
  // beyond 32 bits give nothing.
  return result.ec == std::errc() && result.ptr == end ? std::optional(code) : std::nullopt;
}

}  // namespace

std::optional<std::string_view> find_start_tag(std::string_view xml, std::string_view name) {
  const std::size_t start = find_name_end(xml, name);
  if (start == kNone) return std::nullopt;
  // The slash of a tag that closes itself stays in the view, and find_elements looks for it there.
  // Without a '>' the view runs to the end of the text.
  return xml.substr(start, xml.find('>', start) - start);
}

std::vector<XmlElement> find_elements(std::string_view xml, std::string_view name) {
  std::vector<XmlElement> elements;
  // Once no end tag is found, none can be in the shorter rest either. Remembering this avoids a
  // search to the end for each further start tag.
  bool has_end_tags = true;
  while (const auto attributes = find_start_tag(xml, name)) {
    xml.remove_prefix(attributes->data() + attributes->size() - xml.data());
    // Empty here means that the tag was never closed by '>', so it gives no element.
    if (xml.empty()) break;
    xml.remove_prefix(1);

    if (attributes->ends_with('/')) {
      elements.push_back({*attributes, {}});
      continue;
    }
    const std::size_t end = has_end_tags ? find_end_tag(xml, name) : kNone;
    has_end_tags = end != kNone;
    // An element without an end tag is dropped, but later ones that close themselves are still
    // found.
    if (!has_end_tags) continue;
    elements.push_back({*attributes, xml.substr(0, end)});
    // Goes on behind the content, so elements of the same name inside it aren't returned
    // separately.
    xml.remove_prefix(end);
  }
  return elements;
}

std::vector<std::pair<std::string, std::string>> xml_attributes(std::string_view text) {
  std::vector<std::pair<std::string, std::string>> attributes;
  for (std::size_t i = 0; i < text.size();) {
    // Moving on before the checks means that each failed one still makes progress. From "a=b
    // c='1'" only c is returned.
    const std::size_t start = i++;
    if (!starts_name(text[start])) continue;
    i = skip(text, i, continues_name);
    const std::size_t equals = skip(text, i, is_space);
    if (at(text, equals) != '=') continue;
    const std::size_t open = skip(text, equals + 1, is_space);
    if (at(text, open) != '"' && at(text, open) != '\'') continue;
    // Only the same kind of quote closes the value, so the other kind may stand inside it.
    const std::size_t close = text.find(text[open], open + 1);
    if (close == kNone) continue;

    attributes.emplace_back(text.substr(start, i - start),
                            decode_xml_entities(text.substr(open + 1, close - open - 1)));
    i = close + 1;
  }
  return attributes;
}

std::string xml_attribute(std::string_view attributes, std::string_view name) {
  for (const auto& [key, value] : xml_attributes(attributes)) {
    // The first match wins. Unlike element names, the key is compared with its prefix included.
    if (util::ToLowerCase(key) == name) return value;
  }
  return {};
}

std::string decode_xml_entities(std::string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Stopping at the next ampersand as well keeps a stray one from swallowing a later entity: in
    // "a & b &lt;" the first stays as it is and the second is decoded.
    const std::size_t end = text[i] == '&' ? text.find_first_of("&;", i + 1) : kNone;
    if (const auto code = at(text, end) == ';' ? entity_code(text.substr(i + 1, end - i - 1)) : std::nullopt) {
      append_utf8(result, *code);
      // Continues behind the semicolon, so the output isn't decoded again: "&amp;lt;" becomes
      // "&lt;". Unknown entities are copied unchanged.
      i = end;
    } else {
      result += text[i];
    }
  }
  return to_valid_utf8(result);
}

}  // namespace openskp
