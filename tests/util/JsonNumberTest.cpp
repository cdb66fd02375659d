/*
 * Checks how JSON numbers are fitted into narrower C++ types: they are clamped or cut off rather
 * than wrapped, and values of other types throw.
 */
#include "util/JsonNumber.h"

#include <gtest/gtest.h>

#include <limits>

#include "util/UUID.h"

namespace util {
namespace {

using nlohmann::json;

TEST(JsonNumber, OutsideTheRangeIsTheNearestValue) {
  constexpr auto kIntMax = std::numeric_limits<int>::max();
  constexpr auto kFloatMax = std::numeric_limits<float>::max();
  constexpr auto kUnsignedMax = std::numeric_limits<std::uint64_t>::max();
  // The first is parsed as a double, the second as an unsigned integer that is exactly the largest
  // 64-bit value.
  for (const char* huge : {"1e300", "18446744073709551615"}) {
    EXPECT_EQ(ReadJsonNumber<int>(json::parse(huge)), kIntMax);
    EXPECT_EQ(ReadJsonNumber<std::uint64_t>(json::parse(huge)), kUnsignedMax);
    EXPECT_EQ(ReadJsonNumber<long long>(json::parse(huge)), std::numeric_limits<long long>::max());
  }
  EXPECT_EQ(ReadJsonNumber<float>(json(-1e300)), -kFloatMax);
  EXPECT_EQ(ReadJsonNumber<std::uint32_t>(json(-1)), 0);
  // Negative values end at zero for unsigned types instead of wrapping around.
  EXPECT_EQ(ReadJsonNumber<std::uint32_t>(json(-0.5)), 0);
  EXPECT_EQ(json(-1).get<UUID>(), UUID(0));
}

TEST(JsonNumber, CutsOffFractionsAndTakesBooleansForSmallTypesOnly) {
  EXPECT_EQ(ReadJsonNumber<int>(json(-7.9)), -7);
  EXPECT_EQ(ReadJsonNumber<float>(json(true)), 1.0f);
  // The same boolean that a float takes as 1 is refused here.
  EXPECT_THROW(ReadJsonNumber<long long>(json(true)), json::type_error);
  EXPECT_THROW(ReadJsonNumber<float>(json("1")), json::type_error);
}

}  // namespace
}  // namespace util
