#include "assimp/CheckCollada.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <pugixml.hpp>
#include <sstream>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "assimp/DamagedFiles.h"

namespace importer {
namespace {

class ColladaChecker final : public pugi::xml_tree_walker {
 public:
  bool for_each(pugi::xml_node& node) override {
    const std::string_view name = node.name();
    if (name == "p") CheckCorners(node);
    if (name.ends_with("_array")) array_sizes_[node.attribute("id").value()] = node.attribute("count").as_double();
    if (name == "accessor") CheckAccessor(node);
    if (name == "vertex_weights") CheckWeights(node);
    if (name == "color" || std::string_view(node.parent().name()) == "vertex_weights") TrimFront(node);
    return true;
  }

  bool HasTrimmed() const { return has_trimmed_; }

 private:
  // Assimp reads corners for as long as there is text, and doesn't get past a letter.
  static void CheckCorners(const pugi::xml_node& list) {
    const std::string_view text = list.text().get();
    if (text.find_first_not_of("0123456789+- \t\r\n") != text.npos)
      RefuseDamagedFile("the corners of a face aren't numbers");
    const pugi::xml_node faces = list.parent();
    const bool needs_sizes = std::string_view(faces.name()) == "polylist" && faces.attribute("count").as_double() > 0;
    if (needs_sizes && !list.previous_sibling("vcount"))
      RefuseDamagedFile("a list of faces doesn't say how many corners they have");
  }

  // Assimp takes it on trust that what it reads lies in the array.
  void CheckAccessor(const pugi::xml_node& accessor) const {
    const char* const source = accessor.attribute("source").value();
    const auto array = array_sizes_.find(*source == '#' ? source + 1 : source);
    if (array == array_sizes_.end()) return;
    const double count = accessor.attribute("count").as_double(), stride = accessor.attribute("stride").as_double(1);
    // Lists that share an array by turns end before their last stride does.
    double width = 0;
    for (const pugi::xml_node value : accessor.children("param")) {
      width += std::string_view(value.attribute("type").value()) == "float4x4" ? 16 : 1;
    }
    const double end =
        accessor.attribute("offset").as_double() + (count - 1) * stride + std::min(std::max(width, 1.0), stride);
    if (count < 0 || end > array->second) RefuseDamagedFile(fmt::format("the list '{}' is too short", array->first));
  }

  // Assimp looks up the bones of each vertex, however many the list is said to have.
  static void CheckWeights(const pugi::xml_node& weights) {
    std::istringstream bone_counts(weights.child("vcount").text().get());
    const auto vertices = std::distance(std::istream_iterator<std::string>(bone_counts), {});
    if (weights.attribute("count").as_double() < static_cast<double>(vertices))
      RefuseDamagedFile("a skeleton lacks vertices");
  }

  // Assimp takes a blank before the first number for a number, or for none.
  void TrimFront(pugi::xml_node& list) {
    const std::string text = list.text().get();
    const std::size_t begin = text.find_first_not_of(" \t\r\n");
    if (begin == 0 || begin == text.npos) return;
    list.text().set(text.c_str() + begin);
    has_trimmed_ = true;
  }

  std::unordered_map<std::string, double> array_sizes_;
  bool has_trimmed_ = false;
};

}  // namespace

std::optional<std::string> CheckCollada(const util::Path& path) {
  pugi::xml_document document;
  const bool is_whole = document.load_file(path.ToString().c_str());
  ColladaChecker checker;
  document.traverse(checker);
  // What was read of a file that was cut short would look whole when it is written.
  if (!is_whole || !checker.HasTrimmed()) return std::nullopt;

  std::ostringstream text;
  document.save(text, "", pugi::format_raw);
  return std::move(text).str();
}

}  // namespace importer
