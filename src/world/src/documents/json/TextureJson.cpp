/*
 * Reads and writes textures as JSON, including the forms that older documents used. The two image
 * kinds share one pair of templates, which go through a table of fields and then treat the mapping
 * and the size by themselves, since those are a variant and an optional. TextureData picks the
 * kind by name and passes its data on to the overload for that kind.
 */
#include <algorithm>
#include <stdexcept>

#include "documents/json/KindJson.h"
#include "world/documents/Json.h"

namespace world {

namespace {

constexpr const char* kBox = "box";
constexpr const char* kUv = "uv";

// Scalars that both image kinds have, and those that one of them has.
constexpr auto GetImageFields(const ImageTexture&) {
  using util::JsonField;
  // The writer and the reader both walk this table, so a field that is added here is both saved
  // and loaded. Changing a key makes the reader pass over the values in existing documents.
  return std::tuple{
      JsonField{"image_id", &ImageTexture::image_id},
      JsonField{"wrap_mode", &ImageTexture::wrap_mode},
      JsonField{"invert", &ImageTexture::invert},
      JsonField{"color_space", &ImageTexture::color_space},
      JsonField{"colorize_params", &ImageTexture::colorize_params},
  };
}

// The argument only selects the overload and its value is not used.
constexpr auto GetImageFields(const FloatImageTexture&) {
  using util::JsonField;
  return std::tuple{
      JsonField{"image_id", &FloatImageTexture::image_id},   JsonField{"multiplier", &FloatImageTexture::multiplier},
      JsonField{"wrap_mode", &FloatImageTexture::wrap_mode}, JsonField{"invert", &FloatImageTexture::invert},
      JsonField{"channel", &FloatImageTexture::channel},     JsonField{"color_space", &FloatImageTexture::color_space},
  };
}

// A mapping_type decides alone, and the older keys are looked at only if it is missing. A document
// that has both forms therefore gets the newer one.
ImageMapping ReadMapping(const nlohmann::json& json) {
  if (const auto type = json.find("mapping_type"); type != json.end()) {
    const auto name = type->get<std::string>();
    if (name == kBox) return json.value("box_mapping", BoxMapping{});
    if (name == kUv) return json.value("uv_mapping", UvMapping{});
    // An unknown name gives a default UV mapping instead of an error.
    return UvMapping{};
  }

  // Documents before there was a box mapping with a transform.
  const auto mapping = json.find("mapping");
  const auto uv_transform = json.find("uv_transform");
  // A document without a transform gets a default one. This mapping is the result unless the old
  // mapping is a box, so no mapping at all also means UV.
  const UvMapping uv{uv_transform == json.end() ? Transform2D{} : uv_transform->get<Transform2D>()};
  if (mapping == json.end() || mapping->get<TextureMapping>() != TextureMapping::kBox) return uv;

  // Old boxes start with a blend of 0 and not with the default of BoxMapping: without box_blend
  // the result is 0, with a box_blend of 0.3 it is 0.3.
  BoxMapping box{.blend = 0.0f};
  if (const auto blend = json.find("box_blend"); blend != json.end()) util::ReadJson(*blend, box.blend);
  return box;
}

template <class T>
nlohmann::json WriteImageTexture(const T& texture) {
  const T defaults;
  nlohmann::json json;
  const auto write = [&](const auto& field) {
    json[field.key] = util::WriteJson(texture.*field.member, defaults.*field.member);
  };
  // The fold calls write once for each field, in the order of the table.
  std::apply([&](const auto&... field) { (write(field), ...); }, GetImageFields(texture));

  if (const auto* box = std::get_if<BoxMapping>(&texture.mapping)) {
    json["mapping_type"] = kBox;
    json["box_mapping"] = *box;
  } else {
    json["mapping_type"] = kUv;
    json["uv_mapping"] = std::get<UvMapping>(texture.mapping);
  }
  if (texture.texture_size_meters) json["texture_size_meters"] = *texture.texture_size_meters;
  return json;
}

template <class T>
void ReadImageTexture(const nlohmann::json& json, T& texture) {
  // Starts from the defaults, so that a key which is missing doesn't keep a value from before the
  // read.
  texture = {};
  if (!json.is_object()) return;

  const auto read = [&](const auto& field) {
    if (const auto found = json.find(field.key); found != json.end()) util::ReadJson(*found, texture.*field.member);
  };
  std::apply([&](const auto&... field) { (read(field), ...); }, GetImageFields(texture));

  if (const auto size = json.find("texture_size_meters"); size != json.end()) {
    // The optional is filled only if the key is there, which keeps an unset size apart from one
    // that was given.
    size->get_to(texture.texture_size_meters.emplace());
  }
  texture.mapping = ReadMapping(json);
}

}  // namespace

void to_json(nlohmann::json& json, const Texture& texture) { json = {{"type", texture.type}, {"data", texture.data}}; }

void from_json(const nlohmann::json& json, Texture& texture) {
  texture = {};
  if (!json.is_object()) return;
  if (const auto type = json.find("type"); type != json.end()) type->get_to(texture.type);
  if (const auto data = json.find("data"); data != json.end()) data->get_to(texture.data);
}

void to_json(nlohmann::json& json, const TextureData& texture) {
  const auto data = std::visit([](const auto& kind) { return nlohmann::json(kind); }, texture);
  json = WriteKind(GetName(GetTextureType(texture)), data);
}

void from_json(const nlohmann::json& json, TextureData& texture) {
  // Stricter than the reader of Texture, which takes defaults for missing members: without a type
  // there is no way to tell which alternative the data belongs to.
  if (!json.is_object() || !json.contains("type") || !json.contains("data")) {
    throw std::runtime_error("JSON object does not contain 'type' or 'data' fields for texture");
  }
  const auto type = json.at("type").get<TextureType>();
  // The index is the position in kTextureTypes and not the value of the enum, so that list must
  // follow the order of the variant. The third type in the list, for example, selects alternative
  // 2.
  const auto index = std::ranges::find(kTextureTypes, type) - kTextureTypes.begin();
  ReadKind(json.at("data"), static_cast<std::size_t>(index), texture);
}

void to_json(nlohmann::json& json, const ImageTexture& texture) { json = WriteImageTexture(texture); }

void from_json(const nlohmann::json& json, ImageTexture& texture) { ReadImageTexture(json, texture); }

void to_json(nlohmann::json& json, const FloatImageTexture& texture) { json = WriteImageTexture(texture); }

void from_json(const nlohmann::json& json, FloatImageTexture& texture) { ReadImageTexture(json, texture); }

}  // namespace world
