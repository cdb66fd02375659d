/*
 * Looks up the kName of whichever message an envelope holds.
 */
#include "apisketchup/Messages.h"

namespace su {

const char* MessageEnvelope::GetTypeName() const {
  return std::visit([]<class Type>(const Type&) { return Type::kName; }, message);
}

}  // namespace su
