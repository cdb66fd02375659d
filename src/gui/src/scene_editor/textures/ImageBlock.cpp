/*
 * Draws an image entity, either as a full block with thumbnail, path, actions and pixel facts, or
 * as a single path field. It changes nothing itself: button presses go back through the caller's
 * flags. What is shown depends on two variants in ImageData, the source for the actions and the
 * pixels for the description.
 */
#include "scene_editor/textures/ImageBlock.h"

#include <fmt/format.h>

#include "main_window/PanelRequests.h"
#include "style/Scaled.h"
#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "widgets/Buttons.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/SceneEditorLayout.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/images/ImageData.h"

namespace gui {
namespace {

// get_if gives null for a source of another kind, which then counts as not embedded.
bool IsEmbeddedInModel(const world::ImageData& image) {
  const auto* embedded = std::get_if<world::EmbeddedImageRef>(&image.source);
  return embedded && (embedded->source == world::ImageSource::kSketchUp ||
                      embedded->source == world::ImageSource::kSketchUpColorized);
}

void DrawEmbeddedMark(world::World& world) {
  const auto icon =
      world.ctx().get<thumbnails::ImTextureCache>().GetResource("resources/icons/sketchup_icon_32x32.png");
  if (!icon) return;
  ImGui::Image(icon->GetImTextureId(), Scaled(16, 16));
  SetTooltipIfAny("This image is embedded in the SketchUp file (*.skp).");
}

void DescribePixels(std::monostate) { DrawWrappedText("Failed to load image.", colors::kError); }

template <class T>
void DescribePixels(const std::shared_ptr<const imaging::Image<T>>& image) {
  // Anything that is neither float nor unsigned char is labelled "Half", so a new pixel type needs
  // its own case here.
  const char* depth = std::is_same_v<T, float> ? "Float" : std::is_same_v<T, unsigned char> ? "Byte" : "Half";
  DrawWrappedText(fmt::format("W: {} px H: {} px {}\nChannels: {}", image->GetSize().width, image->GetSize().height,
                              depth, image->GetPixelFormat().ChannelsToString()),
                  colors::kSecondaryText);
}

}  // namespace

void DrawImage(world::World& world, world::Entity image, bool& reload, bool& new_image) {
  const auto& data = image.Get<world::ImageData>();
  const auto* thumbnail = image.TryGet<thumbnails::Thumbnail>();
  if (thumbnail && thumbnail->texture) {
    DrawThumbnail(thumbnail->texture, {Scaled(96), Scaled(96)}, 0);
    SameLineIfFits(Scaled(150));
  }

  // The group makes path, buttons and description one item, so all of them stay to the right of
  // the thumbnail when it fits.
  ImGui::BeginGroup();
  ImGui::SetNextItemWidth(-FLT_MIN);
  DrawImagePathField(data.GetCacheKey());
  if (IsEmbeddedInModel(data)) {
    DrawEmbeddedMark(world);
  } else {
    // The |= keeps a flag that the caller has already set. Embedded images get neither button, so
    // both flags stay untouched for them.
    new_image |= DrawButton("New", "Opens a new image from disk.");
    ImGui::SameLine();
    reload |= DrawButton("Reload", "Reloads the existing image from disk.");
  }
  // Images without pixels hold std::monostate, which picks the error overload.
  std::visit([](const auto& pixels) { DescribePixels(pixels); }, data.image);
  ImGui::EndGroup();

  if (!world.ctx().contains<ShowEntityDebugInfo>()) return;
  SceneEditorLayout layout;
  layout.AddHeader("Debug Info");
  layout.AddCopyableId("Entity UUID", image.Get<util::UUID>());
}

void DrawCompactImage(world::ConstEntity image) {
  const auto& data = image.Get<world::ImageData>();
  DrawImagePathField(data.GetCacheKey(), std::holds_alternative<std::monostate>(data.image));
}

}  // namespace gui
