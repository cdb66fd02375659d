/*
 * Turns lists of light and camera requests into the text of a JSON array. Both public functions go
 * through WriteArray, where the type of the request picks the ToJson overload. Lengths in metres
 * leave as inches, so 2 becomes about 78.74.
 */
#include "apisketchup/RequestJson.h"

#include <nlohmann/json.hpp>

#include "world/documents/Json.h"

namespace su {
namespace {

constexpr double kInchesPerMetre = 39.37007874015748;

nlohmann::json ToJson(const cgmath::Vector3f& v, double scale) { return {v.x * scale, v.y * scale, v.z * scale}; }

nlohmann::json ToJson(const world::SketchUpLightRequest& request) {
  using enum world::SketchUpLightRequest::Kind;
  nlohmann::json json = {{"id", request.id}};
  if (request.kind == kAdd) {
    json["kind"] = "add";
    json["type"] = request.type;
  } else {
    // Whatever is neither an add nor a move goes out as a removal.
    json["kind"] = request.kind == kMove ? "move" : "remove";
    json["persistent_id"] = request.persistent_id;
  }
  // An optional that is empty leaves its key out instead of writing null.
  if (request.position) json["position"] = ToJson(*request.position, kInchesPerMetre);
  if (request.direction) json["direction"] = ToJson(*request.direction, 1.0);
  if (request.size) json["size"] = {request.size->width * kInchesPerMetre, request.size->height * kInchesPerMetre};
  if (!request.name.empty()) json["name"] = request.name;
  return json;
}

nlohmann::json ToJson(const world::SketchUpCameraRequest& request) {
  return {{"id", request.id},
          {"eye", ToJson(request.eye, kInchesPerMetre)},
          {"target", ToJson(request.target, kInchesPerMetre)}};
}

template <class Request>
std::string WriteArray(const std::vector<Request>& requests) {
  // Made an array explicitly, since a default value would print an empty list as null.
  nlohmann::json array = nlohmann::json::array();
  for (const Request& request : requests) array.push_back(ToJson(request));
  // Text that is not valid UTF-8, as a name may be, gets replacement characters here instead of
  // making dump throw.
  return array.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

}  // namespace

std::string LightRequestsToJson(const std::vector<world::SketchUpLightRequest>& requests) {
  return WriteArray(requests);
}

std::string CameraRequestsToJson(const std::vector<world::SketchUpCameraRequest>& requests) {
  return WriteArray(requests);
}

}  // namespace su
