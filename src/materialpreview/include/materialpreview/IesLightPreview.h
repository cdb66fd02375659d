#pragma once

#include <stop_token>
#include <string>

#include "materialpreview/PreviewRender.h"
#include "world/scene/Light.h"

namespace materialpreview {

inline constexpr cgmath::Size<int> kIesLightPreviewSize{196, 196};

// A spot light that is shaped by a profile. The functions below take no other.
bool IsRenderableIesLight(const world::Light& light);

// The same for all lights whose previews look the same.
std::string MakeIesLightPreviewCacheKey(const world::Light& light);

// Renders how the light falls on a wall and a floor, on the calling thread.
PreviewImage RenderIesLightPreviewBlocking(const world::Light& light, const PreviewRenderOptions& options,
                                           std::stop_token stop);

}  // namespace materialpreview
