#pragma once

#include <optional>

#include "util/Path.h"
#include "world/Forward.h"
#include "world/app/Animation.h"

namespace gui {

class ImTwoColumnLayout;

// "Animation Rendering": the form that starts an animation, then its progress, then its summary.
class AnimationDialog {
 public:
  // With the next Draw.
  void Open() { open_requested_ = true; }

  // Called in each frame.
  void Draw(world::World& world);

 private:
  void DrawForm(world::World& world);
  void DrawOutput(ImTwoColumnLayout& layout);
  void DrawReplaceQuestion(world::World& world);
  void Start(world::World& world);

  bool open_requested_ = false;
  // What the form holds. The world gets it only with the start.
  world::SketchUpAnimation animation_;
  world::AnimationSettingsOverrides overrides_;
  bool folder_is_writable_ = false;     // when it was last tried
  std::optional<util::Path> replaced_;  // the first of the files that are there already, while the user is asked
  bool awaits_end_ = false;             // of an animation that nobody has stopped
};

}  // namespace gui
