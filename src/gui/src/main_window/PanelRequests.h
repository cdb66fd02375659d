#pragma once

// What the panels of the render window ask of each other, as tags in the context.
namespace gui {

// Present while these panels are shown beside the viewport.
struct ShowSceneEditor {};
struct ShowAssetManager {};

// Present while the viewport shows a button at each light.
struct ShowLightOverlays {};

// Present while the window is open that tells how to connect an agent.
struct ShowAgentConnectDialog {};

// Present while these windows for developers are open.
struct ShowViewportDebugWindow {};
struct ShowEntityExplorer {};
struct ShowImageExplorer {};
struct ShowImGuiDemoWindow {};

// Present while the scene editor shows ids and matrices.
struct ShowEntityDebugInfo {};

// Requests: the scene editor shows this part of the scene.
struct SelectCameraTabRequest {};
struct SelectEnvironmentTabRequest {};

// Tag on a texture, an image or the environment: the user is to choose a file for it. Until that is loaded, it stays as
// it is.
struct RequestImageOpenDialog {};

}  // namespace gui
