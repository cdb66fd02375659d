/*
 * Compares the inputs recorded in the sources with the scatter's current ones, both in order, and
 * drops the records that no longer match.
 */
#include "RemovedInputs.h"

#include <cstddef>
#include <vector>

namespace scatter {
namespace {

// Its weight may have changed meanwhile.
bool IsSameInput(const world::ScatterInput& a, const world::ScatterInput& b) {
  return a.role == b.role && a.ref == b.ref && a.material == b.material;
}

template <class Source>
void RemoveSourcesOf(std::size_t input_index, std::vector<Source>& sources) {
  std::erase_if(sources, [&](const Source& source) { return source.input_index == input_index; });
  // Later inputs move down one place, so the indices that point at them must follow.
  for (Source& source : sources) {
    if (source.input_index > input_index) --source.input_index;
  }
}

}  // namespace

void ForgetRemovedInputs(const world::Scatter& scatter, world::ScatterSources& sources) {
  for (std::size_t i = 0; sources.inputs.size() > scatter.inputs.size();) {
    // With inputs A, C and records A, B, C, A matches, B is erased at i = 1, and the equal sizes
    // end the loop. i stays put after an erase, because the next record has moved there.
    if (i < scatter.inputs.size() && IsSameInput(scatter.inputs[i], sources.inputs[i])) {
      ++i;
      continue;
    }
    sources.inputs.erase(sources.inputs.begin() + i);
    if (i < sources.resolved.size()) sources.resolved.erase(sources.resolved.begin() + i);
    RemoveSourcesOf(i, sources.surfaces);
    RemoveSourcesOf(i, sources.objects);
    // OnUpdate compares this number with the cached one, so the surface is rebuilt.
    ++sources.version;
  }
}

}  // namespace scatter
