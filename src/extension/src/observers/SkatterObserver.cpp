/*
 * Takes a Skatter composition as two parallel arrays, a transformation and a material for each
 * copy, and sends it to the renderer as one message. Both must be arrays of the same length and
 * the definition must be readable, or nothing is sent. A copy with a bad transformation is left
 * out while the others still go.
 */
#include <spdlog/spdlog.h>

#include <algorithm>
#include <iterator>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Units.h"
#include "ruby/RubyValues.h"

namespace api {
namespace {

// Nothing, with an error line, for what is no transformation.
std::optional<world::SkatterInstance> ReadCopy(RUBY_VALUE transformation, RUBY_VALUE material_object) {
  const auto numbers = ToNumbers(transformation);
  SUTransformation matrix{};
  if (!numbers) {
    spdlog::error("Invalid transformation: its to_a gives no array of numbers");
    return std::nullopt;
  }
  // The copy below writes as many values as it reads: a longer list would run past matrix.values,
  // and a shorter one would leave zeros at its end.
  if (numbers->size() != std::size(matrix.values)) {
    spdlog::error("Invalid transformation array length: {}, expected 16", numbers->size());
    return std::nullopt;
  }
  std::ranges::copy(*numbers, matrix.values);

  world::SkatterInstance copy{.transform = ToAffine(matrix)};
  // Nil means that the copy has no material of its own. material_id then keeps its default, as it
  // also does for an object that is no material.
  if (IsNil(material_object)) return copy;
  if (const auto material = FromRuby(material_object, SUMaterialFromEntity)) copy.material_id = GetId(*material);
  return copy;
}

}  // namespace

void SuModelManager::OnSkatterCompositionUpdated(const std::string& composition, unsigned long definition_object,
                                                 unsigned long transformations, unsigned long materials) {
  // A script's to_a runs below, and might shut this manager down: only the system is used from here on.
  const auto system = state_->system.lock();
  // The locked pointer keeps the system alive until Send, whatever a script does in the meantime.
  if (!system) return;

  const auto count = GetArrayLength(transformations), material_count = GetArrayLength(materials);
  if (!count || !material_count) {
    return spdlog::error("Skatter composition updated: transformations and materials must be arrays");
  }
  // Element i of one array belongs to element i of the other, so different lengths leave no sure
  // pairing.
  if (*count != *material_count) {
    return spdlog::error("Skatter composition updated: transformations ({}) and materials ({}) array size mismatch",
                         *count, *material_count);
  }
  spdlog::info("Skatter composition updated: {} with {} instances", composition, *count);

  const auto definition = FromRuby(definition_object, SUComponentDefinitionFromEntity);
  if (!definition) return spdlog::error("Invalid component definition passed to OnSkatterCompositionUpdated");

  su::UpdateSkatterCompositionMessage message{composition, GetId(*definition)};
  // This is room for the full count, which the result may fall short of: five transformations, one
  // of them with 12 numbers, give four instances.
  message.instances.reserve(*count);
  for (std::size_t i = 0; i < *count; ++i) {
    if (const auto copy = ReadCopy(GetArrayElement(transformations, i), GetArrayElement(materials, i)))
      message.instances.push_back(*copy);
  }
  system->Send(std::move(message));
}

}  // namespace api
