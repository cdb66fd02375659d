#include "assimp/CheckCollada.h"

#include <fmt/format.h>

#include <iterator>
#include <pugixml.hpp>
#include <sstream>
#include <string>
#include <string_view>
#include <unordered_map>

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
    return true;
  }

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
    const double end = accessor.attribute("offset").as_double() + count * stride;
    if (count < 0 || end > array->second) RefuseDamagedFile(fmt::format("the list '{}' is too short", array->first));
  }

  // Assimp looks up the bones of each vertex, however many the list is said to have.
  static void CheckWeights(const pugi::xml_node& weights) {
    std::istringstream bone_counts(weights.child("vcount").text().get());
    const auto vertices = std::distance(std::istream_iterator<std::string>(bone_counts), {});
    if (weights.attribute("count").as_double() < static_cast<double>(vertices))
      RefuseDamagedFile("a skeleton lacks vertices");
  }

  std::unordered_map<std::string, double> array_sizes_;
};

}  // namespace

void CheckCollada(const util::Path& path) {
  pugi::xml_document document;
  document.load_file(path.ToString().c_str());
  ColladaChecker checker;
  document.traverse(checker);
}

}  // namespace importer
