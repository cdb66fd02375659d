#pragma once

#include "world/systems/SystemsRunner.h"

// The systems of a run, in the order in which they run. Their lines in AppSystems::Register give that order, and have
// to stand so that it is this one.
namespace application::system_id {

using world::SystemId;

inline constexpr SystemId kTasks = 0;
inline constexpr SystemId kAppSettings = 1;
inline constexpr SystemId kGui = 2;
inline constexpr SystemId kImageLoading = 3;
inline constexpr SystemId kThumbCreation = 4;
inline constexpr SystemId kAssetLibrary = 5;
inline constexpr SystemId kImport = 6;
inline constexpr SystemId kCommandLineOverride = 7;
inline constexpr SystemId kCommandLineRender = 8;
inline constexpr SystemId kSketchUp = 9;
inline constexpr SystemId kMaterialPreview = 10;
inline constexpr SystemId kIesLightPreview = 11;
inline constexpr SystemId kAnimation = 12;
inline constexpr SystemId kMcp = 13;
inline constexpr SystemId kScatter = 14;
inline constexpr SystemId kPathTracing = 15;
inline constexpr SystemId kAnalytics = 16;
inline constexpr SystemId kDenoise = 17;
inline constexpr SystemId kPathTraceResultUpload = 18;
inline constexpr SystemId kAutoExposure = 19;
inline constexpr SystemId kBloomAndGlare = 20;
inline constexpr SystemId kToneMap = 21;
inline constexpr SystemId kRenderResultSave = 23;
inline constexpr SystemId kClearDirtyFlags = 24;
inline constexpr SystemId kMaterialSave = 25;
inline constexpr SystemId kViewportCamera = 26;
inline constexpr SystemId kLightOverlay = 27;

}  // namespace application::system_id
