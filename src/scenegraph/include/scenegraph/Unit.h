#pragma once

#include <cstdint>

namespace scenegraph {

// What the value of an input is shown in. Nothing converts by it.
enum class Unit : std::int32_t {
  kNone = 1,
  kDegree,
  kCentimeter,
  kFoot,
  kInch,
  kMeter,
  kMillimeter,
  kYard,
  kSquareCentimeter,
  kSquareFoot,
  kSquareInch,
  kSquareMeter,
  kSquareMillimeter,
  kSquareYard,
  kWatt
};

enum class UnitType : std::int32_t { kNone = 1, kAngle, kLength, kArea, kPower };

// The symbol; empty for kNone.
const char* ToString(Unit unit);
UnitType GetUnitType(Unit unit);

}  // namespace scenegraph
