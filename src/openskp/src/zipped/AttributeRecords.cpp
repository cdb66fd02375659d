/*
 * Collects named dictionaries of typed values from the nested records of an entity. One walk looks
 * for dictionary names and hands the record after each to a second walk, which pairs keys with the
 * values that follow them. Both go down only through the attribute containers, and values are
 * decoded by tag and exact size.
 */
#include "zipped/AttributeRecords.h"

#include <algorithm>
#include <utility>

#include "Texts.h"

namespace openskp {
namespace {

using enum Tag;

bool is_attribute_container(Tag tag) {
  constexpr Tag kTags[] = {kEntityAttributes, kAttributeTable,    kAttributeList, kAttribute,
                           kDictionary,       kDictionaryEntries, kValue,         kValueArray};
  return std::ranges::count(kTags, tag) != 0;
}

ParsedAttribute parse_attribute_value(const TlvNode& value, int nesting) {
  using enum AttributeKind;
  const TlvNode typed = value.records().front().value_or(TlvNode());
  const Bytes bytes = typed.payload;
  // The size is checked along with the tag, so the reads below stay inside the payload.
  const auto is = [&](Tag tag, std::size_t size) { return typed.tag == tag && bytes.size() == size; };

  if (typed.tag == kValueText) return {.kind = kString, .text = utf8_to_text(bytes)};
  if (is(kValueBool, 1)) return {.kind = kBool, .integer = bytes[0] != 0};
  if (is(kValueInt, 4)) return {.kind = kInt, .integer = read_le_i32(bytes, 0)};
  if (is(kValueDouble, 8)) return {.kind = kDouble, .number = read_le_f64(bytes, 0)};
  if (is(kValueDoubleAlt, 8)) return {.kind = kDoubleAlt, .number = read_le_f64(bytes, 0)};
  if (is(kValuePoint, 24) || is(kValueVector, 24)) return {.kind = kVector3, .vector = read_point(bytes)};
  // Nested arrays recurse, so the limit bounds the stack; an array at that depth becomes a default
  // value, like an unknown type.
  if (typed.tag != kValueArray || nesting == kMaxArrayNesting) return {};

  ParsedAttribute array{.kind = kArray};
  for (const TlvNode& element : typed.records()) {
    if (element.tag == kValue) array.elements.push_back(parse_attribute_value(element, nesting + 1));
  }
  return array;
}

void read_entries(const TlvNode& parent, Attributes& entries) {
  std::string key;
  for (const TlvNode& node : parent.records()) {
    if (node.tag == kDictionaryKey) {
      key = utf8_to_text(node.payload);
    } else if (node.tag == kValue && !key.empty()) {
      // Taking the key clears it, so a second value can't reuse it. Of two entries with the same
      // key the later stays.
      entries[std::exchange(key, {})] = parse_attribute_value(node, 0);
    } else if (is_attribute_container(node.tag)) {
      read_entries(node, entries);
    }
  }
}

}  // namespace

void extract_attribute_dictionaries(const TlvNode& entity, Dictionaries& dictionaries) {
  Attributes* named = nullptr;  // its entries are in the record after its name
  for (const TlvNode& node : entity.records()) {
    // The pointer serves for one record only, whatever its tag. That record is still examined
    // below, as it may hold further dictionaries.
    if (named) read_entries(node, *std::exchange(named, nullptr));
    if (node.tag == kDictionaryName) {
      named = &(dictionaries[utf8_to_text(node.payload)] = {});
    } else if (is_attribute_container(node.tag)) {
      extract_attribute_dictionaries(node, dictionaries);
    }
  }
}

}  // namespace openskp
