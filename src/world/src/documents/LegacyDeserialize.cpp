#include "documents/LegacyDeserialize.h"

namespace world {

bool LegacyDeserialize(const std::string&, const util::Path&, const std::shared_ptr<imaging::AggregateImageCache>&,
                       World&) {
  return false;
}

}  // namespace world
