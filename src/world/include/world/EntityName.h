#pragma once

#include <string>

namespace world {

// Every entity that the world creates has one, which may be empty.
struct EntityName {
  std::string name;

  friend bool operator==(const EntityName&, const EntityName&) = default;
};

}  // namespace world
