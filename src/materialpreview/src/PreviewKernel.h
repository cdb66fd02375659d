#pragma once

#include <stop_token>

#include "materialpreview/PreviewRender.h"
#include "pathtracing/RenderCompletion.h"
#include "world/World.h"

// What the previews of materials and of lights share. Safe on any thread.
namespace materialpreview {

// A world of one's own with what `build` makes, which is called only once in the life of the process.
world::World CopyMasterWorld(world::World (*build)());

struct PreviewResult {
  engine::RenderCompletion completion;
  PreviewImage image;
};

// Path-traces a world with a renderer of its own, then denoises and tone-maps the picture, be it complete or not.
// Blocks meanwhile.
PreviewResult RenderPreviewWorld(world::World& scene, const PreviewRenderOptions& options, std::stop_token stop);

}  // namespace materialpreview
