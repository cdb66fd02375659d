#pragma once

#include "Picture.h"

namespace oidn {

// The sides of pictures for the network are multiples of this.
constexpr int kNetworkStep = 16;

// Denoises a picture whose middle tones lie near 0.2. The fourth component of the pixels means nothing.
Picture RunNetwork(const Picture& noisy);

}  // namespace oidn
