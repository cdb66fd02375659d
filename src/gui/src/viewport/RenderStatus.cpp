/*
 * Draws the status line: the engine's state with its progress on the left, the pixel under the
 * mouse on the right. The right part is drawn first, because its start limits the room for the
 * left one. The left part goes through a Line, which adds item after item until one doesn't fit
 * and then ignores the rest. DrawState chooses what to add by the engine's state, so the order of
 * the calls there is also the order of importance.
 */
#include "viewport/RenderStatus.h"

#include <fmt/format.h>

#include <string>

#include "style/DpiScale.h"
#include "style/FormatDuration.h"
#include "style/ImGui.h"
#include "widgets/Text.h"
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

// Puts texts and bars side by side, all in the middle of the line's height. The first that doesn't fit ends the line.
class Line {
 public:
  // `end` is measured from the window's left edge, like the cursor position. The height is taken
  // from the cursor, which must be in place before.
  Line(float scale, float end) : scale_(scale), end_(end), top_(ImGui::GetCursorPosY()) {}

  // For the first text.
  float GetRoom() const { return end_ - ImGui::GetCursorPosX(); }

  void Add(const std::string& text, ImU32 color, const char* tooltip = nullptr) {
    if (!StartItem(ImGui::CalcTextSize(text.c_str()).x)) return;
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

  // Only if the text that follows fits too.
  void AddSeparatorBefore(const std::string& text) {
    constexpr char kSeparator[] = " | ";
    // The separator and the text become two items with ItemSpacing between them, which the joined
    // width lacks. If the text has no room, full_ is set here and the separator is refused as
    // well, so no " | " is left dangling at the end.
    full_ |= !Fits(ImGui::CalcTextSize((kSeparator + text).c_str()).x + ImGui::GetStyle().ItemSpacing.x);
    AddDimmed(kSeparator);
  }

  // Without a fraction the bar only shows that something goes on.
  void AddBar(std::optional<float> fraction) {
    const ImVec2 size(80 * scale_, 6 * scale_);
    if (!StartItem(size.x)) return;
    // Centers the bar in the height of a text line: with a frame height of 20 and a bar of 6 it
    // moves down by 7.
    ImGui::SetCursorPosY(top_ + (ImGui::GetFrameHeight() - size.y) / 2);
    ImGui::PushStyleVar(ImGuiStyleVar_FrameRounding, 0);
    if (fraction) {
      // The empty text suppresses the percentage that ImGui would write into the bar by default.
      ImGui::ProgressBar(*fraction, size, "");
    } else {
      ImGui::IndeterminateProgressBar(size);
    }
    ImGui::PopStyleVar();
  }

 private:
  // Measures from the right edge of the item drawn last, so no other item may be drawn in between.
  // With that edge at 300, a spacing of 8 and the end at 400, a width of 90 fits (398) and 95
  // doesn't (403). The first item always fits, as there is no earlier one to measure from.
  bool Fits(float width) const {
    const float used = ImGui::GetItemRectMax().x - ImGui::GetWindowPos().x;
    return empty_ || used + ImGui::GetStyle().ItemSpacing.x + width <= end_;
  }

  bool StartItem(float width) {
    // Once set, full_ stays set. Otherwise a short text could slip in after a longer one was left
    // out.
    full_ |= !Fits(width);
    if (full_) return false;
    if (!empty_) ImGui::SameLine();
    // SameLine returns to the height of the previous item, which is lower after a bar, so the
    // height is set anew for each item.
    ImGui::SetCursorPosY(top_);
    empty_ = false;
    return true;
  }

  void DrawTooltip(const char* text) const {
    // The viewport window sets the padding to zero while this line is drawn, and the tooltip would
    // take that over.
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {8 * scale_, 6 * scale_});
    // Through "%s", since the text can be an error message with percent signs of its own.
    ImGui::SetItemTooltip("%s", text);
    ImGui::PopStyleVar();
  }

  float scale_;
  float end_;
  float top_;
  bool empty_ = true;
  bool full_ = false;
};

// DrawProgress calls this only while rendering, paused or finished, so green stands for rendering.
ImU32 GetStateColor(world::RenderState state) {
  if (state == world::RenderState::kFinished) return kBlue;
  return state == world::RenderState::kPaused ? kYellow : kGreen;
}

