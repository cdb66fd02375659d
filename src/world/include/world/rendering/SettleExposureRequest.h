#pragma once

namespace world {

// Context value: somebody is about to take the picture, so auto exposure is to arrive instead of easing in. It stays
// until the frame that is shown has been measured and the exposure is that of the measurement.
struct SettleExposureRequest {};

}  // namespace world
