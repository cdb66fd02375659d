/*
 * Checks that every violation of a schema is reported with its place.
 */
#include "util/JsonSchemaValidator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(JsonSchemaValidator, NamesThePlaceOfEachViolation) {
  const util::JsonSchemaValidator validator(
      nlohmann::json::parse(R"({"type": "object", "properties": {"a": {"type": "string"}, "b": {"minimum": 1}}})"));

  EXPECT_TRUE(validator.IsValid({{"a", "text"}}));
  // Both errors are listed, not just the first, each after the JSON pointer to its value.
  EXPECT_THAT(validator.Validate({{"a", 1}, {"b", 0}}).errors,
              testing::ElementsAre(testing::StartsWith("/a: "), testing::StartsWith("/b: ")));
  // The pointer to the root is empty, so nothing precedes the colon.
  EXPECT_THAT(validator.Validate(1).errors, testing::ElementsAre(testing::StartsWith(": ")));
  EXPECT_FALSE(validator.IsValid(1));
}
