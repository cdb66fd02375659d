/*
 * Builds JSON Schema fragments as json values. The makers for numbers, strings and arrays return
 * the schema of a single property, while MakeObjectSchema wraps a set of named properties and
 * closes it to others. MakeColorSchema combines both.
 */
#include "tools/Schema.h"

namespace mcp {

json MakeNumberSchema(world::Range range, std::string_view description) {
  return {{"type", "number"}, {"minimum", range.minimum}, {"maximum", range.maximum}, {"description", description}};
}

json MakeIntegerSchema(world::Range range, std::string_view description) {
  // The casts make the bounds JSON integers, written as 1 rather than 1.0.
  return {{"type", "integer"},
          {"minimum", static_cast<int>(range.minimum)},
          {"maximum", static_cast<int>(range.maximum)},
          {"description", description}};
}

json MakeBooleanSchema(std::string_view description) { return {{"type", "boolean"}, {"description", description}}; }

json MakeStringSchema(std::string_view description) { return {{"type", "string"}, {"description", description}}; }

json MakeEnumSchema(const std::vector<std::string_view>& names, std::string_view description) {
  return {{"type", "string"}, {"enum", names}, {"description", description}};
}

json MakeStringArraySchema(std::string_view description) {
  // The doubled inner braces make an object; with single ones, "type" and "string" would become an
  // array of two strings.
  return {{"type", "array"}, {"items", {{"type", "string"}}}, {"description", description}};
}

json MakeNumberArraySchema(std::string_view description) {
  return {{"type", "array"},
          {"items", {{"type", "number"}}},
          {"minItems", 3},
          {"maxItems", 3},
          {"description", description}};
}

json MakeColorSchema(std::string_view description) {
  return MakeObjectSchema({{"r", MakeNumberSchema({0, 1}, "Red.")},
                           {"g", MakeNumberSchema({0, 1}, "Green.")},
                           {"b", MakeNumberSchema({0, 1}, "Blue.")}},
                          {{"required", {"r", "g", "b"}}, {"description", description}});
}

json MakeObjectSchema(json properties, const json& keywords) {
  json schema = {{"type", "object"}, {"properties", std::move(properties)}, {"additionalProperties", false}};
  // Keywords are merged last and replace members of the same name, so {"additionalProperties",
  // true} would open the object again.
  schema.update(keywords);
  return schema;
}

}  // namespace mcp
