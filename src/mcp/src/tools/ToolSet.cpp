/*
 * Builds the registry from one factory function per tool and holds the introduction that agents
 * get to the tools as a whole. The order of the factories is the order in which ListToJson shows
 * the tools.
 */
#include "tools/ToolSet.h"

namespace mcp {

ToolRegistry CreateLumentideTools() {
  ToolRegistry registry;
  // The loop variable can be auto because the factories share one signature, no parameters and a
  // Tool as result. One that differs doesn't compile in this list.
  for (const auto make :
       {MakeGetWindowImageTool, MakeSendUiInputTool,       MakeGetSceneTool,       MakeRenderControlTool,
        MakeGetRenderImageTool, MakeSetPostProcessingTool, MakeSetEnvironmentTool, MakeFindHdrisTool,
        MakeGetMaterialTool,    MakeSetMaterialTool,       MakeFindMaterialsTool,  MakeGetLightTool,
        MakeSetLightTool,       MakePlaceLightTool,        MakeRemoveLightTool,    MakePickPointTool,
        MakeSetCameraTool,      MakeSetRenderSettingsTool, MakeSaveRenderTool,     MakeGetSelectionTool,
        MakeGetScattersTool,    MakeSetScatterTool,        MakeRemoveScatterTool}) {
    // Add throws for a name that is taken or a schema that can't be checked, and the exception
    // leaves this function, so a partly filled registry is never returned.
    registry.Add(make());
  }
  return registry;
}

std::string GetServerInstructions() {
  // The names of tools and settings are plain text here, and nothing ties them to the registry:
  // whoever renames a tool has to change them by hand.
  return "Lumentide is a path tracer that renders the user's SketchUp model, or a scene file in its standalone app. "
         "Call get_scene first to see what is in the scene, and get_selection when the user refers to what they "
         "selected. The render is progressive: it starts noisy and gets cleaner as samples accumulate, so to judge the "
         "result call get_render_image with wait_for_samples (around 32 for a quick look, more to judge noise and fine "
         "detail). Tools change the look (set_post_processing, which doesn't restart the render), the sky, sun or "
         "background (set_environment, find_hdris), materials (get_material, set_material, find_materials), lights "
         "(get_light, set_light, place_light, remove_light), scatters of plants and other components over surfaces "
         "(get_scatters, set_scatter, remove_scatter), the camera (set_camera) and the render settings "
         "(set_render_settings). pick_point tells what is at a point of the render, to find where things are. "
         "save_render saves the final image. The user watches the render window while you work and can stop your "
         "access at any time. get_window_image shows the complete application UI; send_ui_input lets you operate it "
         "with mouse, keyboard and text events. Use them only when the user asks for something in the UI: every change "
         "has its own tool.";
}

}  // namespace mcp
