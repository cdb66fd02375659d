#include "imaging/ImageLoader.h"

#include <OpenImageIO/filesystem.h>
#include <OpenImageIO/imageio.h>
#include <OpenImageIO/sysutil.h>
#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <array>
#include <new>
#include <utility>

#include "EncodeImage.h"
#include "logging/Check.h"
#include "util/Text.h"

namespace imaging {
namespace {

using LoadedImage = ImageLoader::LoadedImage;

struct ReadOptions {
  bool force_float = false;
  bool expand_to_rgba = false;
  bool header_only = false;              // leaves the pixels out
  std::optional<int> largest_side = {};  // in pixels; larger images are refused
};

LoadedImage Failure(std::string error) {
  LoadedImage result;
  result.error = std::move(error);
  return result;
}

// The channel with the name, also when it stands behind a layer's ("diffuse.R" for "r"); -1 if there is none.
int FindChannel(const std::vector<std::string>& names, const std::string& wanted) {
  const auto matches = [&](const std::string& name) {
    const std::string lower = util::ToLowerCase(name);
    return lower == wanted || lower.ends_with("." + wanted);
  };
  const auto found = std::ranges::find_if(names, matches);
  return found != names.end() ? static_cast<int>(found - names.begin()) : -1;
}

// Which channels of the file become red, green, blue and alpha; -1 stands for an alpha of 1.
std::array<int, 4> ChooseRgbaChannels(const OIIO::ImageSpec& spec) {
  if (spec.nchannels == 4) return {0, 1, 2, 3};

  const auto find = [&](const char* name, int otherwise) {
    const int channel = FindChannel(spec.channelnames, name);
    return channel >= 0 && channel < spec.nchannels ? channel : otherwise;
  };
  const int red = find("r", 0);
  return {red, find("g", spec.nchannels < 2 ? red : 1), find("b", spec.nchannels < 3 ? red : 2), find("a", -1)};
}

// Reads the chosen channels of the file into four interleaved ones. Neighbours in the file are read in one go.
bool ReadAsRgba(OIIO::ImageInput& input, const std::array<int, 4>& channels, std::span<float> rgba) {
  constexpr OIIO::stride_t kPixelStride = 4 * sizeof(float);
  for (int first = 0; first < 4;) {
    int last = first + 1;
    if (channels[first] < 0) {
      for (std::size_t i = first; i < rgba.size(); i += 4) rgba[i] = 1;
    } else {
      while (last < 4 && channels[last] == channels[last - 1] + 1) ++last;
      if (!input.read_image(0, 0, channels[first], channels[first] + last - first, OIIO::TypeFloat, rgba.data() + first,
                            kPixelStride)) {
        return false;
      }
    }
    first = last;
  }
  return true;
}

PixelFormat::Channels LayoutOf(int num_channels) {
  switch (num_channels) {
    case 1:
      return PixelFormat::Channels::kY;
    case 2:
      return PixelFormat::Channels::kYA;
    case 3:
      return PixelFormat::Channels::kRGB;
    case 4:
      return PixelFormat::Channels::kRGBA;
  }
  CheckFailed("num_channels", __FILE__, __LINE__, "Unexpected number of channels: {}", num_channels);
}

std::string LibraryErrorOr(std::string otherwise) {
  std::string error = OIIO::geterror();
  return error.empty() ? std::move(otherwise) : std::move(error);
}

// A few bytes of header can promise any size. What wouldn't fit beside the rest of the program is refused, and so is a
// large picture from a file so small that no format could have packed it.
std::uint64_t LargestImage(std::uint64_t encoded_size) {
  constexpr std::uint64_t kAlwaysPlausible = std::uint64_t{1} << 30, kBestRatio = 10'000;
  const std::uint64_t memory = OIIO::Sysutil::physical_memory() / 2;
  return encoded_size < memory / kBestRatio ? std::min(memory, std::max(kAlwaysPlausible, encoded_size * kBestRatio))
                                            : memory;
}

struct Source {
  std::string name;
  std::uint64_t size = 0;                      // bytes
  OIIO::Filesystem::IOProxy* bytes = nullptr;  // without them, the name is a file's
};

// Colours come as the file has them. Left to itself, the library would multiply them by alpha.
std::unique_ptr<OIIO::ImageInput> Open(const Source& source) {
  // Its threads for TIFF files would go on with memory that is gone when a file ends too early.
  [[maybe_unused]] static const bool has_one_thread = OIIO::attribute("tiff:multithread", 0);

  // What follows a "?" would count as options. Without a file, only the extension of the name matters.
  std::string name = source.name;
  std::ranges::replace(name, '?', '_');

  auto input = OIIO::ImageInput::open(name, nullptr, source.bytes);
  if (!input || input->spec().alpha_channel < 0) return input;

  // In a second step, since the search for the format loses bytes in memory when it is given a configuration.
  OIIO::ImageSpec config, spec;
  config.attribute(kHasStraightAlpha, 1);
  input->close();
  if (source.bytes) {
    source.bytes->seek(0);
    input->set_ioproxy(source.bytes);
  }
  return input->open(name, spec, config) ? std::move(input) : nullptr;
}

LoadedImage Read(OIIO::ImageInput& input, const Source& source, ReadOptions options) {
  const OIIO::ImageSpec spec = input.spec();
  if (spec.width < 1 || spec.height < 1) {
    return Failure(fmt::format("Image '{}' reported invalid dimensions ({}x{})", source.name, spec.width, spec.height));
  }
  if (options.largest_side && std::max(spec.width, spec.height) > *options.largest_side) {
    return Failure(fmt::format("Image '{}' has more than {} pixels a side ({}x{})", source.name, *options.largest_side,
                               spec.width, spec.height));
  }
  // The library would write all layers of a volume, one behind the other.
  if (spec.depth > 1) return Failure(fmt::format("Image '{}' is a volume of {} layers", source.name, spec.depth));
  if (spec.nchannels < 1) return Failure(fmt::format("Image '{}' does not contain any channels", source.name));

  const bool is_float = options.force_float || spec.format.is_floating_point();
  const bool expand = is_float && options.expand_to_rgba;
  if (spec.nchannels > 4 && !expand) {
    return Failure(fmt::format("Image '{}' has unsupported channel count ({})", source.name, spec.nchannels));
  }

  const int num_channels = expand ? 4 : spec.nchannels;
  LoadedImage result;
  result.format = PixelFormat(LayoutOf(num_channels),
                              is_float ? PixelFormat::ChannelDepth::kFloat : PixelFormat::ChannelDepth::kByte);
  result.size = {spec.width, spec.height};
  result.stride = result.format.GetPixelSizeInBytes() * static_cast<std::uint64_t>(spec.width);
  if (result.stride > LargestImage(source.size) / static_cast<std::uint64_t>(spec.height)) {
    return Failure(fmt::format("Image '{}' is too large to load ({}x{})", source.name, spec.width, spec.height));
  }
  result.size_in_bytes = result.stride * static_cast<std::uint64_t>(spec.height);
  if (options.header_only) return result;
  result.pixels = std::make_shared<std::vector<std::uint8_t>>(result.size_in_bytes);

  const std::span<std::uint8_t> bytes(*result.pixels);
  const std::span floats(reinterpret_cast<float*>(bytes.data()), is_float ? bytes.size() / sizeof(float) : 0);
  const bool was_read =
      expand ? ReadAsRgba(input, ChooseRgbaChannels(spec), floats)
             : input.read_image(0, 0, 0, spec.nchannels, is_float ? OIIO::TypeFloat : OIIO::TypeUInt8, bytes.data());
  if (!was_read) {
    const std::string error = input.geterror();
    return Failure(!error.empty() ? error : LibraryErrorOr(fmt::format("Failed to read '{}'", source.name)));
  }

  if (const std::string color_space = spec.get_string_attribute("oiio:ColorSpace"); !color_space.empty()) {
    result.color_space = color_space;
  }
  return result;
}

LoadedImage Load(const Source& source, ReadOptions options) {
  try {
    const auto input = Open(source);
    if (!input) return Failure(LibraryErrorOr(fmt::format("OpenImageIO failed to open '{}'", source.name)));
    return Read(*input, source, options);
  } catch (const std::bad_alloc&) {
    return Failure(fmt::format("Image '{}' is too large to load", source.name));
  }
}

LoadedImage LoadFromMemory(std::span<const std::uint8_t> bytes, std::string name, ReadOptions options) {
  OIIO::Filesystem::IOMemReader reader(const_cast<std::uint8_t*>(bytes.data()), bytes.size());
  return Load({std::move(name), bytes.size(), &reader}, options);
}

LoadedImage LoadFromDisk(const util::Path& path, ReadOptions options) {
  const std::optional<FileStamp> stamp = FileStamp::Of(path);
  if (!stamp) return Failure(fmt::format("Image '{}' does not exist", path));

  const std::string& name = path.ToString();
  if (name.find('?') == name.npos) return Load({name, stamp->size}, options);

  // The library can't open a file of such a name.
  if (stamp->size > LargestImage(stamp->size)) return Failure(fmt::format("Image '{}' is too large to load", path));
  std::vector<std::uint8_t> bytes(stamp->size);
  bytes.resize(OIIO::Filesystem::read_bytes(name, bytes.data(), bytes.size()));
  return LoadFromMemory(bytes, name, options);
}

template <typename T>
std::shared_ptr<const Image<T>> MakeImage(const LoadedImage& loaded) {
  return std::make_shared<const Image<T>>(loaded.pixels, loaded.size, loaded.stride, loaded.format.GetChannels(),
                                          loaded.color_space);
}

}  // namespace

ImageLoader::ImageLoader(std::shared_ptr<AggregateImageCache> image_cache) : image_cache_(std::move(image_cache)) {
  CHECK(image_cache_ != nullptr, "An image loader needs a cache.");
}

bool ImageLoader::IsExr(const util::Path& path) { return util::GetLowerCaseExtension(path) == ".exr"; }

bool ImageLoader::IsHdr(const util::Path& path) {
  const std::string extension = util::GetLowerCaseExtension(path);
  return extension == ".hdr" || extension == ".pic" || extension == ".pfm" || extension == ".rgbe";
}

LoadedImage ImageLoader::LoadLdrFromDisk(const util::Path& path, std::optional<int> largest_side) const {
  return LoadFromDisk(path, {.largest_side = largest_side});
}

LoadedImage ImageLoader::LoadHdrFromDisk(const util::Path& path) const {
  spdlog::info("Loading HDR image from disk: {}", path);
  return LoadFromDisk(path, {.force_float = true});
}

LoadedImage ImageLoader::LoadExrFromDisk(const util::Path& path) const {
  return LoadFromDisk(path, {.force_float = true, .expand_to_rgba = true});
}

LoadedImage ImageLoader::LoadLdrFromMemory(std::span<const std::uint8_t> bytes, std::string_view name) const {
  if (bytes.empty()) return Failure("Image memory buffer is empty");

  return LoadFromMemory(bytes, name.empty() ? "memory_buffer" : std::string(name), {});
}

ImageVariant ImageLoader::LoadFromCacheOrDisk(const util::Path& path) const {
  AggregateImageCache& cache = *image_cache_;
  if (!cache.HasFileChanged(path)) {
    if (auto image = cache.float_cache->Get(path)) return image;
    if (auto image = cache.byte_cache->Get(path)) return image;
  }

  // Taken before reading: a file that is written meanwhile counts as changed the next time.
  const std::optional<FileStamp> stamp = FileStamp::Of(path);
  if (!stamp) return std::monostate();

  // Extensions lie now and then, so each way of reading has another one to fall back to.
  LoadedImage loaded = IsExr(path)   ? LoadExrFromDisk(path)
                       : IsHdr(path) ? LoadHdrFromDisk(path)
                                     : LoadLdrFromDisk(path);
  if (!loaded.error.empty()) {
    loaded = IsExr(path) || IsHdr(path) ? LoadLdrFromDisk(path) : LoadExrFromDisk(path);
  }

  ImageVariant image = ToImage(loaded);
  if (std::holds_alternative<std::monostate>(image)) return image;
  cache.Put(path, image);
  cache.RememberFile(path, *stamp);
  return image;
}

bool ImageLoader::CanLoad(const util::Path& path) const {
  const bool is_cached = !std::holds_alternative<std::monostate>(image_cache_->Get(path));
  if (is_cached && !image_cache_->HasFileChanged(path)) return true;

  // What one way of reading refuses, a picture of many channels for example, the other may take.
  const auto opens = [&](ReadOptions options) { return LoadFromDisk(path, options).error.empty(); };
  return opens({.header_only = true}) || opens({.force_float = true, .expand_to_rgba = true, .header_only = true});
}

ImageVariant ToImage(const ImageLoader::LoadedImage& loaded) {
  if (!loaded.error.empty() || !loaded.pixels) return std::monostate();
  if (loaded.format.GetChannelDepth() == PixelFormat::ChannelDepth::kFloat) return MakeImage<float>(loaded);
  return MakeImage<unsigned char>(loaded);
}

}  // namespace imaging
