/*
 * Keeps the one Application that all simulated calls share, and the helpers that need no template.
 */
#include "Call.h"

namespace sketchup {

Application& GetApplication() {
  static Application application;
  return application;
}

Fault BeginCall(const char* name) {
  const Application& application = GetApplication();
  // Runs before the lookup, so a listener can still set the fault for this very call.
  if (application.on_call) application.on_call(name);
  const auto found = application.faults.find(std::string_view(name));
  return found == application.faults.end() ? Fault{} : found->second;
}

Objects Select(const Object& object, std::string_view name, Filter filter) {
  Objects selected;
  std::ranges::copy_if(object.GetOrEmpty<Objects>(name), std::back_inserter(selected),
                       [&](const Object* item) { return !filter || filter(*item); });
  return selected;
}

}  // namespace sketchup
