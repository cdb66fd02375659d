#pragma once

#include <vector>

#include "scenegraph/NodeInfo.h"

// The node types of the format, by kind.
namespace scenegraph {

std::vector<NodeInfo> MakeCameraNodeInfos();
std::vector<NodeInfo> MakeGeometryNodeInfos();
std::vector<NodeInfo> MakeLightNodeInfos();
std::vector<NodeInfo> MakeMaterialNodeInfos();
std::vector<NodeInfo> MakeRenderNodeInfos();
std::vector<NodeInfo> MakeTextureNodeInfos();
std::vector<NodeInfo> MakeTransformNodeInfos();
std::vector<NodeInfo> MakeValueNodeInfos();

}  // namespace scenegraph
