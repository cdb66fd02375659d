#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

namespace asslib {

// From the asset settings file, or while there is none from the settings of an older version. Nothing when there is
// neither or, with a line in the log, when it can't be read; throws for a settings file that holds something else. Any
// thread may call it.
std::optional<std::set<std::string>> ReadFavoriteIds();

// What the user has starred, also of assets that the library doesn't list at the moment. What was done in this run
// holds against whatever is read from the file.
class FavoriteIds {
 public:
  const std::set<std::string>& Get() const { return ids_; }
  void Set(const std::string& id, bool is_favorite);

  // Takes what ReadFavoriteIds gave.
  void Adopt(std::optional<std::set<std::string>> stored);
  // Failures are logged, and leave the file as it was.
  void Save();

 private:
  void Apply(const std::string& id, bool is_favorite);

  std::set<std::string> ids_;
  std::map<std::string, bool> changes_;
};

}  // namespace asslib
