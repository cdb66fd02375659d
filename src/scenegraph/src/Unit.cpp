/*
 * Finds the symbol and the kind of a unit in one table. Both public functions go through GetInfo,
 * so a new unit needs just one more row.
 */
#include "scenegraph/Unit.h"

#include <algorithm>
#include <iterator>

namespace scenegraph {

namespace {

struct UnitInfo {
  Unit unit;
  const char* symbol;
  UnitType type;
};

// Rows are found by their unit, so their order is free except for the first, which serves as the
// fallback.
constexpr UnitInfo kUnits[] = {
    {Unit::kNone, "", UnitType::kNone},
    {Unit::kDegree, "°", UnitType::kAngle},
    {Unit::kCentimeter, "cm", UnitType::kLength},
    {Unit::kFoot, "ft", UnitType::kLength},
    {Unit::kInch, "in", UnitType::kLength},
    {Unit::kMeter, "m", UnitType::kLength},
    {Unit::kMillimeter, "mm", UnitType::kLength},
    {Unit::kYard, "yd", UnitType::kLength},
    {Unit::kSquareCentimeter, "sq cm", UnitType::kArea},
    {Unit::kSquareFoot, "sq ft", UnitType::kArea},
    {Unit::kSquareInch, "sq in", UnitType::kArea},
    {Unit::kSquareMeter, "sq m", UnitType::kArea},
    {Unit::kSquareMillimeter, "sq mm", UnitType::kArea},
    {Unit::kSquareYard, "sq yd", UnitType::kArea},
    {Unit::kWatt, "W", UnitType::kPower},
};

const UnitInfo& GetInfo(Unit unit) {
  const auto found = std::ranges::find(kUnits, unit, &UnitInfo::unit);
  // A unit without a row is treated as kNone, so callers get a valid symbol pointer in that case
  // too.
  return found == std::end(kUnits) ? kUnits[0] : *found;
}

}  // namespace

const char* ToString(Unit unit) { return GetInfo(unit).symbol; }
UnitType GetUnitType(Unit unit) { return GetInfo(unit).type; }

}  // namespace scenegraph
