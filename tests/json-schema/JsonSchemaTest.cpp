/*
 * Checks the messages, places and limits of the JSON schema validator. Validate sets a schema,
 * runs a value through it and returns the violations as text, so a test can compare complete
 * lists, in order. An empty list means that the value fits. Schemas that the validator can't fully
 * check are refused when they are set, before there is any value.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <nlohmann/json-schema.hpp>

using nlohmann::json;
using nlohmann::json_schema::json_validator;

namespace {

// The violations as "pointer: message".
std::vector<std::string> Validate(const json& schema, const json& value) {
  struct Handler : nlohmann::json_schema::error_handler {
    void error(const json::json_pointer& pointer, const json&, const std::string& message) override {
      // Only collects, so validation goes on and later violations are reported too. The pointer of
      // the root is empty, which is why many messages start with the colon.
      errors.push_back(pointer.to_string() + ": " + message);
    }
    std::vector<std::string> errors;
  };
  json_validator validator;
  validator.set_root_schema(schema);
  Handler handler;
  validator.validate(value, handler);
  return handler.errors;
}

}  // namespace

TEST(JsonSchema, ReportsEachViolationAtItsPlace) {
  struct Case {
    const char* schema;
    const char* value;
    std::vector<std::string> errors;
  };
  // Some cases sit on a border. 1.0 counts as an integer because its value is whole.
  // 18446744073709551615 is the largest unsigned 64-bit number and must not turn negative on the
  // way. Lengths are in characters: the three umlauts take six bytes but fit a maximum of 3. In a
  // pointer, the slash within a name is written as ~1.
  const Case cases[] = {
      {R"({"type": "string"})", "1", {": must be a string, not an integer"}},
      {R"({"type": "integer"})", "1.0", {}},
      {R"({"type": "integer"})", "1.5", {": must be an integer, not a number"}},
      {R"({"type": "number"})", "true", {": must be a number, not a boolean"}},
      {R"({"type": ["string", "null"]})", "null", {}},
      {R"({"minimum": 0, "maximum": 1})", "0", {}},
      {R"({"minimum": 0, "maximum": 1})", "-0.5", {": must be at least 0"}},
      {R"({"minimum": 0, "maximum": 1})", "18446744073709551615", {": must be at most 1"}},
      {R"({"exclusiveMinimum": 0})", "0", {": must be greater than 0"}},
      {R"({"enum": ["PBR", "Glass", 3]})", R"("glass")", {R"(: must be "PBR", "Glass" or 3)"}},
      {R"({"minLength": 2, "maxLength": 3})", R"("äöü")", {}},
      {R"({"minLength": 2, "maxLength": 3})", R"("ä")", {": must have at least 2 characters"}},
      {R"({"items": {"type": "number"}, "minItems": 2})", R"([1, "2"])", {"/1: must be a number, not a string"}},
      {R"({"items": {"type": "number"}, "maxItems": 1})", "[1, 2]", {": must have at most 1 item"}},
      {R"({"minProperties": 1})", "{}", {": must have at least 1 property"}},
      {R"({"properties": {"a/b": {"type": "string"}}, "required": ["c"], "additionalProperties": false})",
       R"({"a/b": 1, "d": 2})",
       {R"(: lacks the property "c")", "/a~1b: must be a string, not an integer", R"(: has the unknown property "d")"}},
      {R"({"additionalProperties": {"minimum": 1}})", R"({"a": 0})", {"/a: must be at least 1"}},
  };
  for (const auto& [schema, value, errors] : cases) {
    EXPECT_EQ(Validate(json::parse(schema), json::parse(value)), errors) << schema << " " << value;
  }
}

TEST(JsonSchema, ExplainsTheClosestOfSeveralForms) {
  const json schema = json::parse(R"({"oneOf": [
      {"type": "number", "exclusiveMinimum": 0},
      {"type": "array", "items": {"type": "number"}, "minItems": 2, "maxItems": 3},
      {"type": "integer"}]})");

  // 0.5 is no integer, so it fits the first form alone.
  EXPECT_TRUE(Validate(schema, 0.5).empty());
  EXPECT_TRUE(Validate(schema, {1, 2}).empty());
  // 1 is both a number above 0 and an integer, and oneOf allows just one match.
  EXPECT_THAT(Validate(schema, 1), testing::ElementsAre(": fits more than one of the allowed forms"));
  // For -0.5 the first form is the closest: the type is right and only the bound fails.
  EXPECT_THAT(Validate(schema, -0.5),
              testing::ElementsAre(": fits none of the allowed forms; in the closest one it must be greater than 0"));
}

TEST(JsonSchema, RefusesWhatItCannotCheck) {
  // Covers malformed schemas as well as keywords that would otherwise be passed over in silence,
  // even deep inside a property.
  for (const char* schema :
       {"1", R"({"type": "text"})", R"({"type": "string", "format": "date"})", R"({"contentEncoding": "base64"})",
        R"({"contentMediaType": "image/png"})", R"({"$ref": "other.json"})", R"({"required": "name"})",
        R"({"minLength": -1})", R"({"properties": {"a": {"items": {"pattern": "x"}}}})"}) {
    EXPECT_THROW(json_validator().set_root_schema(json::parse(schema)), std::invalid_argument) << schema;
  }
  // Keywords that only describe, and own ones with x-, are accepted. An exception here would fail
  // the test.
  json_validator().set_root_schema(json::parse(R"({"title": "x", "description": "y", "default": 1, "x-own": {}})"));
}
