#pragma once

#include "documents/legacy/LegacyConversion.h"
#include "scenegraph/Node.h"
#include "world/rendering/PostProcessing.h"
#include "world/rendering/RenderMethod.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"

// The settings and the lights of an old scene. Numbers are taken over as they stand, whatever unit they were shown in.
namespace world {

// The resolution was the render method's, which may be null.
Camera ConvertLegacyCamera(const scenegraph::Node& node, const scenegraph::Node* render_method);
EnvironmentData ConvertLegacyEnvironment(const scenegraph::Node& node, LegacyConversion& conversion);
RenderMethodData ConvertLegacyRenderMethod(const scenegraph::Node& node);
ToneMappingData ConvertLegacyToneMapping(const scenegraph::Node& node);
// Throws for a node that is no light.
Light ConvertLegacyLight(const scenegraph::Node& node);

}  // namespace world
