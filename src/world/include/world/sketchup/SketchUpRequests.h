#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "cgmath/Size.h"
#include "cgmath/Vector.h"
#include "world/scene/Light.h"

// Changes that only the host can make, because they belong to its model. Lengths are in metres.
namespace world {

struct SketchUpLightRequest {
  enum class Kind : std::uint32_t { kAdd = 0, kMove = 1, kRemove = 2 };

  std::uint64_t id = 0;
  Kind kind = Kind::kAdd;
  LightType type = LightType::kPoint;  // of the light to add
  std::int64_t persistent_id = -1;     // of the light to move or remove
  std::optional<cgmath::Vector3f> position;
  std::optional<cgmath::Vector3f> direction;
  std::optional<cgmath::Size<float>> size;  // of an area light
  std::string name;
};

struct SketchUpLightAnswer {
  std::int64_t persistent_id = -1;  // of the light that the host made or changed
  std::string error;                // empty when it was done
};

struct SketchUpCameraRequest {
  std::uint64_t id = 0;
  cgmath::Vector3f eye;
  cgmath::Vector3f target;
};

// The asker appends a request with the next id, and later takes the answer that comes back under that id.
template <class Request, class Answer>
struct SketchUpRequests {
  std::uint64_t next_id = 1;
  std::vector<Request> requests;  // not yet handed to the host
  std::unordered_map<std::uint64_t, Answer> answers;
};

// Context values, there only inside the host. The answer about the camera is an error text, empty when it was moved.
using SketchUpLightRequests = SketchUpRequests<SketchUpLightRequest, SketchUpLightAnswer>;
using SketchUpCameraRequests = SketchUpRequests<SketchUpCameraRequest, std::string>;

}  // namespace world
