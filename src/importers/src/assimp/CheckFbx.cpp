#include "assimp/CheckFbx.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <istream>
#include <sstream>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "assimp/DamagedFiles.h"
#include "util/Files.h"

namespace importer {
namespace {

// Which models stand in which. Assimp goes down from each to those in it, and never comes back from a loop.
class ModelTree {
 public:
  void Add(std::string_view key, const std::vector<std::string>& values) {
    const auto get_id = [&](std::size_t index) { return std::strtoull(values[index].c_str(), nullptr, 10); };
    if (key == "Model" && !values.empty()) models_.insert(get_id(0));
    if (key == "C" && values.size() >= 3 && !IsOfProperty(values)) connections_.emplace_back(get_id(1), get_id(2));
  }

  // Takes away the models that stand in no other, again and again: those in a loop remain.
  void Check() const {
    std::unordered_map<std::uint64_t, std::vector<std::uint64_t>> children;
    std::unordered_map<std::uint64_t, std::size_t> parent_counts;
    for (const auto& [child, parent] : connections_) {
      if (!models_.contains(child)) continue;  // other objects may well form loops, as a skin and its bones do
      children[parent].push_back(child);
      ++parent_counts[child];
    }
    std::vector<std::uint64_t> free;
    for (const auto& [parent, _] : children) {
      if (!parent_counts.contains(parent)) free.push_back(parent);
    }
    while (!free.empty()) {
      const auto node = children.extract(free.back());
      free.pop_back();
      if (node.empty()) continue;
      for (const std::uint64_t child : node.mapped()) {
        if (--parent_counts[child] == 0) free.push_back(child);
      }
    }
    if (!children.empty()) RefuseDamagedFile("an object in it contains itself");
  }

 private:
  static bool IsOfProperty(const std::vector<std::string>& values) {
    return values[0] == "PP" || (values[0] == "OP" && values.size() > 3 && !values[3].empty());
  }

  std::unordered_set<std::uint64_t> models_;
  std::vector<std::pair<std::uint64_t, std::uint64_t>> connections_;  // child and parent
};

bool IsBase64(std::string_view text) {
  const std::size_t size = text.find_last_not_of('=') + 1, padding = text.size() - size;
  const auto is_digit = [](unsigned char c) { return c < 128 && (std::isalnum(c) != 0 || c == '+' || c == '/'); };
  return std::ranges::all_of(text.substr(0, size), is_digit) &&
         (padding == 0 || (padding <= 2 && text.size() % 4 == 0));
}

// Refuses pictures whose text can't be decoded, which Assimp frees twice. Only text files hold pictures as text.
ModelTree ReadText(std::istream& file) {
  ModelTree tree;
  std::string key;  // which holds up to the next key or bracket, which may be lines away
  std::vector<std::string> values;
  for (std::string line; std::getline(file, line);) {
    std::string_view rest = line;
    const auto take = [&](std::size_t size) {
      const std::string_view token = rest.substr(0, size);
      rest.remove_prefix(token.size());
      rest.remove_prefix(std::min(rest.find_first_not_of(" ,\t\r"), rest.size()));
      return token;
    };
    take(0);
    while (!rest.empty() && rest.front() != ';') {  // which begins a comment
      const bool is_text = rest.front() == '"';
      const std::size_t end = is_text ? rest.find('"', 1) : rest.find_first_of(" ,\t\r;:\"{}", 1);
      const std::string_view token = take(is_text && end != rest.npos ? end + 1 : end);
      const bool is_key = rest.starts_with(':');
      if (is_key || token == "{" || token == "}") {
        tree.Add(key, values);
        values.clear();
        key = is_key ? token : "";
        if (is_key) take(1);
      } else if (key == "Content") {
        if (!is_text || end == rest.npos || !IsBase64(token.substr(1, token.size() - 2)))
          RefuseDamagedFile("a picture in it can't be decoded");
      } else if (key == "Model" || key == "C") {
        values.emplace_back(is_text ? token.substr(1, end - 1) : token);
      }
    }
  }
  tree.Add(key, values);
  return tree;
}

std::string_view Take(std::string_view& bytes, std::size_t size) {
  if (size > bytes.size()) RefuseDamagedFile("a record in it ends too early");
  const std::string_view taken = bytes.substr(0, size);
  bytes.remove_prefix(size);
  return taken;
}

template <class Number>
Number TakeNumber(std::string_view& bytes) {
  Number number;
  std::memcpy(&number, Take(bytes, sizeof(number)).data(), sizeof(number));
  return number;
}

// The texts and ids that a record begins with.
std::vector<std::string> GetValues(std::string_view properties) {
  std::vector<std::string> values;
  while (!properties.empty()) {
    const char type = TakeNumber<char>(properties);
    if (type == 'S') {
      values.emplace_back(Take(properties, TakeNumber<std::uint32_t>(properties)));
    } else if (type == 'L') {
      values.push_back(std::to_string(TakeNumber<std::uint64_t>(properties)));
    } else {
      break;
    }
  }
  return values;
}

// Calls `visit` with the name and the properties of each record, and with where the records in it begin and end.
template <class Visit>
void VisitRecords(std::string_view file, std::size_t begin, std::size_t end, const Visit& visit) {
  std::string_view header = file.substr(23);
  const bool is_wide = TakeNumber<std::uint32_t>(header) >= 7500;
  while (begin < end) {
    std::string_view rest = file.substr(begin, end - begin);
    const auto take_size = [&]() -> std::size_t {
      return is_wide ? TakeNumber<std::uint64_t>(rest) : TakeNumber<std::uint32_t>(rest);
    };
    const std::size_t record_end = take_size();
    if (record_end == 0) return;  // zeros follow the last record
    take_size();                  // the number of properties
    const std::size_t properties_size = take_size();
    const std::string_view name = Take(rest, TakeNumber<std::uint8_t>(rest));
    const std::string_view properties = Take(rest, properties_size);
    const std::size_t children = end - rest.size();
    if (record_end < children || record_end > end) RefuseDamagedFile("a record in it ends in another");
    visit(name, properties, children, record_end);
    begin = record_end;
  }
}

ModelTree ReadBinary(std::string_view file) {
  constexpr std::size_t kHeaderSize = 27;
  if (file.size() < kHeaderSize) RefuseDamagedFile("it ends too early");
  ModelTree tree;
  const auto add = [&](std::string_view name, std::string_view properties, std::size_t, std::size_t) {
    if (name == "Model" || name == "C") tree.Add(name, GetValues(properties));
  };
  const auto search = [&](std::string_view name, std::string_view, std::size_t begin, std::size_t end) {
    if (name == "Objects" || name == "Connections") VisitRecords(file, begin, end, add);
  };
  VisitRecords(file, kHeaderSize, file.size(), search);
  return tree;
}

}  // namespace

void CheckFbx(const util::Path& path) {
  std::string file = util::ReadFile(path).value_or("");
  if (file.starts_with("Kaydara FBX Binary")) return ReadBinary(file).Check();
  std::istringstream text(std::move(file));
  ReadText(text).Check();
}

}  // namespace importer
