#pragma once

#include <string>

#include "tools/ToolRegistry.h"

namespace mcp {

ToolRegistry CreateLumentideTools();

// What an agent is told about the tools as a whole when it connects.
std::string GetServerInstructions();

// Each stands in the file of its name.
Tool MakeGetWindowImageTool();
Tool MakeSendUiInputTool();

Tool MakeRenderControlTool();
Tool MakeGetRenderImageTool();
Tool MakeSaveRenderTool();
Tool MakeSetRenderSettingsTool();
Tool MakeSetPostProcessingTool();

Tool MakeGetSceneTool();
Tool MakeGetSelectionTool();
Tool MakePickPointTool();
Tool MakeSetCameraTool();
Tool MakeSetEnvironmentTool();

Tool MakeFindHdrisTool();
Tool MakeFindMaterialsTool();

Tool MakeGetMaterialTool();
Tool MakeSetMaterialTool();

Tool MakeGetLightTool();
Tool MakeSetLightTool();
Tool MakePlaceLightTool();
Tool MakeRemoveLightTool();

Tool MakeGetScattersTool();
Tool MakeSetScatterTool();
Tool MakeRemoveScatterTool();

}  // namespace mcp