void DrawProgress(Line& line, const world::EngineState& engine, const world::ToneMappedResult& result, float zoom) {
  // Figures of an older state of the scene would mislead.
  world::PathTraceOutputStats stats;
  stats.target_samples = static_cast<std::uint64_t>(engine.pre_processing.target_samples);
  // The result's figures count only if it was made at the engine's current update level. Until
  // then the line shows fresh statistics with just the target taken from the engine.
  if (result.output.texture && result.stats.scene_update_level == engine.update_level) stats = result.stats;

  line.Add(ToString(engine.state), GetStateColor(engine.state));
  // A target of 0 would divide by zero and gives an empty bar. 64 of 256 samples fill a quarter.
  line.AddBar(stats.target_samples > 0 ? static_cast<float>(stats.samples) / static_cast<float>(stats.target_samples)
                                       : 0.0f);
  line.Add(fmt::format("{}/{} samples", stats.samples, stats.target_samples),
           "Samples per pixel - higher values reduce noise and improve image quality");
  const std::string time = FormatDuration(stats.render_time_ms / 1000);
  // The separator must get the very text that is added next, or its check for room is wrong.
  line.AddSeparatorBefore(time);
  line.Add(time, "Elapsed render time");
  line.AddSeparatorBefore(engine.pre_processing.gpu ? "GPU" : "CPU");
  if (engine.pre_processing.gpu) {
    line.Add("GPU", kGreen, "Rendering on GPU (graphics card) - fast");
  } else {
    line.Add("CPU", kOrange, "Rendering on CPU (processor) - slower than GPU");
  }
  const cgmath::Size<int>& resolution = engine.pre_processing.resolution;
  // Here the separator is part of the text, so both appear or neither does, without a check in
  // advance.
  line.AddDimmed(fmt::format(" |  {} x {}", resolution.width, resolution.height),
                 "Output resolution in pixels (width x height)");
  line.AddDimmed(fmt::format(" |  {} triangles", engine.pre_processing.triangle_count),
                 "Total triangle count - more triangles may slow down rendering");
  if (result.output.texture) {
    // The cast cuts off the fraction: a zoom of 0.666 reads 66%.
    line.AddDimmed(fmt::format(" |  {}%", static_cast<int>(zoom * 100)), "Viewport zoom level");
  }
}

void DrawKernelLoading(Line& line, const engine::KernelLoadingData& loading) {
  line.Add("Preparing the GPU",
           "Lumentide prepares its GPU programs for your graphics card. After an install or update this takes a few "
           "minutes, later renders start right away.");
  line.AddBar(loading.progress);
  // Without a known progress the bar just moves, and no number is shown.
  if (loading.progress) line.Add(fmt::format("{}%", static_cast<int>(*loading.progress * 100)));
}

// The next change of the scene starts the engine anew.
void DrawFailure(Line& line, const std::string& reason) {
  const std::string text = reason.empty() ? "RENDER FAILED" : "RENDER FAILED - " + reason;
  // The line may hold only a shortened reason, the tooltip has it in full. GetRoom is right here
  // because this is the first item.
  line.Add(Shorten(text, line.GetRoom()), kRed, text.c_str());
}

void DrawState(Line& line, const world::EngineState& engine, const world::ToneMappedResult& result, float zoom) {
  switch (engine.state) {
    case world::RenderState::kFailed:
      return DrawFailure(line, engine.error);
    case world::RenderState::kIdle:
      return line.Add("Idle");
    case world::RenderState::kPreProcessing:
      line.Add("Pre-processing");
      return line.AddBar(std::nullopt);
    case world::RenderState::kRendering:
      // While kernels load there are no samples to report, so this replaces the progress, although
      // the state is already rendering.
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

// Returns where it begins.
float DrawPixelUnderMouse(const world::World& world, float margin) {
  const cgmath::Tuple2<int> pixel = GetPixelUnderMouse(world.ctx().get<world::ViewportCamera>());
  const std::string text =
      fmt::format("({}, {}){}", pixel.x, pixel.y, GetPickModeSuffix(world.ctx().get<world::PickMode>()));
  const float start = ImGui::GetWindowWidth() - ImGui::CalcTextSize(text.c_str()).x - margin;
  ImGui::SetCursorPos({start, 0});
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(text.c_str());
  return start;
}

}  // namespace

void DrawRenderStatus(const world::World& world, const world::ToneMappedResult& result) {
  const auto& camera = world.ctx().get<world::ViewportCamera>();
  const float scale = world.ctx().get<DpiScale>().GetScale();
  const float margin = 8 * scale;

  ImGui::PushStyleColor(ImGuiCol_ChildBg, kBackground);
  ImGui::PushStyleVar(ImGuiStyleVar_ChildRounding, 0);
  if (ImGui::BeginChild("RenderStats", {0, 0}, ImGuiChildFlags_None,
                        ImGuiWindowFlags_NoScrollbar | ImGuiWindowFlags_NoScrollWithMouse)) {
    // Needs a picture and the mouse on it. is_hovered also rules out that another window covers
    // the spot.
    const bool has_pixel =
        result.output.texture && camera.is_hovered && Contains(GetRenderResult(camera), camera.mouse_position);
    const float end = has_pixel ? DrawPixelUnderMouse(world, margin) : ImGui::GetWindowWidth();
    // The pixel text has moved the cursor, and Line reads its starting height from it.
    ImGui::SetCursorPos({margin, 0});
    Line line(scale, end - margin);
    DrawState(line, world.ctx().get<world::EngineState>(), result, camera.zoom_level);
  }
  ImGui::EndChild();
  ImGui::PopStyleVar();
  ImGui::PopStyleColor();
}

}  // namespace gui
