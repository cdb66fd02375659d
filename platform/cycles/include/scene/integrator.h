#pragma once

#include "graph/node.h"

namespace ccl {

// How far light is followed. A limit of N bounces lets N + 1 scatterings count.
class Integrator : public Node {
 public:
  static const NodeType& node_type();
  Integrator() : Node(node_type()) {}

  int max_bounce = 7;
  int max_diffuse_bounce = 7;
  int max_glossy_bounce = 7;
  int max_transmission_bounce = 7;
  int transparent_max_bounce = 7;
  float ao_distance = 0;          // metres, reach of the "ao" pass; 0: unlimited
  float sample_clamp_direct = 0;  // 0: no clamp
  float sample_clamp_indirect = 0;
  float filter_glossy = 0;
  bool caustics_reflective = true;
  bool caustics_refractive = true;

  // Accepted for callers that switch them off: every render runs to its full sample count and isn't denoised here.
  bool use_adaptive_sampling = false;
  bool use_denoise = false;
  int denoiser_type = 0;
};

}  // namespace ccl
