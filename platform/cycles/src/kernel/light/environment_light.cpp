#include "kernel/light/environment_light.h"

#include <tbb/parallel_for.h>

#include <algorithm>

#include "kernel/geometry/shading_point.h"
#include "svm/program.h"

namespace ccl {
namespace {

// Rows of the map, which has twice as many columns. An image may hold a sun of half a degree; a computed sky is smooth
// but for its sun, which is sampled by itself, and is made anew in every frame while somebody drags that.
constexpr int kImageRows = 1024, kSkyRows = 128;

// Steps of the guides; a search takes about as many steps as there are elements for each.
constexpr int kGuideSize = 256;

}  // namespace

std::shared_ptr<const EnvironmentLight> EnvironmentLight::Build(const SceneData& scene,
                                                                std::shared_ptr<const EnvironmentLight> previous,
                                                                const std::atomic<bool>& cancelled) {
  std::shared_ptr<const ShaderProgram> program;
  if (scene.background.is_used && scene.background.shader < scene.shaders.size()) {
    program = scene.shaders[scene.background.shader];
  }
  if (previous && previous->program_ == program) return previous;

  auto background = std::make_shared<EnvironmentLight>();
  background->program_ = program;
  if (!program || program->is_constant_emission) return background;
  if (program->sun.is_present) {
    background->has_sun_ = true;
    background->sun_ = FrameAround(program->sun.direction);
    background->sun_one_minus_cos_ = 2 * sqr(std::sin(0.5f * program->sun.half_angle));
  }
  background->rows_ = program->textures.empty() ? kSkyRows : kImageRows;
  background->columns_ = 2 * background->rows_;
  background->pixel_angle_ = kPi / static_cast<float>(background->rows_);
  background->BuildMap(cancelled);
  return cancelled ? nullptr : background;
}

float3 EnvironmentLight::Radiance(float3 direction, uint32_t ray, ClosureList& result) const {
  result.Clear();
  if (!program_) return {0, 0, 0};
  if (program_->is_constant_emission && !(ray & kRayCamera)) return program_->constant_emission;
  ShadingPoint point;
  point.position = point.object_position = direction;
  point.normal = point.geometric_normal = point.object_normal = point.incoming = -direction;
  point.ray = ray;
  result.wants_bsdf = false;
  EvaluateShader(*program_, point, result);
  return result.emission;
}

float3 EnvironmentLight::DirectionAt(float column, float row) const {
  const float polar = row * pixel_angle_, azimuth = column * pixel_angle_;
  return {std::sin(polar) * std::cos(azimuth), std::sin(polar) * std::sin(azimuth), std::cos(polar)};
}

float EnvironmentLight::PixelSize(int row) const {
  return pixel_angle_ * (std::cos(row * pixel_angle_) - std::cos((row + 1) * pixel_angle_));
}

void EnvironmentLight::BuildMap(const std::atomic<bool>& cancelled) {
  column_sums_.resize(size_t(columns_) * rows_);
  row_sums_.resize(rows_);
  column_guide_.resize(size_t{kGuideSize} * rows_);
  row_guide_.resize(kGuideSize);
  tbb::parallel_for(0, rows_, [&](int row) {
    if (cancelled) return;
    ClosureList scratch;
    float sum = 0;
    for (int column = 0; column < columns_; ++column) {
      const float3 direction = DirectionAt(column + 0.5f, row + 0.5f);
      const float brightness = reduce_add(Radiance(direction, kRayToLight, scratch));
      const bool is_sun = has_sun_ && len_squared(direction - sun_.z) <= 2.2f * sun_one_minus_cos_ + 2e-5f;
      const float value = std::isfinite(brightness) && !is_sun ? std::max(brightness, 0.0f) : 0;
      column_sums_[size_t(columns_) * row + column] = value;
      sum += value;
    }
    row_sums_[row] = sum * PixelSize(row);
  });

  // Keep what exceeds the mean, as running sums.
  float total = 0;
  for (const float sum : row_sums_) total += sum;
  const float mean = total / (4 * kPi);
  tbb::parallel_for(0, rows_, [&](int row) {
    float* values = &column_sums_[size_t(columns_) * row];
    float sum = 0;
    for (int column = 0; column < columns_; ++column) {
      sum += std::max(values[column] - mean * 1.001f, 0.0f);
      values[column] = sum;
    }
    row_sums_[row] = sum * PixelSize(row);
    ColumnSums(row).FillGuide(&column_guide_[size_t{kGuideSize} * row]);
  });
  for (int row = 1; row < rows_; ++row) row_sums_[row] += row_sums_[row - 1];
  RowSums().FillGuide(row_guide_.data());
  map_importance_ = row_sums_.back() * (0.5f / 3);

  if (has_sun_) {
    ClosureList scratch;
    const float solid_angle = 2 * kPi * sun_one_minus_cos_;
    sun_irradiance_ = reduce_add(Radiance(sun_.z, kRayToLight, scratch)) * solid_angle / 3;
  }
}

EnvironmentLight::Sums EnvironmentLight::RowSums() const { return {row_sums_.data(), row_guide_.data(), rows_}; }

EnvironmentLight::Sums EnvironmentLight::ColumnSums(int row) const {
  return {&column_sums_[size_t(columns_) * row], &column_guide_[size_t{kGuideSize} * row], columns_};
}

void EnvironmentLight::Sums::FillGuide(uint16_t* target) const {
  int element = 0;
  for (int step = 0; step < kGuideSize; ++step) {
    while (element + 1 < count && sums[element] <= sums[count - 1] * step / kGuideSize) ++element;
    target[step] = static_cast<uint16_t>(element);
  }
}

int EnvironmentLight::Sums::Find(float share, float& fraction) const {
  const float target = share * sums[count - 1];
  int element = guide[static_cast<int>(share * kGuideSize)];
  while (element + 1 < count && sums[element] <= target) ++element;
  const float begin = element > 0 ? sums[element - 1] : 0, size = sums[element] - begin;
  fraction = size > 0 ? std::clamp((target - begin) / size, 0.0f, 0x1.fffffep-1f) : 0.5f;
  return element;
}

EnvironmentLight::Shares EnvironmentLight::ShareOut(const Receiver& receiver) const {
  Shares shares{0, map_importance_};
  if (has_sun_) {
    const float cosine = dot(receiver.normal, sun_.z);
    shares.sun =
        sun_irradiance_ * std::max(receiver.two_sided ? std::abs(cosine) : cosine + 2 * sun_one_minus_cos_, 0.0f);
  }
  return shares;
}

float EnvironmentLight::Importance(const Receiver& receiver) const { return ShareOut(receiver).Sum(); }

float EnvironmentLight::Sample(const Receiver& receiver, float2 u, float3& direction) const {
  const Shares shares = ShareOut(receiver);
  float pick = u.x * shares.Sum();
  if (pick < shares.sun) {
    direction = sun_.ToWorld(SquareToCone({pick / shares.sun, u.y}, sun_one_minus_cos_));
    return Pdf(receiver, direction);
  }
  if (!(shares.map > 0)) return 0;
  pick = std::min((pick - shares.sun) / shares.map, 0x1.fffffep-1f);

  float row_fraction, column_fraction;
  const int row = RowSums().Find(u.y, row_fraction), column = ColumnSums(row).Find(pick, column_fraction);

  // Even within the pixel.
  const float top = std::cos(row * pixel_angle_), bottom = std::cos((row + 1) * pixel_angle_);
  const float z = mix(top, bottom, row_fraction), r = safe_sqrt(1 - z * z);
  const float azimuth = (column + column_fraction) * pixel_angle_;
  direction = {r * std::cos(azimuth), r * std::sin(azimuth), z};
  return Pdf(receiver, direction);
}

float EnvironmentLight::Pdf(const Receiver& receiver, float3 direction) const {
  const Shares shares = ShareOut(receiver);
  float pdf = 0;
  if (shares.map > 0) {
    const int row =
        std::min(static_cast<int>(std::acos(std::clamp(direction.z, -1.0f, 1.0f)) / pixel_angle_), rows_ - 1);
    float azimuth = std::atan2(direction.y, direction.x);
    if (azimuth < 0) azimuth += 2 * kPi;
    const int column = std::min(static_cast<int>(azimuth / pixel_angle_), columns_ - 1);
    const float* sums = &column_sums_[size_t(columns_) * row];
    pdf += shares.map * (sums[column] - (column > 0 ? sums[column - 1] : 0)) / row_sums_.back();
  }
  if (shares.sun > 0 && len_squared(direction - sun_.z) <= 2 * sun_one_minus_cos_) {
    pdf += shares.sun / (2 * kPi * sun_one_minus_cos_);
  }
  return pdf > 0 ? pdf / shares.Sum() : 0;
}

}  // namespace ccl
