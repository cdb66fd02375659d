#include "assimp/DamagedFiles.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>

// Debian's Assimp ends the process where a file breaks what its readers take for granted. The functions of a program go
// before those of libraries, so this one is called instead, and the import alone fails.
namespace Assimp {
void aiAssertViolation(const char* expression, const char* file, int line);
void aiAssertViolation(const char* expression, const char*, int) {
  throw std::runtime_error(fmt::format("the file is damaged (Assimp expected: {})", expression));
}
}  // namespace Assimp

namespace importer {
namespace {

[[noreturn]] void Refuse(const std::string& damage) { throw std::runtime_error("the file is damaged: " + damage); }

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
    if (text.find_first_not_of("0123456789+- \t\r\n") != text.npos) Refuse("the corners of a face aren't numbers");
    const pugi::xml_node faces = list.parent();
    const bool needs_sizes = std::string_view(faces.name()) == "polylist" && faces.attribute("count").as_double() > 0;
    if (needs_sizes && !list.previous_sibling("vcount"))
      Refuse("a list of faces doesn't say how many corners they have");
  }

  // Assimp takes it on trust that what it reads lies in the array.
  void CheckAccessor(const pugi::xml_node& accessor) const {
    const char* const source = accessor.attribute("source").value();
    const auto array = array_sizes_.find(*source == '#' ? source + 1 : source);
    if (array == array_sizes_.end()) return;
    const double count = accessor.attribute("count").as_double(), stride = accessor.attribute("stride").as_double(1);
    const double end = accessor.attribute("offset").as_double() + count * stride;
    if (count < 0 || end > array->second) Refuse(fmt::format("the list '{}' is too short", array->first));
  }

  // Assimp looks up the bones of each vertex, however many the list is said to have.
  static void CheckWeights(const pugi::xml_node& weights) {
    std::istringstream bone_counts(weights.child("vcount").text().get());
    const auto vertices = std::distance(std::istream_iterator<std::string>(bone_counts), {});
    if (weights.attribute("count").as_double() < static_cast<double>(vertices)) Refuse("a skeleton lacks vertices");
  }

  std::unordered_map<std::string, double> array_sizes_;
};

void CheckCollada(const util::Path& path) {
  pugi::xml_document document;
  document.load_file(path.ToString().c_str());
  ColladaChecker checker;
  document.traverse(checker);
}

bool IsBase64(std::string_view text) {
  const std::size_t size = text.find_last_not_of('=') + 1, padding = text.size() - size;
  const auto is_digit = [](unsigned char c) { return c < 128 && (std::isalnum(c) != 0 || c == '+' || c == '/'); };
  return std::ranges::all_of(text.substr(0, size), is_digit) &&
         (padding == 0 || (padding <= 2 && text.size() % 4 == 0));
}

// Assimp frees a picture twice when its text can't be decoded. Only text files hold pictures as text.
void CheckFbx(const util::Path& path) {
  std::ifstream file(path.ToString(), std::ios::binary);
  constexpr std::string_view kContent = "Content:";
  bool is_picture = false;
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with("Kaydara FBX Binary")) return;
    std::string_view rest = line;
    const auto skip = [&](const char* signs) {
      rest.remove_prefix(std::min(rest.find_first_not_of(signs), rest.size()));
    };
    skip(" \t");
    if (rest.starts_with(kContent)) {
      is_picture = true;
      rest.remove_prefix(kContent.size());
    }
    // Quoted texts, which may go on for lines, up to a bracket or the next key.
    for (skip(" ,\t\r"); is_picture && !rest.empty(); skip(" ,\t\r")) {
      const bool is_text = rest.front() == '"';
      const std::size_t end = is_text ? rest.find('"', 1) : rest.npos;
      is_picture = is_text || rest.find_first_of(":}") == rest.npos;
      if (!is_picture) break;
      if (end == rest.npos || !IsBase64(rest.substr(1, end - 1))) Refuse("a picture in it can't be decoded");
      rest.remove_prefix(end + 1);
    }
  }
}

}  // namespace

void CheckForDamage(const util::Path& path, const std::string& extension) {
  if (extension == ".dae") CheckCollada(path);
  if (extension == ".fbx") CheckFbx(path);
}

}  // namespace importer
