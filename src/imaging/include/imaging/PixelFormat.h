#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace imaging {

// How the channels of a pixel are laid out and how large each one is.
class PixelFormat {
 public:
  // The values stand in stored data; new layouts go to the end.
  enum class Channels : std::int32_t {
    kABGR = 0,
    kAY = 1,
    kBGR = 2,
    kBGRA = 3,
    kRGB = 4,
    kRGBA = 5,
    kY = 6,
    kYA = 7,
  };

  enum class ChannelDepth : std::int32_t { kByte = 0, kHalf = 1, kFloat = 2 };

  PixelFormat(Channels channels, ChannelDepth depth) : channels_(channels), depth_(depth) {}

  Channels GetChannels() const { return channels_; }
  ChannelDepth GetChannelDepth() const { return depth_; }

  // Counts and sizes are 0 for a layout or depth outside the enumerations.
  std::size_t GetNumChannels() const;
  std::size_t GetChannelSizeInBytes() const;
  std::size_t GetChannelSizeInBits() const { return 8 * GetChannelSizeInBytes(); }
  std::size_t GetPixelSizeInBytes() const { return GetNumChannels() * GetChannelSizeInBytes(); }
  std::size_t GetPixelSizeInBits() const { return 8 * GetPixelSizeInBytes(); }

  bool IsGreyscale() const;
  bool HasAlpha() const;

  static const char* ChannelsToString(Channels channels);
  std::string ChannelsToString() const { return ChannelsToString(channels_); }

  // Layout and depth, "RGBA-Half" for example.
  std::string ToString() const;

  // Any text that names no layout gives kRGBA.
  static Channels StringToChannels(const std::string& name);

  bool operator==(const PixelFormat&) const = default;

 private:
  Channels channels_;
  ChannelDepth depth_;
};

}  // namespace imaging
