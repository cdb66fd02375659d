/*
 * Answers questions about a pixel format from one table that holds the name and the properties of
 * each channel order. The enumerators serve as indices into it, so the table and the enumeration
 * must change together. A value outside the table gives zero or false in the queries, but fails a
 * check where a name is needed.
 */
#include "imaging/PixelFormat.h"

#include <array>

#include "logging/Check.h"

namespace imaging {
namespace {

struct Layout {
  const char* name;
  std::size_t num_channels;
  bool is_greyscale;
  bool has_alpha;
};

// In the order of PixelFormat::Channels.
constexpr std::array<Layout, 8> kLayouts{{
    {"ABGR", 4, false, true},
    {"AY", 2, true, true},
    {"BGR", 3, false, false},
    {"BGRA", 4, false, true},
    {"RGB", 3, false, false},
    {"RGBA", 4, false, true},
    {"Y", 1, true, false},
    {"YA", 2, true, true},
}};

const Layout* FindLayout(PixelFormat::Channels channels) {
  // Unsigned, so that a negative value would become a huge index and the single comparison below
  // covers both ends.
  const auto index = static_cast<std::uint32_t>(channels);
  return index < kLayouts.size() ? &kLayouts[index] : nullptr;
}

}  // namespace

std::size_t PixelFormat::GetNumChannels() const {
  const Layout* layout = FindLayout(channels_);
  return layout ? layout->num_channels : 0;
}

std::size_t PixelFormat::GetChannelSizeInBytes() const {
  switch (depth_) {
    case ChannelDepth::kByte:
      return 1;
    case ChannelDepth::kHalf:
      return 2;
    case ChannelDepth::kFloat:
      return 4;
  }
  return 0;
}

bool PixelFormat::IsGreyscale() const {
  const Layout* layout = FindLayout(channels_);
  return layout && layout->is_greyscale;
}

bool PixelFormat::HasAlpha() const {
  const Layout* layout = FindLayout(channels_);
  return layout && layout->has_alpha;
}

const char* PixelFormat::ChannelsToString(Channels channels) {
  const Layout* layout = FindLayout(channels);
  // Without this check an unknown value would lead to a null pointer being dereferenced below.
  CHECK(layout != nullptr, "Invalid format: {}", static_cast<int>(channels));
  return layout->name;
}

// BGRA with halves gives "BGRA-Half"; an unknown depth gives the bare channel name.
std::string PixelFormat::ToString() const {
  const std::string name = ChannelsToString();
  switch (depth_) {
    case ChannelDepth::kByte:
      return name + "-Byte";
    case ChannelDepth::kHalf:
      return name + "-Half";
    case ChannelDepth::kFloat:
      return name + "-Float";
  }
  return name;
}

// The match is exact, including the case of letters. An unknown name becomes kRGBA, which a caller
// cannot tell from a real "RGBA".
PixelFormat::Channels PixelFormat::StringToChannels(const std::string& name) {
  for (std::size_t i = 0; i < kLayouts.size(); ++i) {
    if (name == kLayouts[i].name) return static_cast<Channels>(i);
  }
  return Channels::kRGBA;
}

}  // namespace imaging
