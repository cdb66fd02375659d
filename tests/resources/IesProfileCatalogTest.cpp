/*
 * Holds the built-in light profiles to what the program relies on: valid texts, matching ids,
 * thumbnails of one size and lookup by id.
 */
#include "resources/IesProfileCatalog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "resources/CustomIesProfile.h"
#include "resources/Resource.h"

namespace resources {
namespace {

TEST(IesProfileCatalog, HoldsSixUsableProfiles) {
  const auto& catalog = GetBuiltinIesProfileCatalog();
  ASSERT_EQ(catalog.size(), 6u);
  for (const BuiltinIesProfile& entry : catalog) {
    EXPECT_EQ(entry.profile.builtin_id, entry.id);
    EXPECT_THAT(entry.profile.content, testing::StartsWith("IESNA:LM-63-2002")) << entry.id;
    // Built-in texts pass the same validation as a user's file; comparing the message shows the
    // reason when one fails.
    EXPECT_EQ(ValidateIesProfileContent(entry.profile.content).message, "") << entry.id;
    EXPECT_EQ(LoadByteImageFromResource(entry.thumbnail_resource).size, (cgmath::Size<int>{196, 196})) << entry.id;
  }
  EXPECT_EQ(GetDefaultBuiltinIesProfile().profile.display_name, "Medium Spot");
  EXPECT_EQ(GetIesPreviewSceneVersion(), 1);
}

TEST(IesProfileCatalog, FindsProfilesByTheirExactId) {
  // The result points into the catalogue itself and is no copy. The index also fixes this
  // profile's place as the last of the six.
  EXPECT_EQ(FindBuiltinIesProfile("lumentide-generic-batwing-v1"), &GetBuiltinIesProfileCatalog()[5]);
  // Case matters, and an unknown id gives null instead of the default profile.
  EXPECT_EQ(FindBuiltinIesProfile("LUMENTIDE-GENERIC-BATWING-V1"), nullptr);
  EXPECT_EQ(FindBuiltinIesProfile(""), nullptr);
}

}  // namespace
}  // namespace resources
