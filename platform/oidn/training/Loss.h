#pragma once

#include "Node.h"

namespace oidn::training {

// Returns the loss of a denoised picture and sets its gradients. The target may be noisy itself.
float ComputeLoss(Node& denoised, const Node& noisy, const Node& target);

}  // namespace oidn::training
