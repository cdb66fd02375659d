/*
 * Keeps one line on a terminal's error stream up to date while a render runs. Each Update derives
 * a sentence from the world's context, compares it with the last one and writes only on a change;
 * the destructor wipes the line.
 */
#include "command_line/ProgressLine.h"

#include <fmt/format.h>
#include <unistd.h>

#include <cstdio>
#include <utility>

#include "world/World.h"
#include "world/app/AppRequests.h"
#include "world/rendering/PathTraceOutput.h"

namespace application {
namespace {

std::string FormatDuration(int seconds) {
  if (seconds < 60) return fmt::format("{} s", seconds);
  // 125 s gives "2:05 min", and 3725 s gives "1:02 h" with the seconds dropped.
  if (seconds < 3600) return fmt::format("{}:{:02} min", seconds / 60, seconds % 60);
  return fmt::format("{}:{:02} h", seconds / 3600, seconds / 60 % 60);
}

std::string DescribeProgress(const world::World& world) {
  if (world.ctx().contains<world::DisplaySceneLoaderRequest>()) return "Reading the scene";

  const auto* output = world.ctx().find<world::PathTraceOutput>();
  if (!output || output->stats.target_samples == 0) return "Preparing the render";

  const std::uint64_t samples = output->stats.samples, target = output->stats.target_samples;
  if (samples >= target) return "Finishing the picture";
  if (samples == 0) return fmt::format("0 of {} samples", target);
  // Assumes that the remaining samples take as long as the average so far: 10 of 40 samples in
  // 30000 ms leave 90 s, shown as "1:31 min" after the added second.
  const double seconds_left = output->stats.render_time_ms / 1000.0 / double(samples) * double(target - samples);
  return fmt::format("{} of {} samples, {} left", samples, target, FormatDuration(static_cast<int>(seconds_left) + 1));
}

}  // namespace

ProgressLine::ProgressLine() : has_terminal_(isatty(STDERR_FILENO) == 1) {}

ProgressLine::~ProgressLine() {
  if (!text_.empty()) std::fputs("\r\x1b[K", stderr);
}

void ProgressLine::Update(const world::World& world) {
  if (!has_terminal_) return;

  // The estimate is right at the moment at which a sample is complete.
  const auto* output = world.ctx().find<world::PathTraceOutput>();
  const std::uint64_t samples = output ? output->stats.samples : 0;
  // At zero samples the text can still change from reading to preparing, so that case goes on.
  if (samples > 0 && samples == samples_) return;
  samples_ = samples;

  std::string text = DescribeProgress(world);
  if (text == text_) return;
  text_ = std::move(text);
  // Without a line break the next text overwrites this one; the escape code erases what a longer
  // predecessor leaves behind.
  std::fprintf(stderr, "\r%s\x1b[K", text_.c_str());
}

}  // namespace application
