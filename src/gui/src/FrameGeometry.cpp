/*
 * Compares the raw bytes of ImGui's draw lists with those of the frame before.
 */
#include "FrameGeometry.h"

#include <imgui.h>

namespace gui {
namespace {

template <class T>
void Append(std::vector<std::byte>& bytes, const ImVector<T>& values) {
  const auto* first = reinterpret_cast<const std::byte*>(values.Data);
  bytes.insert(bytes.end(), first, first + values.size_in_bytes());
}

}  // namespace

bool FrameGeometry::Update(const ImDrawData& frame) {
  // The swap keeps the last frame for comparison and lets the older buffer's memory be reused.
  bytes_.swap(previous_);
  bytes_.clear();
  for (int i = 0; i < frame.CmdListsCount; ++i) {
    const ImDrawList& list = *frame.CmdLists[i];
    Append(bytes_, list.CmdBuffer);
    Append(bytes_, list.IdxBuffer);
    Append(bytes_, list.VtxBuffer);
  }
  return bytes_ != previous_;
}

}  // namespace gui
