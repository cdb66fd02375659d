#pragma once

#include "config/HostAppDescriptor.h"
#include "thumbnails/ImTextureCache.h"

namespace gui {

// Does nothing while a popup is open.
void OpenAboutDialog();

// The version, the machine and the libraries that the product holds. Called in each frame; `host` is null without one.
void DrawAboutDialog(thumbnails::ImTextureCache& textures, const config::HostAppDescriptor* host);

}  // namespace gui
