/*
 * Turns decoded pictures into GPU textures that Dear ImGui can show, and draws them fitted into a
 * box. LoadImGuiTexture picks the element type and GPU format from the channel depth, and Upload
 * brings the channels into RGBA order before the texture is made. The ImGuiTexture around it adds
 * the view and the sampler from which GetImTextureId builds the handle for ImGui. A picture that
 * can't be loaded or uploaded ends as a null pointer, so callers check for that before they draw.
 */
#include "thumbnails/ImGuiTexture.h"

#include <algorithm>
#include <array>
#include <limits>
#include <type_traits>

#include "graphics/sokol/Texture.h"
#include "logging/Check.h"
#include "sokol_imgui.h"

namespace thumbnails {
namespace {

using graphics::sokol::ScopedSampler;
using graphics::sokol::ScopedView;
using imaging::PixelFormat;

// One for all textures, as long as there are any.
std::shared_ptr<const ScopedSampler> GetSharedSampler() {
  // Holds no ownership: the textures do, through their sampler_. When the last of them goes, the
  // sampler goes too, and the next texture makes a new one.
  static std::weak_ptr<const ScopedSampler> shared;
  std::shared_ptr<const ScopedSampler> sampler = shared.lock();
  if (sampler) return sampler;

  sampler = std::make_shared<const ScopedSampler>(sg_make_sampler({.min_filter = SG_FILTER_LINEAR,
                                                                   .mag_filter = SG_FILTER_LINEAR,
                                                                   .mipmap_filter = SG_FILTER_LINEAR,
                                                                   .wrap_u = SG_WRAP_CLAMP_TO_EDGE,
                                                                   .wrap_v = SG_WRAP_CLAMP_TO_EDGE,
                                                                   .label = "imgui_default_sampler"}));
  CHECK(sampler->IsValid(), "Failed to create default sampler for ImGui textures.");
  shared = sampler;
  return sampler;
}

// For each of red, green, blue and alpha the channel of the source it comes from, or kOpaque.
constexpr int kOpaque = -1;
// The index in the result is the target channel, the value the source channel. For kABGR red comes
// from 3 and alpha from 0; for kAY the grey value in 1 serves red, green and blue.
std::array<int, 4> GetSourceChannels(PixelFormat::Channels channels) {
  switch (channels) {
    case PixelFormat::Channels::kABGR:
      return {3, 2, 1, 0};
    case PixelFormat::Channels::kAY:
      return {1, 1, 1, 0};
    case PixelFormat::Channels::kBGR:
      return {2, 1, 0, kOpaque};
    case PixelFormat::Channels::kBGRA:
      return {2, 1, 0, 3};
    case PixelFormat::Channels::kRGB:
      return {0, 1, 2, kOpaque};
    case PixelFormat::Channels::kRGBA:
      return {0, 1, 2, 3};
    case PixelFormat::Channels::kY:
      return {0, 0, 0, kOpaque};
    case PixelFormat::Channels::kYA:
      return {0, 0, 0, 1};
  }
  CHECK(false, "Invalid format: {}", static_cast<int>(channels));
  return {};
}

template <class T>
std::vector<T> ToRgba(const T* source, size_t pixel_count, const PixelFormat& format) {
  // Full opacity in the units of T: 255 for bytes, 1 for floats.
  constexpr T kFull = std::is_floating_point_v<T> ? T{1} : std::numeric_limits<T>::max();
  const std::array<int, 4> channels = GetSourceChannels(format.GetChannels());
  // Elements from one source pixel to the next. In BGR the step is 3, so pixel 2 starts at element
  // 6 and its red is element 8. Rows must follow each other without padding, as pixels are simply
  // counted through.
  const size_t step = format.GetNumChannels();
  std::vector<T> rgba(pixel_count * 4);
  for (size_t c = 0; c < 4; ++c) {
    for (size_t i = 0; i < pixel_count; ++i) {
      rgba[i * 4 + c] = channels[c] == kOpaque ? kFull : source[i * step + static_cast<size_t>(channels[c])];
    }
  }
  return rgba;
}

template <class T>
std::shared_ptr<const ImGuiTexture> Upload(const imaging::ImageLoader::LoadedImage& image, sg_pixel_format format) {
  const auto* source = reinterpret_cast<const T*>(image.pixels->data());
  const size_t pixel_count = static_cast<size_t>(image.size.width) * static_cast<size_t>(image.size.height);
  // Declared outside the branch because `source` may point into it until MakeTexture has read the
  // pixels. RGBA pictures skip the conversion and are read straight from the image.
  std::vector<T> converted;
  if (image.format.GetChannels() != PixelFormat::Channels::kRGBA) {
    converted = ToRgba(source, pixel_count, image.format);
    source = converted.data();
  }

  auto texture = std::make_shared<const ImGuiTexture>(
      graphics::sokol::MakeTexture({.usage = {.immutable = true},
                                    .width = image.size.width,
                                    .height = image.size.height,
                                    .pixel_format = format,
                                    .data = {.mip_levels = {{source, pixel_count * 4 * sizeof(T)}}},
                                    .label = "imgui_texture"}),
      image.size);
  // An object whose GPU resources failed is dropped here, so callers need to test only the
  // pointer.
  return texture->IsValid() ? texture : nullptr;
}

}  // namespace

ImGuiTexture::ImGuiTexture(std::shared_ptr<const graphics::Texture> texture, cgmath::Size<int> size)
    : texture_(std::move(texture)), size_(size) {
  // Without a valid image there is nothing to make a view of; view_ and sampler_ then keep their
  // default state.
  if (!texture_ || !texture_->IsValid()) return;
  view_ = ScopedView(sg_make_view({.texture = {graphics::sokol::GetSokolImage(*texture_)}, .label = "imgui_texture"}));
  sampler_ = GetSharedSampler();
}

ImTextureID ImGuiTexture::GetImTextureId() const {
  return IsValid() ? simgui_imtextureid_with_sampler(view_.Get(), sampler_->Get()) : nullptr;
}

std::shared_ptr<const ImGuiTexture> LoadImGuiTexture(const imaging::ImageLoader::LoadedImage& image) {
  if (!image.error.empty() || !image.pixels) return nullptr;
  switch (image.format.GetChannelDepth()) {
    case PixelFormat::ChannelDepth::kByte:
      return Upload<std::uint8_t>(image, SG_PIXELFORMAT_RGBA8);
    case PixelFormat::ChannelDepth::kFloat:
      return Upload<float>(image, SG_PIXELFORMAT_RGBA32F);
    case PixelFormat::ChannelDepth::kHalf:  // the loader yields none
      break;
  }
  return nullptr;
}

// `texture` must not be null. The longer side of the picture fills the box: 400 by 200 in a box of
// 100 by 100 is drawn as 100 by 50, 25 below the top. The child's name is fixed, so several
// thumbnails in one window need an ID pushed around each.
void DrawThumbnail(const std::shared_ptr<const ImGuiTexture>& texture, const cgmath::Size<float>& box, float rounding) {
  const float width = static_cast<float>(texture->GetSize().width);
  const float height = static_cast<float>(texture->GetSize().height);
  const ImVec2 drawn =
      width >= height ? ImVec2(box.width, box.width * height / width) : ImVec2(box.height * width / height, box.height);

  // White shows beside the picture and through its transparent parts.
  ImGui::PushStyleColor(ImGuiCol_ChildBg, IM_COL32_WHITE);
  ImGui::PushStyleVar(ImGuiStyleVar_ChildRounding, rounding);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
  if (ImGui::BeginChild("Thumbnail", {box.width, box.height}, true,
                        ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse)) {
    // Centres the picture; a side longer than the box starts at 0 and is clipped by the child.
    ImGui::SetCursorPos({std::max(0.0f, (box.width - drawn.x) / 2), std::max(0.0f, (box.height - drawn.y) / 2)});
    ImGui::Image(texture->GetImTextureId(), drawn);
  }
  // ImGui wants EndChild even when BeginChild returned false, so it stands outside the branch. The
  // pops match the two style variables and one colour pushed above.
  ImGui::EndChild();
  ImGui::PopStyleVar(2);
  ImGui::PopStyleColor();
}

}  // namespace thumbnails
