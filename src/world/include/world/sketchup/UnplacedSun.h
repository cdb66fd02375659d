#pragma once

namespace world {

// Notice in the context: the stored scene is lit by the host's sun, and the host hasn't placed it so far.
struct UnplacedSketchUpSun {};

}  // namespace world
