#pragma once

#include <set>
#include <string>

namespace asslib {

// What a material pack tells of itself.
struct MaterialPackDescriptor {
  std::string id;
  std::string material_name;
  std::string author;
  std::string category;
  std::set<std::string> tags;

  // The name of a new pack's archive: a plain file name, whatever the material is called.
  std::string GenerateFilename() const;
};

}  // namespace asslib
