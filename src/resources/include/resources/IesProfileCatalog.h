#pragma once

#include <string>
#include <vector>

#include "world/scene/Light.h"

// The light profiles that come with the program.
namespace resources {

struct IesProfileProvenance {
  std::string kind;
  std::string author;
  bool measured_fixture_data = false;
  float reference_lumens = 0;
};

struct BuiltinIesProfile {
  std::string id;
  std::string description;
  std::string profile_resource;    // path of the photometric file
  std::string thumbnail_resource;  // path of its picture
  IesProfileProvenance provenance;
  world::IesProfile profile;
};

// Changes whenever previews that were made before no longer fit.
int GetIesPreviewSceneVersion();

// In the order of the gallery.
const std::vector<BuiltinIesProfile>& GetBuiltinIesProfileCatalog();
// Null when no profile has the id.
const BuiltinIesProfile* FindBuiltinIesProfile(const std::string& id);
const BuiltinIesProfile& GetDefaultBuiltinIesProfile();

}  // namespace resources
