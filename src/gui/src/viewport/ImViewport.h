#pragma once

#include <memory>

#include "thumbnails/ImGuiTexture.h"
#include "viewport/AssetDropTarget.h"
#include "viewport/ImInfoPickDisplay.h"
#include "viewport/ViewportNotifications.h"
#include "world/Forward.h"
#include "world/rendering/PostProcessingResults.h"

namespace gui {

// The "Render Viewport" window: the render result, what the user picks in it, and how the render goes.
class ImViewport {
 public:
  explicit ImViewport(world::World& world);

  // The caller sets the place and size of the window.
  void Draw();

  // Called in each frame, before any panel is drawn.
  void FinishAssetDrop() { drop_target_.FinishDrop(world_); }

  // Whether there is a picture.
  bool CanSaveResult() const { return result_.output.texture != nullptr; }

 private:
  void UpdateResult();
  void DrawResult();
  void DrawCheckerboard() const;
  void HandlePick();
  void DrawInfoPickPopup();

  world::World& world_;
  world::ToneMappedResult result_;  // of this frame
  std::shared_ptr<const thumbnails::ImGuiTexture> picture_;
  ImInfoPickDisplay info_pick_display_;
  AssetDropTarget drop_target_;
  ViewportNotifications notifications_;
};

}  // namespace gui
