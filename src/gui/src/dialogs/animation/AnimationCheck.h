#pragma once

#include <optional>
#include <string>

#include "cgmath/Tuple.h"
#include "world/app/Animation.h"
#include "world/sketchup/SketchUpScenes.h"

namespace gui {

// From the least to the most that an animation takes.
inline constexpr cgmath::Tuple2<int> kAnimationFrameRates{1, 120};
inline constexpr cgmath::Tuple2<int> kAnimationSides{100, 16384};  // pixels
inline constexpr cgmath::Tuple2<int> kAnimationSamples{1, 32000};

// Tries it with a new file, which is gone afterwards.
bool CanWriteInto(const util::Path& folder);

// The first of the files that this animation would replace.
std::optional<util::Path> FindExistingFrame(const world::SketchUpAnimation& animation, int total_frames);

// The first reason why this animation can't be rendered, for the user.
std::optional<std::string> CheckAnimation(const world::SketchUpScenes& scenes,
                                          const world::SketchUpAnimation& animation,
                                          const world::AnimationSettingsOverrides& overrides, bool folder_is_writable);

}  // namespace gui
