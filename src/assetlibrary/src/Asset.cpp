/*
 * Fetches those of an asset's files that are not on the disk yet, and orders assets by name.
 */
#include "assetlibrary/Asset.h"

#include <tuple>
#include <utility>

namespace asslib {

Asset::Asset(AssetInfo info, util::Path path) : info_(std::move(info)), path_(std::move(path)) {}

void Asset::ResolveFiles(std::stop_token stop) const {
  for (const FilePtr& file : GetFilesToResolve(stop)) {
    if (!file->IsAvailableAsLocalFile()) file->Resolve(stop);
  }
}

bool CompareAssetPtr::operator()(const AssetPtr& a, const AssetPtr& b) const {
  // The id breaks ties, so two assets of one name still count as different.
  return std::tie(a->GetName(), a->GetId()) < std::tie(b->GetName(), b->GetId());
}

}  // namespace asslib
