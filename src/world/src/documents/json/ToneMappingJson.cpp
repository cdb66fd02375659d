#include "world/documents/Json.h"

namespace imaging {

void to_json(nlohmann::json& json, const ToneMappingData& tone_mapping) { json = util::WriteJson(tone_mapping); }

void from_json(const nlohmann::json& json, ToneMappingData& tone_mapping) {
  util::ReadLenient(json, tone_mapping);
  // Documents from before there was denoising look as they did.
  if (!json.is_object() || !json.contains("denoise")) tone_mapping.denoise = false;
}

}  // namespace imaging
