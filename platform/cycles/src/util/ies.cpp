#include "util/ies.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "util/math.h"

namespace ccl {
namespace {

constexpr std::string_view kSpace = " \t\r\n\v\f";
constexpr float kDegrees = 180 / kPi;

// Turns candela into a factor on a light's strength: 177.83 lumens a watt, over the full sphere.
constexpr float kCandelaToStrength = 4 * kPi / 177.83f;

// Reads numbers that are separated by any white space and commas.
class NumberReader {
 public:
  explicit NumberReader(std::string_view text) : text_(text) {}

  bool Read(float& number) {
    const std::size_t start = text_.find_first_not_of(" \t\r\n\v\f,");
    if (start == std::string_view::npos) return false;
    text_.remove_prefix(start);
    if (text_.front() == '+') text_.remove_prefix(1);

    const auto [end, error] = std::from_chars(text_.data(), text_.data() + text_.size(), number);
    if (error != std::errc() || !std::isfinite(number)) return false;
    text_.remove_prefix(static_cast<std::size_t>(end - text_.data()));
    return true;
  }

  // Every number takes at least two characters, so a count that can't be true is refused before memory is taken.
  bool ReadCount(std::size_t& count) {
    float number = 0;
    if (!Read(number) || number < 1 || number > static_cast<float>(text_.size())) return false;
    count = static_cast<std::size_t>(number);
    return true;
  }

  bool ReadList(std::vector<float>& numbers, std::size_t count) {
    if (count > text_.size()) return false;
    numbers.resize(count);
    return std::ranges::all_of(numbers, [&](float& number) { return Read(number); });
  }

 private:
  std::string_view text_;
};

std::string_view Trim(std::string_view text) {
  const std::size_t start = text.find_first_not_of(kSpace);
  if (start == std::string_view::npos) return {};
  return text.substr(start, text.find_last_not_of(kSpace) - start + 1);
}

// Moves the text behind its TILT line. The value of that line is empty if there is none.
std::string_view TakeTilt(std::string_view& text) {
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = Trim(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.starts_with("TILT=")) return Trim(line.substr(5));
  }
  return {};
}

// Where an angle lies in a list: the entry below it and the share of the next. False outside the list.
bool Locate(const std::vector<float>& angles, float angle, std::size_t& index, float& fraction) {
  constexpr float kTolerance = 1e-3f;
  if (!(angle >= angles.front() - kTolerance && angle <= angles.back() + kTolerance)) return false;

  const auto above = std::upper_bound(angles.begin() + 1, angles.end(), angle);
  index = static_cast<std::size_t>(above - angles.begin()) - 1;
  fraction = 0;
  if (above == angles.end()) {
    index = angles.size() - 1;
  } else if (*above > angles[index]) {
    fraction = saturate((angle - angles[index]) / (*above - angles[index]));
  }
  return true;
}

// How intensities go on beyond the end of a list of angles.
enum class Beyond { kSame, kMirrored, kAround };

// The four entries around a place in a list, and their shares on a smooth curve through all entries (Catmull-Rom).
struct Neighbours {
  Neighbours(std::size_t count, std::size_t below, float x, Beyond start, Beyond end) {
    const auto last = static_cast<std::ptrdiff_t>(count) - 1;
    for (int i = 0; i < 4; ++i) {
      std::ptrdiff_t index = static_cast<std::ptrdiff_t>(below) + i - 1;
      if (index < 0) index = start == Beyond::kMirrored ? 1 : start == Beyond::kAround ? last - 1 : 0;
      if (index > last) index = end == Beyond::kMirrored ? last - 1 : end == Beyond::kAround ? 1 : last;
      entries[i] = static_cast<std::size_t>(std::clamp(index, std::ptrdiff_t{0}, last));
    }
    shares[0] = 0.5f * x * (-1 + x * (2 - x));
    shares[1] = 1 + 0.5f * x * x * (-5 + 3 * x);
    shares[2] = 0.5f * x * (1 + x * (4 - 3 * x));
    shares[3] = 0.5f * x * x * (x - 1);
  }

  std::size_t entries[4];
  float shares[4];
};

}  // namespace

