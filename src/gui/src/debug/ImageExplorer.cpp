/*
 * Shows in three tabs what is held of images: the float and byte image caches, the textures of the
 * materials, and the textures of the interface. Each table is built from the same helpers:
 * BeginTable sets the columns, BeginRow fills the text cells, and DrawThumbnailCell adds a picture
 * in the column after them. World and caches are only read, and nothing is kept between frames.
 */
#include "debug/ImageExplorer.h"

#include <algorithm>
#include <initializer_list>
#include <string>

#include "imaging/ImageCache.h"
#include "style/ImGui.h"
#include "style/Scaled.h"
#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/materials/TextureInputs.h"

namespace gui {
namespace {

// The caller has to call EndTable after true, and must not after false. The number of columns
// follows from the list.
bool BeginTable(const char* name, std::initializer_list<const char*> columns) {
  if (!ImGui::BeginTable(name, static_cast<int>(columns.size()),
                         ImGuiTableFlags_SizingFixedFit | ImGuiTableFlags_Borders))
    return false;
  for (const char* column : columns) ImGui::TableSetupColumn(column);
  ImGui::TableHeadersRow();
  return true;
}

// A row may have fewer cells than the table has columns. The texture tables leave the last one to
// DrawThumbnailCell.
void BeginRow(std::initializer_list<std::string> cells) {
  ImGui::TableNextRow();
  for (const std::string& cell : cells) {
    ImGui::TableNextColumn();
    // A long path would push the thumbnail out of sight.
    ImGui::PushTextWrapPos(ImGui::GetCursorPosX() + Scaled(300));
    ImGui::TextUnformatted(cell.c_str());
    ImGui::PopTextWrapPos();
  }
}

// Scales the longer side to 64 units and keeps the proportions: 128 x 32 gives a factor of 0.5 and
// 64 x 16. Smaller pictures are enlarged. An empty texture returns early, as it would lead to a
// division by zero.
void DrawThumbnailCell(const thumbnails::ImGuiTexture& texture) {
  const auto width = static_cast<float>(texture.GetSize().width);
  const auto height = static_cast<float>(texture.GetSize().height);
  if (width == 0 || height == 0) return;
  const float fit = 64 / std::max(width, height);
  ImGui::TableNextColumn();
  ImGui::Image(texture.GetImTextureId(), Scaled(width * fit, height * fit));
}

template <class Image>
void DrawImageTable(const char* name, const imaging::ImageCache<Image>& cache) {
  if (!ImGui::CollapsingHeader(name, ImGuiTreeNodeFlags_DefaultOpen)) return;
  if (!BeginTable(name, {"#", "Key(Path)", "Width", "Height", "Format"})) return;
  int row = 0;
  cache.ForEach([&](const util::Path& key, const std::shared_ptr<const Image>& image) {
    BeginRow({std::to_string(++row), key.ToString(), std::to_string(image->GetSize().width),
              std::to_string(image->GetSize().height), image->GetPixelFormat().ToString()});
  });
  ImGui::EndTable();
}

// Goes from the texture to its image by UUID, and either may be gone. Without texture data or with
// an image ID of 0 there is no row. If only the image is missing, the row stays with an empty path
// and no thumbnail.
void DrawTextureRow(const world::World& world, const std::string& material_name, util::UUID texture_id) {
  const auto texture = world.GetByUUID(texture_id);
  const auto* data = texture ? texture->TryGet<world::Texture>() : nullptr;
  const util::UUID image_id = data ? GetTextureInputs(*data).image_id : util::UUID(0);
  if (image_id.Value() == 0) return;

  const auto image = world.GetByUUID(image_id);
  const auto* pixels = image ? image->TryGet<world::ImageData>() : nullptr;
  BeginRow({std::to_string(texture_id.Value()), material_name, pixels ? pixels->GetCacheKey().ToString() : ""});
  const auto* thumbnail = image ? image->TryGet<thumbnails::Thumbnail>() : nullptr;
  if (thumbnail && thumbnail->texture) DrawThumbnailCell(*thumbnail->texture);
}

void DrawImageTextures(const world::World& world) {
  if (!ImGui::CollapsingHeader("Image Texture", ImGuiTreeNodeFlags_DefaultOpen)) return;
  if (!BeginTable("Image Textures", {"#", "Material Name", "Path", "Thumb"})) return;
  // Goes by material, so a texture that two materials share is listed under both names.
  for (const auto [id, material] : world.view<const world::Material>().each()) {
    for (const util::UUID texture : material.GetTextureIds())
      DrawTextureRow(world, world.get<world::EntityName>(id).name, texture);
  }
  ImGui::EndTable();
}

void DrawGuiCache(const thumbnails::ImTextureCache& textures) {
  if (!BeginTable("Gui Cache", {"#", "Key", "Thumb"})) return;
  int row = 0;
  textures.ForEach([&](const std::string& name, const thumbnails::ImTextureCache::TexturePtr& texture) {
    BeginRow({std::to_string(++row), name});
    DrawThumbnailCell(*texture);
  });
  ImGui::EndTable();
}

}  // namespace

void DrawImageExplorer(const world::World& world, const imaging::AggregateImageCache& images, bool& open) {
  ImGui::SetNextWindowSize(Scaled(720, 480), ImGuiCond_FirstUseEver);
  // EndTabBar belongs to a tab bar that has begun, while End has to follow Begin whatever it
  // returned.
  if (ImGui::Begin("Image Explorer", &open) && ImGui::BeginTabBar("Tabs")) {
    if (ImGui::BeginTabItem("Image Cache")) {
      DrawImageTable("HDR Images", *images.float_cache);
      DrawImageTable("LDR Images", *images.byte_cache);
      ImGui::EndTabItem();
    }
    if (ImGui::BeginTabItem("Image Textures")) {
      DrawImageTextures(world);
      ImGui::EndTabItem();
    }
    if (ImGui::BeginTabItem("Gui Cache")) {
      // Null when the context holds no such cache. The tab is then empty.
      if (const auto* textures = world.ctx().find<thumbnails::ImTextureCache>()) DrawGuiCache(*textures);
      ImGui::EndTabItem();
    }
    ImGui::EndTabBar();
  }
  ImGui::End();
}

}  // namespace gui
