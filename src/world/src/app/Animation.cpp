/*
 * Builds the path of a frame's image: prefix "shot" and frame 7 give "shot_0007.png".
 */
#include "world/app/Animation.h"

#include <fmt/format.h>

namespace world {

util::Path GetFramePath(const SketchUpAnimation& animation, int frame_number) {
  return animation.output_directory / fmt::format("{}_{:04d}.png", animation.filename_prefix, frame_number);
}

}  // namespace world