bool IESFile::load(const std::string& ies) {
  std::string_view text = ies;
  const std::string_view tilt = TakeTilt(text);
  if (tilt != "NONE" && tilt != "INCLUDE") return false;
  NumberReader reader(text);

  // The tilt table says how the lamp's output depends on its position. Luminaires here are rated as they hang.
  if (tilt == "INCLUDE") {
    float orientation = 0;
    std::size_t pairs = 0;
    std::vector<float> ignored;
    if (!reader.Read(orientation) || !reader.ReadCount(pairs) || !reader.ReadList(ignored, pairs * 2)) return false;
  }

  float lamps, lumens, multiplier, type, units, width, length, height, ballast, ballast_lamp, watts;
  std::size_t vertical_count, horizontal_count;
  const bool has_header = reader.Read(lamps) && reader.Read(lumens) && reader.Read(multiplier) &&
                          reader.ReadCount(vertical_count) && reader.ReadCount(horizontal_count) && reader.Read(type) &&
                          reader.Read(units) && reader.Read(width) && reader.Read(length) && reader.Read(height) &&
                          reader.Read(ballast) && reader.Read(ballast_lamp) && reader.Read(watts);
  if (!has_header || !(type == 1 || type == 2 || type == 3)) return false;

  std::vector<float> vertical, horizontal, intensity;
  if (!reader.ReadList(vertical, vertical_count) || !reader.ReadList(horizontal, horizontal_count) ||
      !reader.ReadList(intensity, vertical_count * horizontal_count) || !std::ranges::is_sorted(vertical) ||
      !std::ranges::is_sorted(horizontal)) {
    return false;
  }

  const float scale = multiplier * ballast * ballast_lamp * kCandelaToStrength;
  for (float& value : intensity) {
    value *= scale;
    if (!(value >= 0 && value < 1e30f)) value = 0;
  }

  photometry_ = static_cast<Photometry>(static_cast<int>(type));
  vertical_ = std::move(vertical);
  horizontal_ = std::move(horizontal);
  intensity_ = std::move(intensity);
  beam_ = measure_beam();
  return true;
}

float3 IESFile::direction_of(float vertical, float horizontal) const {
  const float v = vertical / kDegrees, h = horizontal / kDegrees;
  switch (photometry_) {
    case Photometry::kTypeC:
      return {-std::sin(v) * std::sin(h), -std::sin(v) * std::cos(h), -std::cos(v)};
    case Photometry::kTypeB:
      return {std::sin(h), std::cos(h) * std::sin(v), -std::cos(h) * std::cos(v)};
    case Photometry::kTypeA:
      return {std::cos(v) * std::sin(h), std::sin(v), -std::cos(v) * std::cos(h)};
  }
  return {};
}

IESFile::Beam IESFile::measure_beam() const {
  // The table's own steps are as fine as its beam. Between two entries it may still end anywhere.
  struct Cell {
    float middle, half_size;
  };
  const auto divide = [](const std::vector<float>& angles, int parts) {
    std::vector<Cell> cells;
    for (std::size_t i = 1; i < angles.size(); ++i) {
      const float size = (angles[i] - angles[i - 1]) / static_cast<float>(parts);
      for (int part = 0; part < parts && size > 0; ++part) {
        cells.push_back({angles[i - 1] + (static_cast<float>(part) + 0.5f) * size, 0.5f * size});
      }
    }
    if (cells.empty()) cells.push_back({angles.front(), 0.5f});
    return cells;
  };

  struct Part {
    float3 direction;
    float solid_angle, intensity, half_size;
  };
  std::vector<Part> parts;
  const std::vector<Cell> columns = divide(horizontal_, 1);
  for (const Cell& row : divide(vertical_, 4)) {
    for (const Cell& column : columns) {
      const float3 direction = direction_of(row.middle, column.middle);
      const float to_pole = photometry_ == Photometry::kTypeC   ? direction.z
                            : photometry_ == Photometry::kTypeB ? direction.x
                                                                : direction.y;
      const float solid_angle = row.half_size * column.half_size * safe_sqrt(1 - sqr(to_pole));
      // What the table leaves to symmetry.
      for (const float x : {direction.x, -direction.x}) {
        for (const float y : {direction.y, -direction.y}) {
          const float3 mirrored{x, y, direction.z};
          parts.push_back({mirrored, solid_angle, evaluate(mirrored), row.half_size});
        }
      }
    }
  }

  Beam beam;
  float highest = 0;
  float3 sum{};
  for (const Part& part : parts) {
    sum += part.direction * (part.intensity * part.solid_angle);
    if (part.intensity > highest) highest = part.intensity, beam.brightest = part.direction;
  }
  beam.axis = safe_normalize(sum, beam.axis);

  constexpr float kBright = 0.05f;
  float spread = 0;  // degrees
  for (const Part& part : parts) {
    if (part.intensity < kBright * highest) continue;
    const float angle = std::acos(std::clamp(dot(part.direction, beam.axis), -1.0f, 1.0f)) * kDegrees;
    spread = std::max(spread, angle + 2 * part.half_size);
  }
  beam.cos_spread = std::cos(std::min(spread, 180.0f) / kDegrees);

  float solid_angle_inside = 0, solid_angle_outside = 0;
  for (const Part& part : parts) {
    const bool is_inside = dot(part.direction, beam.axis) >= beam.cos_spread;
    (is_inside ? beam.inside : beam.outside) += part.intensity * part.solid_angle;
    (is_inside ? solid_angle_inside : solid_angle_outside) += part.solid_angle;
  }
  if (solid_angle_inside > 0) beam.inside /= solid_angle_inside;
  if (solid_angle_outside > 0) beam.outside /= solid_angle_outside;
  return beam;
}

