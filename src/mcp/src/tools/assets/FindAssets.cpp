/*
 * Searches the asset library by words and source, with one implementation behind both find_hdris
 * and find_materials. An AssetKind, bound into the handler, supplies the asset type, the wording
 * and the key of the answer. The query is split into lower-case words, each of which must occur
 * somewhere in an asset's combined text. The answer also carries the sources and categories, so
 * that an agent can narrow its next search.
 */
#include <algorithm>
#include <iterator>
#include <set>
#include <sstream>

#include "assetlibrary/AssetLibrary.h"
#include "config/ServiceSettings.h"
#include "tools/Schema.h"
#include "tools/ToolSet.h"
#include "tools/assets/Assets.h"
#include "util/Text.h"
#include "world/World.h"

namespace mcp {
namespace {

// The description of the limit argument quotes this number too.
constexpr std::size_t kDefaultLimit = 20;

// The set drops repeated words: "Oak floor oak" becomes {"floor", "oak"}. A blank query gives an
// empty set.
std::set<std::string> SplitIntoWords(const std::string& query) {
  std::istringstream stream(util::ToLowerCase(query));
  // Keeps the splitting at white space independent of the global locale, which a new stream takes
  // over.
  stream.imbue(std::locale::classic());
  return {std::istream_iterator<std::string>(stream), {}};
}

bool Matches(const asslib::Asset& asset, const std::set<std::string>& words) {
  // The parts are joined by spaces, and a word holds no white space, so it can't match across two
  // parts.
  const std::string text =
      util::ToLowerCase(fmt::format("{} {} {} {}", asset.GetId(), asset.GetName(),
                                    fmt::join(asset.GetCategories(), " "), fmt::join(asset.GetTags(), " ")));
  // Finds parts of words as well, so "oak" matches "soaked". With no words all_of is true, and
  // everything is listed.
  return std::ranges::all_of(words, [&](const std::string& word) { return text.find(word) != text.npos; });
}

ToolOutcome FindAssets(const AssetKind& kind, const world::World& world, const json& arguments) {
  // Comes first because it fails the call when the library or its runtime state is missing. The
  // unchecked get of that state further down depends on it.
  const asslib::AssetIndex& index = GetAssetIndex(world);
  const std::set<std::string> words = SplitIntoWords(arguments.value("query", ""));
  const std::size_t limit = arguments.value("limit", kDefaultLimit);

  const auto& sources = index.GetSources(kind.type);
  std::optional<std::string> source;
  if (arguments.contains("source")) source = arguments["source"].get<std::string>();
  // An unknown source fails with the list of valid ones, since an empty result would look as if
  // nothing matched.
  if (source && !sources.contains(*source))
    Fail("There's no source '{}', the sources are {}.", *source, ToText(sources));

  json matches = json::array();
  std::size_t total = 0;
  // Nothing is sorted here: the order of GetAssets is the order of the answer, and it decides
  // which matches the limit cuts off.
  for (const asslib::AssetPtr& asset : index.GetAssets(kind.type, source)) {
    // The order of the conditions makes total count matches only, including those past the limit.
    // With a limit of 20 and 35 matches, 20 are returned and total_matches is 35.
    if (!Matches(*asset, words) || ++total > limit) continue;
    matches.push_back({{"id", asset->GetId()},
                       {"name", asset->GetName()},
                       {"source", asset->GetSource()},
                       {"categories", asset->GetCategories()},
                       {"tags", asset->GetTags()}});
  }
  json answer = {{kind.answer_key, matches},
                 {"total_matches", total},
                 {"sources", sources},
                 {"categories", index.GetCategories(kind.type, source)}};
  // A load error takes precedence over the note about the missing service, as there is room for
  // one note.
  if (const auto& error = world.ctx().get<const asslib::AssetLibraryRuntimeState>().error) {
    answer["note"] = fmt::format("Some assets may be missing, since the library couldn't be reloaded: {}", *error);
  } else if (config::GetServiceSettings().url.empty()) {
    answer["note"] =
        fmt::format("This Lumentide has no asset service, so only {} that the user saved can be found.", kind.plural);
  }
  return ToolResult::Json(answer);
}

Tool MakeFindAssetsTool(const AssetKind& kind, std::string title, std::string description) {
  const json properties = {
      {"query", MakeStringSchema("Words to search for. Leave out to list them all.")},
      {"source", MakeStringSchema("Only the assets of this source, one of the sources the tool returns.")},
      {"limit", MakeIntegerSchema({1, 100}, fmt::format("The number of {} to return, {} by default.", kind.answer_key,
                                                        kDefaultLimit))},
  };
  // std::bind_front stores its own copy of the kind, so the handler doesn't depend on the
  // reference passed in.
  return {
      .name = std::string(kind.search_tool),
      .title = std::move(title),
      .description = std::move(description),
      .input_schema = MakeObjectSchema(properties),
      .read_only = true,
      .progress_label = fmt::format("browsing the {}", kind.plural),
      .handler = std::bind_front(FindAssets, kind),
  };
}

}  // namespace

Tool MakeFindHdrisTool() {
  return MakeFindAssetsTool(
      kHdriAssets, "Find HDRIs",
      "Searches the HDRIs of Lumentide's asset library (Poly Haven), which set_environment applies with its hdri "
      "setting. Every word of the query must occur in the name, id, a category or a tag, e.g. 'sunset', 'overcast "
      "field' or 'studio'. Returns the matches, sorted by name, the sources and the categories.");
}

Tool MakeFindMaterialsTool() {
  return MakeFindAssetsTool(
      kMaterialAssets, "Find Materials",
      "Searches the materials of Lumentide's asset library: textured materials of Poly Haven, Lumentide's own "
      "materials (glass, metals, ...) and the materials the user saved. set_material applies one to a material of the "
      "scene with its asset setting. Every word of the query must occur in the name, id, a category or a tag, e.g. "
      "'oak floor', 'brick' or 'glass'. Returns the matches, sorted by name, the sources and the categories.");
}

}  // namespace mcp
