#pragma once

#include <imgui.h>

#include <memory>

#include "cgmath/Size.h"
#include "graphics/Texture.h"
#include "graphics/sokol/Scoped.h"
#include "imaging/ImageLoader.h"

namespace thumbnails {

// A picture on the GPU as Dear ImGui draws it. Whoever lets go of one that this frame may draw gives it to
// ImTextureCache::KeepUntilDrawn.
class ImGuiTexture {
 public:
  // Shows a picture that is on the GPU already.
  ImGuiTexture(std::shared_ptr<const graphics::Texture> texture, cgmath::Size<int> size);

  bool IsValid() const { return view_.IsValid(); }
  ImTextureID GetImTextureId() const;
  const cgmath::Size<int>& GetSize() const { return size_; }

 private:
  std::shared_ptr<const graphics::Texture> texture_;
  graphics::sokol::ScopedView view_;
  std::shared_ptr<const graphics::sokol::ScopedSampler> sampler_;
  cgmath::Size<int> size_;
};

// Null when the GPU refuses the picture. Bytes are shown as they are, in whatever order the channels come.
std::shared_ptr<const ImGuiTexture> LoadImGuiTexture(const imaging::ImageLoader::LoadedImage& image);

// Draws the picture fitted into a framed white box at the cursor.
void DrawThumbnail(const std::shared_ptr<const ImGuiTexture>& texture, const cgmath::Size<float>& box, float rounding);

}  // namespace thumbnails
