/*
 * Checks that rows and columns keep their places from the published frame to the tone-mapped
 * picture, with the effects off, with bloom alone and with glare alone. One test gives the four
 * corners different colours, the other puts a lamp off centre and compares its glow with the
 * mirrored places.
 */
#include "Chain.h"
#include "world/rendering/PostProcessing.h"

namespace postprocessing {
namespace {

class RowOrder : public Chain {
 protected:
  // Each set of passes that can run.
  const std::vector<world::BloomGlareData> effects_{
      {}, {.enable = true, .bloom_power = 0.4f}, {.enable = true, .glare_power = 0.4f}};
};

TEST_F(RowOrder, StaysThroughEveryPass) {
  constexpr Light kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1}, kWhite{1, 1, 1}, kBlack{};
  const std::vector<Light> frame{kRed,   kBlack, kBlack, kGreen,  //
                                 kBlack, kBlack, kBlack, kBlack,  //
                                 kBlue,  kBlack, kBlack, kWhite};
  Set(world::ToneMappingData{.tonemap_operator_type = world::ToneMappingOperator::kLinear});
  for (const world::BloomGlareData& effects : effects_) {
    Set(effects);

    // No light is above white, so the effects add nothing.
    const std::vector<Pixel> picture = Show({4, 3}, frame);

    // The index is y * 4 + x, so 8 is the left end of the top row: 2 * 4 + 0.
    EXPECT_EQ(picture[0], (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(picture[3], (Pixel{0, 255, 0, 255}));
    EXPECT_EQ(picture[8], (Pixel{0, 0, 255, 255}));
    EXPECT_EQ(picture[11], (Pixel{255, 255, 255, 255}));
  }
}

TEST_F(RowOrder, LeavesTheGlowAtItsLamp) {
  std::vector<Light> frame(64 * 64);
  // The lamp covers columns 16 to 19 of rows 8 to 11; i = 5 gives row 9, column 17, which is index
  // 593.
  for (int i = 0; i < 16; ++i) frame[static_cast<std::size_t>((8 + i / 4) * 64 + 16 + i % 4)] = {9, 9, 9};
  for (const world::BloomGlareData& effects : effects_) {
    if (!effects.enable) continue;
    Set(effects);

    const std::vector<Pixel> picture = Show({64, 64}, frame);

    const auto glow = [&](int x, int y) { return picture[static_cast<std::size_t>(y * 64 + x)].x; };
    // This pixel touches the lamp's left edge but is black in the frame, so its light can only
    // come from the effect. A flipped picture would glow in row 54 or column 48 instead.
    EXPECT_GT(glow(15, 9), 0);
    EXPECT_GT(glow(15, 9), glow(15, 63 - 9));
    EXPECT_GT(glow(15, 9), glow(63 - 15, 9));
  }
}

}  // namespace
}  // namespace postprocessing
