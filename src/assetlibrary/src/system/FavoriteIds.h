#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

namespace asslib {

struct StoredFavorites {
  std::optional<std::set<std::string>> ids;  // nothing when there is no file or, as the log says, it can't be read
  std::string error;                         // for the user, of a damaged file
};

// From the asset settings file, or while there is none from the settings of an older version. A damaged file is set
// aside, and a new one can take its place. Any thread may call it.
StoredFavorites ReadFavoriteIds();

// What the user has starred, also of assets that the library doesn't list at the moment. What was done in this run
// holds against whatever is read from the file.
class FavoriteIds {
 public:
  const std::set<std::string>& Get() const { return ids_; }
  void Set(const std::string& id, bool is_favorite);

  // Takes what ReadFavoriteIds gave.
  void Adopt(std::optional<std::set<std::string>> stored);
  // False, with a line in the log, when the file stays as it was.
  bool Save();

 private:
  void Apply(const std::string& id, bool is_favorite);

  std::set<std::string> ids_;
  std::map<std::string, bool> changes_;
};

}  // namespace asslib
