#include "viewport/RenderStatus.h"

#include <fmt/format.h>

#include <string>

#include "style/DpiScale.h"
#include "style/ImGui.h"
#include "world/World.h"
#include "world/app/ViewportCamera.h"
#include "world/rendering/EngineState.h"
#include "world/rendering/Picking.h"
#include "world/rendering/PostProcessingResults.h"

namespace gui {
namespace {

constexpr ImU32 kBackground = IM_COL32(24, 25, 26, 255);
constexpr ImU32 kRed = IM_COL32(242, 105, 105, 255);
constexpr ImU32 kBlue = IM_COL32(77, 179, 255, 255);
constexpr ImU32 kYellow = IM_COL32(255, 200, 50, 255);
constexpr ImU32 kGreen = IM_COL32(102, 204, 102, 255);
constexpr ImU32 kOrange = IM_COL32(204, 153, 77, 255);

// Puts texts and bars side by side, all in the middle of the line's height.
class Line {
 public:
  explicit Line(float scale) : scale_(scale), top_(ImGui::GetCursorPosY()) {}

  void Add(const std::string& text, ImU32 color, const char* tooltip = nullptr) {
    StartItem();
    ImGui::AlignTextToFramePadding();
    ImGui::PushStyleColor(ImGuiCol_Text, color);
    ImGui::TextUnformatted(text.c_str());
    ImGui::PopStyleColor();
    if (tooltip) DrawTooltip(tooltip);
  }
  void Add(const std::string& text, const char* tooltip = nullptr) {
    Add(text, ImGui::GetColorU32(ImGuiCol_Text), tooltip);
  }
  void AddDimmed(const std::string& text, const char* tooltip = nullptr) {
    Add(text, ImGui::GetColorU32(ImGuiCol_TextDisabled), tooltip);
  }

  // Without a fraction the bar only shows that something goes on.
  void AddBar(std::optional<float> fraction) {
    const ImVec2 size(80 * scale_, 6 * scale_);
    StartItem();
    ImGui::SetCursorPosY(top_ + (ImGui::GetFrameHeight() - size.y) / 2);
    ImGui::PushStyleVar(ImGuiStyleVar_FrameRounding, 0);
    if (fraction) {
      ImGui::ProgressBar(*fraction, size, "");
    } else {
      ImGui::IndeterminateProgressBar(size);
    }
    ImGui::PopStyleVar();
  }

 private:
  void StartItem() {
    if (!empty_) ImGui::SameLine();
    ImGui::SetCursorPosY(top_);
    empty_ = false;
  }

  void DrawTooltip(const char* text) const {
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {8 * scale_, 6 * scale_});
    ImGui::SetItemTooltip("%s", text);
    ImGui::PopStyleVar();
  }

