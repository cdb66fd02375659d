#include "util/ParseJson.h"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>
#include <stdexcept>

namespace util {
namespace {

std::string Repeat(std::string_view text, int count) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}

TEST(ParseJson, RefusesOnlyWhatIsNestedTooDeeply) {
  EXPECT_EQ(ParseJson(Repeat("[", 100) + Repeat("]", 100)).size(), 1u);
  EXPECT_THROW(ParseJson(Repeat("[", 101) + Repeat("]", 101)), std::invalid_argument);
  EXPECT_THROW(ParseJson("no JSON" + Repeat("[", 101)), nlohmann::json::parse_error);
  EXPECT_EQ(ParseJson(R"(["\"[\\",)" + Repeat("[],", 101) + '"' + Repeat("{", 101) + "\"]").size(), 103u);
}

// Where each looks through those before it, this takes longer than a test may.
TEST(ParseJson, ReadsAMillionNeighbours) { EXPECT_EQ(ParseJson("[" + Repeat("{},", 999'999) + "{}]").size(), 1e6); }

}  // namespace
}  // namespace util
