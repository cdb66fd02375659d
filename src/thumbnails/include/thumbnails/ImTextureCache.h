#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "imaging/Image.h"
#include "imaging/ImageLoader.h"
#include "thumbnails/ImGuiTexture.h"
#include "util/Path.h"

namespace thumbnails {

// Context value (a reference): the pictures that panels draw and that belong to no entity, by name. Every function that
// adds one replaces what had its name, and returns null when that fails; then the old picture stays.
class ImTextureCache {
 public:
  using TexturePtr = std::shared_ptr<const ImGuiTexture>;

  TexturePtr AddFromLoadedImage(const std::string& name, const imaging::ImageLoader::LoadedImage& image);
  TexturePtr AddFromImage(const std::string& name, const imaging::Image<unsigned char>& image);
  // For one of very many, which its user makes again when it is gone: those that weren't asked for longest make room.
  TexturePtr AddReplaceable(const std::string& name, const imaging::ImageLoader::LoadedImage& image);
  // The name is the resource's path.
  TexturePtr AddFromResource(const std::string& resource_path);
  TexturePtr AddFromDisk(const std::string& name, const util::Path& path);

  // Null when there is none.
  TexturePtr GetImage(const std::string& name) const;
  // Added when it is first asked for.
  TexturePtr GetResource(const std::string& resource_path);
  // A resource as a white square of this many pixels, whose shape is its alpha. Made when it is first asked for.
  TexturePtr GetIcon(const std::string& resource_path, int size);

  // In the order of the names.
  void ForEach(const std::function<void(const std::string& name, const TexturePtr& texture)>& visit) const;
  void Erase(const std::string& name);

  // A texture that is replaced while a frame is built may be in what that frame draws at its end. This keeps it until
  // the next frame begins.
  void KeepUntilDrawn(TexturePtr texture);
  void BeginFrame();

 private:
  struct Picture {
    TexturePtr texture;
    bool is_replaceable = false;
    mutable std::uint64_t last_frame = 0;  // in which it was asked for
  };

  void DropReplaceable();

  std::map<std::string, Picture> pictures_;
  std::vector<TexturePtr> retired_;
  std::uint64_t frame_ = 0;
};

}  // namespace thumbnails