float IESFile::evaluate(float3 direction) const {
  if (intensity_.empty()) return 0;

  // Type C counts from the beam's axis and around it. A and B count up and sideways from the axis, on a globe whose
  // poles are at the top for A and at the sides for B.
  float vertical = 0, horizontal = 0;
  const auto latitude = [](float sine) { return std::asin(std::clamp(sine, -1.0f, 1.0f)) * kDegrees; };
  switch (photometry_) {
    case Photometry::kTypeC:
      vertical = std::acos(std::clamp(-direction.z, -1.0f, 1.0f)) * kDegrees;
      horizontal = std::atan2(-direction.x, -direction.y) * kDegrees;
      if (horizontal < 0) horizontal += 360;
      break;
    case Photometry::kTypeB:
      vertical = std::atan2(direction.y, -direction.z) * kDegrees;
      horizontal = latitude(direction.x);
      break;
    case Photometry::kTypeA:
      vertical = latitude(direction.y);
      horizontal = std::atan2(direction.x, -direction.z) * kDegrees;
      break;
  }

  // A list that covers a half or a quarter stands for a luminaire that is symmetric.
  if (photometry_ == Photometry::kTypeC) {
    const float first = horizontal_.front(), last = horizontal_.back();
    if (horizontal_.size() == 1) {
      horizontal = first;
    } else if (first == 0 && last <= 180) {
      if (horizontal > 180) horizontal = 360 - horizontal;
      if (last <= 90 && horizontal > 90) horizontal = 180 - horizontal;
    } else if (first == 90 && last == 270 && (horizontal < 90 || horizontal > 270)) {
      horizontal = horizontal < 90 ? 180 - horizontal : 540 - horizontal;
    }
  } else {
    if (horizontal_.front() == 0) horizontal = std::fabs(horizontal);
    if (vertical_.front() == 0) vertical = std::fabs(vertical);
  }

  std::size_t row, column;
  float row_fraction, column_fraction;
  if (!Locate(horizontal_, horizontal, row, row_fraction) || !Locate(vertical_, vertical, column, column_fraction)) {
    return 0;
  }
  const bool is_circle = horizontal_.back() - horizontal_.front() >= 360;
  const Beyond around = is_circle ? Beyond::kAround : Beyond::kMirrored;
  const Neighbours rows(horizontal_.size(), row, row_fraction, around, around);
  const Neighbours columns(vertical_.size(), column, column_fraction,
                           vertical_.front() == 0 ? Beyond::kMirrored : Beyond::kSame, Beyond::kSame);
  float sum = 0;
  for (int h = 0; h < 4; ++h) {
    for (int v = 0; v < 4; ++v) {
      sum += rows.shares[h] * columns.shares[v] * intensity_[rows.entries[h] * vertical_.size() + columns.entries[v]];
    }
  }
  return std::max(sum, 0.0f);
}

}  // namespace ccl
