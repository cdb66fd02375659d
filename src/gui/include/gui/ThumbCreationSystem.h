#pragma once

#include <functional>
#include <memory>
#include <string>

#include "imaging/Image.h"
#include "thumbnails/ImGuiTexture.h"
#include "world/systems/ISystem.h"

namespace gui {

// Gives every loaded image a thumbnail (gui::Thumbnail), made in the background.
class ThumbCreationSystem final : public ISystem {
 public:
  using Upload = std::function<std::shared_ptr<const thumbnails::ImGuiTexture>(const std::string& name,
                                                                               const imaging::Image<unsigned char>&)>;

  // By default thumbnails go into the world's ImTextureCache; without one, as in a hidden run, none are made.
  explicit ThumbCreationSystem(Upload upload = {});
  ~ThumbCreationSystem() override;

  void OnInit(world::World& world) override;
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World& world) override;

 private:
  struct State;

  void UploadReadyThumbnails(world::World& world);
  void StartMissingThumbnails(world::World& world);

  Upload upload_;
  std::shared_ptr<State> state_;  // jobs hold it weakly: their results may come too late
};

// The image with at most 512 pixels along a side, as bytes that a screen shows. Null for images that have none. Any
// thread may call it.
std::shared_ptr<const imaging::Image<unsigned char>> MakeThumbnail(const imaging::ImageVariant& image);

}  // namespace gui
