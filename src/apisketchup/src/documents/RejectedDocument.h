#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <unordered_set>

#include "util/UUID.h"
#include "world/Forward.h"

namespace su {

// A document that can't be read may still be somebody's work, written by a newer version for example. It stays with the
// model until the user sets something up in its place; this tells when. What the host changes doesn't count.
class RejectedDocument {
 public:
  // Takes the world as it is after the load.
  explicit RejectedDocument(const world::World& world);
  ~RejectedDocument();

  // What changes from the first of these calls to the second is the host's doing. Either may be repeated.
  void BeginHostEdits(const world::World& world);
  void EndHostEdits(const world::World& world);

  bool HasUserChangedSettings(const world::World& world) const;

 private:
  struct Settings;

  // What the user did to the settings, and how many there are.
  struct Changes {
    std::unordered_set<util::UUID> made;  // new or different
    std::unordered_set<util::UUID> removed;
    std::size_t setting_count = 0;
  };
  Changes FindChanges(const world::World& world) const;

  std::unique_ptr<Settings> untouched_;  // as they would be without the user
  std::optional<Changes> of_user_;       // while the host edits
};

}  // namespace su