  float scale_;
  float top_;
  bool empty_ = true;
};

std::string FormatTime(float milliseconds) {
  const auto seconds = static_cast<long long>(milliseconds / 1000);
  return fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

ImU32 GetStateColor(world::RenderState state) {
  if (state == world::RenderState::kFinished) return kBlue;
  return state == world::RenderState::kPaused ? kYellow : kGreen;
}

void DrawProgress(Line& line, const world::EngineState& engine, const world::ToneMappedResult& result, float zoom) {
  // Figures of an older state of the scene would mislead.
  world::PathTraceOutputStats stats;
  stats.target_samples = static_cast<std::uint64_t>(engine.pre_processing.target_samples);
  if (result.output.texture && result.stats.scene_update_level == engine.update_level) stats = result.stats;

  line.Add(ToString(engine.state), GetStateColor(engine.state));
  line.AddBar(stats.target_samples > 0 ? static_cast<float>(stats.samples) / static_cast<float>(stats.target_samples)
                                       : 0.0f);
  line.Add(fmt::format("{}/{} samples", stats.samples, stats.target_samples),
           "Samples per pixel - higher values reduce noise and improve image quality");
  line.AddDimmed(" | ");
  line.Add(FormatTime(stats.render_time_ms), "Elapsed render time");
  line.AddDimmed(" | ");
  if (engine.pre_processing.gpu) {
    line.Add("GPU", kGreen, "Rendering on GPU (graphics card) - fast");
  } else {
    line.Add("CPU", kOrange, "Rendering on CPU (processor) - slower than GPU");
  }
  const cgmath::Size<int>& resolution = engine.pre_processing.resolution;
  line.AddDimmed(fmt::format(" |  {} x {}", resolution.width, resolution.height),
                 "Output resolution in pixels (width x height)");
  line.AddDimmed(fmt::format(" |  {} triangles", engine.pre_processing.triangle_count),
                 "Total triangle count - more triangles may slow down rendering");
  if (result.output.texture) {
    line.AddDimmed(fmt::format(" |  {}%", static_cast<int>(zoom * 100)), "Viewport zoom level");
  }
}

void DrawKernelLoading(Line& line, const engine::KernelLoadingData& loading) {
  line.Add("Preparing the GPU",
           "Lumentide prepares its GPU programs for your graphics card. After an install or update this takes a few "
           "minutes, later renders start right away.");
  line.AddBar(loading.progress);
  if (loading.progress) line.Add(fmt::format("{}%", static_cast<int>(*loading.progress * 100)));
}

void DrawState(Line& line, const world::EngineState& engine, const world::ToneMappedResult& result, float zoom) {
  switch (engine.state) {
    case world::RenderState::kFailed:
      return line.Add("RENDER FAILED - PLEASE RESTART SKETCHUP", kRed);
    case world::RenderState::kIdle:
      return line.Add("Idle");
    case world::RenderState::kPreProcessing:
      line.Add("Pre-processing");
      return line.AddBar(std::nullopt);
    case world::RenderState::kRendering:
      if (engine.kernel_loading.loading) return DrawKernelLoading(line, engine.kernel_loading);
      [[fallthrough]];
    case world::RenderState::kFinished:
    case world::RenderState::kPaused:
      return DrawProgress(line, engine, result, zoom);
  }
}

const char* GetPickModeSuffix(world::PickMode mode) {
  switch (mode) {
    case world::PickMode::None:
      return "";
    case world::PickMode::Dof:
      return " | Camera Focus Pick";
    case world::PickMode::Info:
      return " | Info Pick";
    case world::PickMode::Material:
      return " | Material Pick";
    case world::PickMode::NearClip:
      return " | Near Clip Depth Pick";
  }
  return "";
}

void DrawPixelUnderMouse(const world::World& world, float margin) {
  const cgmath::Tuple2<int> pixel = GetPixelUnderMouse(world.ctx().get<world::ViewportCamera>());
  const std::string text =
      fmt::format("({}, {}){}", pixel.x, pixel.y, GetPickModeSuffix(world.ctx().get<world::PickMode>()));
  const ImVec2 end = ImGui::GetWindowSize();
  const float start = end.x - ImGui::CalcTextSize(text.c_str()).x - margin;

  // In a narrow window it hides what the line says there.
  const ImVec2 corner = ImGui::GetWindowPos();
  ImGui::GetWindowDrawList()->AddRectFilled({corner.x + start - margin, corner.y}, {corner.x + end.x, corner.y + end.y},
                                            kBackground);
  ImGui::SetCursorPos({start, 0});
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(text.c_str());
}

}  // namespace

void DrawRenderStatus(const world::World& world, const world::ToneMappedResult& result) {
  const auto& camera = world.ctx().get<world::ViewportCamera>();
  const float scale = world.ctx().get<DpiScale>().GetScale();
  const float margin = 8 * scale;

  ImGui::PushStyleColor(ImGuiCol_ChildBg, kBackground);
  ImGui::PushStyleVar(ImGuiStyleVar_ChildRounding, 0);
  if (ImGui::BeginChild("RenderStats", {0, 0}, ImGuiChildFlags_None, ImGuiWindowFlags_NoScrollbar)) {
    ImGui::SetCursorPosX(margin);
    Line line(scale);
    DrawState(line, world.ctx().get<world::EngineState>(), result, camera.zoom_level);
    if (result.output.texture && Contains(GetRenderResult(camera), camera.mouse_position)) {
      DrawPixelUnderMouse(world, margin);
    }
  }
  ImGui::EndChild();
  ImGui::PopStyleVar();
  ImGui::PopStyleColor();
}

}  // namespace gui
