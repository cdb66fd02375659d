/*
 * Shows one popup whose content follows the state of the world: progress while AnimationRenderMode
 * is in the context, else the summary of a completed animation, else the question about files to
 * be replaced, else the form. The form edits copies that the dialog holds, and Start puts them
 * into the context together with a request. Stopping and dismissing are requests in the context as
 * well. Draw has to run in each frame, also while the popup is closed, because it takes the folder
 * dialog's answer before it asks whether the popup is open.
 */
#include "dialogs/animation/AnimationDialog.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "dialogs/FileDialogs.h"
#include "dialogs/Modal.h"
#include "dialogs/animation/AnimationCheck.h"
#include "style/FormatDuration.h"
#include "style/Scaled.h"
#include "widgets/Buttons.h"
#include "widgets/ImTwoColumnLayout.h"
#include "widgets/LargeResolutionNotice.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/SliderParts.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/scene/Camera.h"
#include "world/scene/Light.h"

namespace gui {
namespace {

constexpr char kTitle[] = "Animation Rendering";

void DrawTextRow(ImTwoColumnLayout& layout, const char* label, const std::string& text) {
  layout.DrawRow(label, nullptr, [&] {
    ImGui::AlignTextToFramePadding();
    DrawWrappedText(text);
  });
}

void DrawProgress(const world::AnimationProgress& progress) {
  ImTwoColumnLayout layout(Scaled(120));
  // A width of -FLT_MIN reaches to the right edge. The empty text keeps ImGui from writing its own
  // percentage on the bar.
  ImGui::ProgressBar(progress.fraction, {-FLT_MIN, 0}, "");
  DrawTextRow(layout, "Frame Number", std::to_string(progress.frame_number));
  DrawTextRow(layout, "Total Frames", std::to_string(progress.total_frames));
  DrawTextRow(layout, "Elapsed Time", FormatDuration(progress.elapsed_seconds));
  DrawTextRow(layout, "Remaining Time", FormatDuration(progress.remaining_seconds) + " (estimate)");
  if (!progress.output_file.IsEmpty()) DrawTextRow(layout, "Output File", progress.output_file.ToString());

  if (progress.resolution_override || progress.samples_override) layout.DrawHeader("Overrides");
  if (const auto size = progress.resolution_override)
    DrawTextRow(layout, "Resolution", fmt::format("  {}x{}", size->width, size->height));
  if (progress.samples_override) DrawTextRow(layout, "Samples/px", std::to_string(*progress.samples_override));
}

// Returns whether the user stops it.
bool DrawProgressView(world::World& world) {
  // The render mode can be there before any progress is, so a null pointer is an ordinary case
  // here.
  if (const auto* progress = world.ctx().find<world::AnimationProgress>()) {
    DrawProgress(*progress);
  } else {
    DrawWrappedText("Waiting for animation progress...");
  }
  BeginModalButtons(1);
  // Draw keeps the opposite of this result in awaits_end_, so false means that the animation is
  // still expected to end by itself.
  if (!DrawModalButton("Stop Rendering")) return false;
  world.ctx().emplace<world::StopAnimationRequest>();
  return true;
}

void DrawSummaryView(world::World& world, const world::AnimationCompleted& completed) {
  DrawWrappedText("Animation rendering completed!", IM_COL32(77, 179, 255, 255));
  ImGui::Separator();
  ImTwoColumnLayout layout;
  DrawTextRow(layout, "Total Frames", std::to_string(completed.total_frames));
  DrawTextRow(layout, "Total Time", FormatDuration(completed.total_seconds));
  DrawTextRow(layout, "Output Directory", completed.output_directory.ToString());
  // The layout object lives until the function returns, so the table is closed by hand before the
  // button is drawn below it.
  layout.CloseTable();

  if (!DrawCloseModalButton()) return;
  world.ctx().emplace<world::DismissAnimationCompletedRequest>();
  ImGui::CloseCurrentPopup();
}

// Returns whether the button was clicked.
bool DrawPathBoxWithBrowseButton(const util::Path& path) {
  constexpr char kBrowse[] = "Browse\u2026";
  const float spacing = ImGui::GetStyle().ItemInnerSpacing.x;
  // The box gives up the room for the button and the gap, so that both together are as wide as one
  // item. With an item width of 300, a button of 70 and a gap of 4, the box gets 226.
  ImGui::SetNextItemWidth(ImGui::CalcItemWidth() - GetButtonWidth(kBrowse) - spacing);
  DrawReadOnlyTextBox(path.ToString());
  ImGui::SameLine(0, spacing);
  return ImGui::Button(kBrowse);
}

bool InputFrame(const char* id, int& frame) {
  const bool changed = ImGui::InputInt(id, &frame, 1, 1);
  // ReadThousands stands on the left of the || so that it also runs when InputInt has reported a
  // change.
  return detail::ReadThousands(frame) || changed;
}

// The user counts frames from 1.
void DrawFrameRange(ImTwoColumnLayout& layout, std::pair<int, int>& range, int total_frames) {
  // The stored frames count from 0 and both ends are included. Each field works on a copy that is
  // one higher and writes back only on a change, in a way that keeps the start from passing the
  // end.
  int& first = range.first;
  int& last = range.second;
  layout.DrawRow("Start Frame", nullptr, [&] {
    int shown = first + 1;
    // With a stored end of 47, typing 60 gives min(59, 47) = 47, which shows as 48. Zero and
    // negative numbers become frame 0 without the subtraction, which could overflow for the
    // smallest int.
    if (InputFrame("##StartFrame", shown)) first = shown >= 1 ? std::min(shown - 1, last) : 0;
  });
  layout.DrawRow("End Frame", nullptr, [&] {
    int shown = last + 1;
    // `shown > first` means that the new end isn't before the start. With a start of 9 and 48
    // frames, typing 100 stores 47, and typing 5 stores 9, a range of one frame.
    if (InputFrame("##EndFrame", shown)) last = shown > first ? std::min(shown, total_frames) - 1 : first;
  });
}

void DrawTiming(const world::World& world, ImTwoColumnLayout& layout, world::SketchUpAnimation& animation,
                int total_frames) {
  layout.DrawHeader("Animation");
  DrawIntSlider(layout, "Frames Per Second", animation.frames_per_second, kAnimationFrameRates);
  const auto suns = world.view<const world::SketchUpSun, const world::Light>();
  // The row appears only if some entity is both a SketchUp sun and a light. A view of two
  // components has no exact size, so its iterators are compared instead.
  if (suns.begin() != suns.end()) DrawBool(layout, "Animate Shadows", animation.animate_shadows);

  bool has_range = animation.frame_range.has_value();
  if (DrawBool(layout, "Use Frame Range", has_range)) {
    // Switching it on begins with the whole animation, 0 to 47 for 48 frames. Switching it off
    // forgets the range. A range that is already set isn't adapted when the frame rate changes the
    // total, so CheckAnimation looks at it anew in each frame.
    animation.frame_range = has_range ? std::optional(std::pair(0, total_frames - 1)) : std::nullopt;
  }
  if (animation.frame_range) DrawFrameRange(layout, *animation.frame_range, total_frames);
}

void DrawOverrides(const world::World& world, ImTwoColumnLayout& layout, world::AnimationSettingsOverrides& overrides) {
  layout.DrawHeader("Render Overrides");
  DrawBool(layout, "Override Resolution", overrides.override_resolution);
  if (overrides.override_resolution) {
    DrawIntSlider(layout, "Width", overrides.width, kAnimationSides, "Output width used for the animation.");
    DrawIntSlider(layout, "Height ", overrides.height, kAnimationSides, "Output height used for the animation.");
  }
  const auto* camera = world::FindNewest<world::Camera>(world);
  layout.CloseTable();
  // The notice is about the size that will be rendered: the camera's, or the override if that is
  // on. Without a camera the override's numbers are used even when it is off.
  DrawLargeResolutionNotice(camera && !overrides.override_resolution
                                ? camera->resolution
                                : cgmath::Size<int>{overrides.width, overrides.height});

  DrawBool(layout, "Override Samples/px", overrides.override_samples);
  if (overrides.override_samples) {
    DrawIntSlider(layout, "Samples per Pixel", overrides.samples_per_pixel, kAnimationSamples,
                  "Override for the samples/px of the animation.");
  }
}

void DrawSegments(const world::SketchUpScenes& scenes, int frames_per_second) {
  if (!ImGui::BeginTable("##anim_scenes", 5, ImGuiTableFlags_RowBg | ImGuiTableFlags_Borders)) return;
  ImGui::TableSetupColumn("Animation Segment", ImGuiTableColumnFlags_WidthStretch);
  // At a large scale in a small window the names keep some room.
  const float unit = std::min(Scaled(1), ImGui::GetWindowWidth() / 600);
  // The fixed columns take 3 * 90 + 80 = 350 units. A unit is at most a 600th of the window's
  // width, so at least 250 of 600 parts are left for the names and the table's own spacing.
  for (const char* column : {"Time (s)", "Start Frame", "End Frame"})
    ImGui::TableSetupColumn(column, ImGuiTableColumnFlags_WidthFixed, 90 * unit);
  ImGui::TableSetupColumn("#Frames", ImGuiTableColumnFlags_WidthFixed, 80 * unit);
  ImGui::TableHeadersRow();

  // The first frame of the next segment, counted from 1. Segments of 30 and 20 frames show 1 to 30
  // and 31 to 50.
  std::int64_t first = 1;
  for (const world::AnimationSegment& segment : GetAnimationSegments(scenes, frames_per_second)) {
    const std::string& name = scenes.scenes[segment.from].name;
    ImGui::TableNextColumn();
    // A segment with the same scene at both ends shows that name once.
    DrawWrappedText(segment.from == segment.to ? name : fmt::format("{} to {}", name, scenes.scenes[segment.to].name));
    ImGui::TableNextColumn();
    ImGui::Text("%.2f", segment.seconds);
    for (const std::int64_t number : {first, first + segment.frames - 1, std::int64_t{segment.frames}}) {
      ImGui::TableNextColumn();
      ImGui::TextUnformatted(std::to_string(number).c_str());
    }
    first += segment.frames;
  }
  ImGui::EndTable();
}

}  // namespace

void AnimationDialog::Draw(world::World& world) {
  auto& context = world.ctx();
  // The flag is cleared as it is read, so one request opens the popup once and later frames don't
  // load the form again.
  if (std::exchange(open_requested_, false)) {
    ImGui::OpenPopup(kTitle);
    replaced_.reset();
    // emplace returns the object that the context already holds and makes a default one only if
    // there is none. The form so begins with the settings of the last start.
    animation_ = context.emplace<world::SketchUpAnimation>();
    overrides_ = context.emplace<world::AnimationSettingsOverrides>();
    folder_is_writable_ = CanWriteInto(animation_.output_directory);
  }
  // Also when the form is gone: no other file dialog opens until this answer is taken.
  if (const DialogResult folder = DrawDialog(DialogType::kPickFolder); folder.state == DialogState::kOk) {
    animation_.output_directory = folder.paths.front();
    // The test creates a file, so it runs only at the opening, after a new choice and at the
    // start. The form reads the stored answer in each frame.
    folder_is_writable_ = CanWriteInto(animation_.output_directory);
  }

  const bool is_rendering = context.contains<world::AnimationRenderMode>();
  const auto* completed = context.find<world::AnimationCompleted>();
  // The conditions stand in the same order as the branches below, so that the height fits the view
  // that is drawn.
  const float height = is_rendering ? 360.0f : completed ? 160.0f : replaced_ ? 100.0f : 600.0f;
  if (!BeginModal(kTitle, {660, height})) return;
  // True in the first frame without rendering after one in which progress was shown and not
  // stopped. This comes after BeginModal, so the flag is kept while the popup isn't drawn.
  const bool ended = std::exchange(awaits_end_, false) && !is_rendering;
  if (is_rendering) {
    awaits_end_ = !DrawProgressView(world);
  } else if (completed) {
    DrawSummaryView(world, *completed);
  } else if (replaced_) {
    DrawReplaceQuestion(world);
  } else {
    DrawForm(world);
    // The viewport says why.
    if (ended) ImGui::CloseCurrentPopup();
  }
  ImGui::EndPopup();
}

void AnimationDialog::DrawForm(world::World& world) {
  // A static object, because `scenes` is a reference that needs something to refer to when the
  // context has no scenes. The form is still drawn then, and the check reports that scenes are
  // required.
  static const world::SketchUpScenes kNoScenes;
  const auto* host_scenes = world.ctx().find<world::SketchUpScenes>();
  const world::SketchUpScenes& scenes = host_scenes ? *host_scenes : kNoScenes;

  // Its line stays when there is none, so that the form doesn't move under the pointer.
  const std::optional<std::string> error = CheckAnimation(scenes, animation_, overrides_, folder_is_writable_);
  DrawWrappedText(error.value_or(""), IM_COL32(255, 26, 26, 255));

  // The check and this total use the values from before this frame's edits, so a change to them
  // shows in the error text and the total one frame later.
  const int total_frames = CalculateTotalFrames(scenes, animation_.frames_per_second);
  ImTwoColumnLayout layout(Scaled(150));
  DrawOutput(layout);
  DrawTiming(world, layout, animation_, total_frames);
  DrawOverrides(world, layout, overrides_);
  if (GetIncludedSceneIndices(scenes).size() >= 2) {
    layout.DrawHeader("Scenes");
    DrawSegments(scenes, animation_.frames_per_second);
    ImGui::Text("Rendering %d frames", total_frames);
  }
  layout.CloseTable();

  BeginModalButtons(2);
  ImGui::BeginDisabled(error.has_value());
  if (DrawPrimaryModalButton("Start Rendering")) {
    // The folder may have changed since it was last tried, so the click tries it again, and a
    // failure holds the start back. If a picture is found, replaced_ is set and the next Draw asks
    // the question instead of drawing the form.
    folder_is_writable_ = CanWriteInto(animation_.output_directory);
    replaced_ = FindExistingFrame(animation_, total_frames);
    if (folder_is_writable_ && !replaced_) Start(world);
  }
  ImGui::EndDisabled();
  if (error) SetTooltipIfAny(error->c_str());
  if (DrawCancelModalButton()) ImGui::CloseCurrentPopup();
}

void AnimationDialog::DrawOutput(ImTwoColumnLayout& layout) {
  layout.DrawHeader("Output");
  layout.DrawRow("Output Directory", nullptr, [&] {
    // This only opens the folder dialog. Draw takes the answer in a later frame.
    if (DrawPathBoxWithBrowseButton(animation_.output_directory))
      OpenDialog(DialogType::kPickFolder, animation_.output_directory);
  });
  layout.DrawRow("Filename Prefix", nullptr,
                 [&] { ImGui::InputText("##filename_prefix", &animation_.filename_prefix); });
}

void AnimationDialog::DrawReplaceQuestion(world::World& world) {
  // Draw calls this only while replaced_ has a value, so it can be read without a test.
  DrawWrappedText(fmt::format("The pictures of an earlier animation will be replaced, beginning with {}.", *replaced_));
  BeginModalButtons(2);
  const bool replace = DrawModalButton("Replace");
  if (replace) Start(world);
  // The Cancel button stands before the || so that it is drawn in the frame of a click on Replace
  // too. Either answer clears the question, and Cancel leads back to the form with its values
  // kept.
  if (DrawCancelModalButton() || replace) replaced_.reset();
}

void AnimationDialog::Start(world::World& world) {
  // insert_or_assign, since emplace would keep the settings of an earlier start. They go in before
  // the request, which carries no settings of its own.
  world.ctx().insert_or_assign(animation_);
  world.ctx().insert_or_assign(overrides_);
  world.ctx().emplace<world::StartAnimationRequest>();
}

}  // namespace gui
