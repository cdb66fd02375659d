/*
 * Checks the small value types that name things: unique numbers drawn at random or in parallel,
 * typed IDs and version numbers, along with their text and JSON forms.
 */
#include <gtest/gtest.h>

#include <thread>
#include <unordered_set>

#include "util/ID.h"
#include "util/UUID.h"
#include "util/VersionNumber.h"

TEST(UUID, IsDrawnUniquelyByManyThreads) {
  constexpr int kThreads = 8;
  constexpr int kDraws = 20'000;
  std::vector<std::vector<util::UUID>> drawn(kThreads);
  {
    // Leaving the block joins the threads, so all numbers are drawn before they are compared.
    std::vector<std::jthread> threads;
    for (auto& uuids : drawn) {
      // Default construction draws each number. Every thread fills its own vector, so they share
      // nothing here but the source of the numbers.
      threads.emplace_back([&uuids] { uuids.resize(kDraws); });
    }
  }

  std::unordered_set<util::UUID> all;
  for (const auto& uuids : drawn) all.insert(uuids.begin(), uuids.end());

  EXPECT_EQ(all.size(), kThreads * kDraws);
}

TEST(UUID, KeepsAll64BitsInJson) {
  // Beyond the signed 64-bit range and the 53 exact bits of a double, so a detour through either
  // would change it.
  const util::UUID uuid(0xfedcba9876543211);

  EXPECT_EQ(nlohmann::json(uuid).dump(), "18364758544493064721");
  EXPECT_EQ(nlohmann::json(uuid).get<util::UUID>(), uuid);
  EXPECT_THROW(nlohmann::json(true).get<util::UUID>(), nlohmann::json::type_error);
}

TEST(ID, NamesNothingByDefault) {
  struct FaceTag {};
  using FaceID = util::ID<FaceTag, int, -1>;

  EXPECT_FALSE(FaceID().IsValid());
  EXPECT_EQ(fmt::format("{} {}", FaceID(), FaceID(7)), "-1 7");
}

TEST(VersionNumber, PrintsItsParts) {
  // One number holds all parts: 1 * 1,000,000 + 2 * 1,000 + 3.
  EXPECT_EQ(util::VersionNumber(1'002'003).ToString(), "1.2.3");
  EXPECT_EQ(util::VersionNumber(0, 9, 100).ToString(), "0.9.100");
  EXPECT_EQ(util::VersionNumber().ToString(), "0.0.0");
}

TEST(VersionNumber, ReadsAsZeroFromOtherJson) {
  EXPECT_EQ(nlohmann::json(util::VersionNumber(9100)).get<util::VersionNumber>(), util::VersionNumber(9100));
  // Even the bare number 9100 reads as zero, though the version 9100 survives its own JSON form
  // above.
  for (const auto* text : {"{}", "null", "[1]", "9100"}) {
    EXPECT_EQ(nlohmann::json::parse(text).get<util::VersionNumber>(), util::VersionNumber()) << text;
  }
}
