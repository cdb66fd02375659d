#pragma once

#include "Picture.h"

namespace oidn {

// The sides of pictures for the network are multiples of this.
constexpr int kNetworkStep = 16;

// A kernel-predicting network (Bako et al., 2017; on several scales, Vogels et al., 2018). Denoises a picture whose
// middle tones lie near 0.2. The fourth component of the pixels means nothing.
Picture RunNetwork(const Picture& noisy);

}  // namespace oidn
