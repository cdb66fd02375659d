#pragma once

#include <string>
#include <vector>

#include "util/types.h"

namespace ccl {

// The intensity that a luminaire sends into each direction, read from the text of an IES file (LM-63, 1986 to 2002).
class IESFile {
 public:
  // False if the text isn't a complete photometric file. Any text is safe.
  bool load(const std::string& ies);

  // For light that leaves in this direction. The beam's axis is -z, horizontal angles run from -y over -x to +y and +x.
  // Scaled so that a light of strength 1 shines with the listed candela / 177.83 watts per steradian.
  float evaluate(float3 direction) const;

  // The cone that holds all that is bright, for who chooses among lamps.
  struct Beam {
    float3 axis{0, 0, -1};
    float cos_spread = -1;  // of the angle between the axis and the cone's edge
    float3 brightest{0, 0, -1};
    float inside = 0, outside = 0;  // mean intensities, as those of evaluate
  };
  const Beam& beam() const { return beam_; }

 private:
  enum class Photometry { kTypeC = 1, kTypeB = 2, kTypeA = 3 };

  // The opposite of what evaluate begins with.
  float3 direction_of(float vertical, float horizontal) const;
  Beam measure_beam() const;

  Photometry photometry_ = Photometry::kTypeC;
  std::vector<float> vertical_;    // degrees, ascending
  std::vector<float> horizontal_;  // degrees, ascending
  std::vector<float> intensity_;   // for each horizontal angle all vertical ones
  Beam beam_;
};

}  // namespace ccl
