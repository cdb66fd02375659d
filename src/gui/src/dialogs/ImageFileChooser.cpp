/*
 * Connects an entity's request for an image file with the open dialog and puts the chosen path on
 * that entity as an ImageLoadRequest. The target's UUID is kept while the dialog is open, and no
 * other request is taken up until then. Textures go first, then images, then the environment.
 */
#include "dialogs/ImageFileChooser.h"

#include <utility>

#include "dialogs/FileDialogs.h"
#include "main_window/PanelRequests.h"
#include "world/World.h"
#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"
#include "world/materials/Texture.h"
#include "world/scene/Environment.h"

namespace gui {
namespace {

template <class Component>
std::optional<util::UUID> FindRequest(const world::World& world) {
  const auto view = world.view<const Component, const RequestImageOpenDialog>();
  const auto first = view.begin();
  if (first == view.end()) return std::nullopt;
  return world.get<util::UUID>(*first);
}

}  // namespace

void ImageFileChooser::Update(world::World& world) {
  if (!target_) {
    target_ = FindRequest<world::Texture>(world);
    if (!target_) target_ = FindRequest<world::ImageData>(world);
    if (!target_) target_ = FindRequest<world::EnvironmentData>(world);
    if (!target_) return;
    OpenDialog(DialogType::kOpenImage);
  }
  // There is one dialog at a time, so what else is asked for is dropped.
  world.clear<RequestImageOpenDialog>();

  const DialogResult result = DrawDialog(DialogType::kOpenImage);
  if (result.state == DialogState::kPending) return;
  // Looked up only now, as the entity may have gone meanwhile. kBusy gets here too, when another
  // dialog was in the way, and drops the request.
  const std::optional<world::Entity> target = world.GetByUUID(*std::exchange(target_, std::nullopt));
  if (result.state == DialogState::kOk && target) {
    target->EmplaceOrReplace<world::ImageLoadRequest>(result.paths.front());
  }
}

}  // namespace gui
