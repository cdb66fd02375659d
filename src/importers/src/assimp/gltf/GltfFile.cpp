/*
 * Reads a glTF 2 file, as text or in the binary form, into a document and a single buffer, and
 * writes both back in the binary form. ReadGltf splits the bytes, turns away other versions and
 * required extensions that can't be read, adds missing lists and then joins the buffers. After
 * that each view refers to buffer 0 and counts from its start, which AddView and WriteGlb build
 * on. A file that can't be opened or has another version gives no value, while damage and missing
 * buffers throw.
 */
#include "assimp/gltf/GltfFile.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "assimp/DamagedFiles.h"
#include "assimp/SceneFiles.h"
#include "util/Base64.h"
#include "util/Files.h"
#include "util/JsonNumber.h"
#include "util/ParseJson.h"

namespace importer {
namespace {

using nlohmann::json;

// The binary form has a header and two chunks: the document, and the first buffer. Each chunk begins with its size.
constexpr std::string_view kMagic = "glTF", kDocumentChunk = "JSON", kBufferChunk{"BIN\0", 4};
constexpr std::size_t kHeaderSize = 12, kChunkHeaderSize = 8;

// Rounds up to a multiple of 4, where chunks have to begin: 5 becomes 8, and 8 stays 8.
std::size_t Align(std::size_t size) { return (size + 3) / 4 * 4; }

// Gives 0 where the bytes end too early, so a file cut off within its headers leads to an empty
// text for the document.
std::uint32_t ReadWord(std::string_view bytes, std::size_t offset) {
  std::uint32_t word = 0;
  if (offset + sizeof word <= bytes.size()) std::memcpy(&word, bytes.data() + offset, sizeof word);
  return word;
}

void AppendWord(std::size_t value, std::string& bytes) {
  if (value > std::numeric_limits<std::uint32_t>::max()) throw std::runtime_error("the scene is larger than 4 GB");
  const auto word = static_cast<std::uint32_t>(value);
  bytes.append(reinterpret_cast<const char*>(&word), sizeof word);
}

json ParseDocument(std::string text) {
  try {
    // The text is passed on without a move, because a second attempt may need it.
    return util::ParseJson(text);
  } catch (const json::parse_error&) {
    // The names may be in the encoding of an old machine.
    std::ranges::replace_if(
        text, [](char c) { return (c & 0x80) != 0; }, '?');
    return util::ParseJson(text);
  }
}

Gltf Split(std::string bytes) {
  if (!bytes.starts_with(kMagic)) return {ParseDocument(std::move(bytes)), {}};

  // The text begins at 12 + 8 = 20. If it has 101 bytes, it is padded to 104, so the next chunk
  // begins at 124 and its contents at 132.
  const std::size_t size = ReadWord(bytes, kHeaderSize), begin = kHeaderSize + kChunkHeaderSize;
  Gltf gltf{ParseDocument(bytes.substr(std::min(begin, bytes.size()), size)), {}};
  const std::size_t buffer_begin = begin + Align(size) + kChunkHeaderSize;
  if (buffer_begin < bytes.size()) gltf.buffer = std::move(bytes.erase(0, buffer_begin));
  return gltf;
}

void CheckRequiredExtensions(const json& document) {
  static const std::set<std::string_view> kReadable{"EXT_texture_webp", "KHR_draco_mesh_compression",
                                                    "KHR_lights_punctual", "KHR_mesh_quantization",
                                                    "KHR_texture_transform"};
  static const std::map<std::string_view, std::string_view> kRemedies{
      {"EXT_meshopt_compression", "without meshopt compression"},
      {"KHR_meshopt_compression", "without meshopt compression"},
      {"KHR_texture_basisu", "with PNG or JPEG textures"}};
  // Extensions that a file uses without requiring them don't matter here.
  for (const json& entry : document.value("extensionsRequired", json::array())) {
    const std::string name = entry;
    // A surface can be shown without its finer points.
    if (kReadable.contains(name) || name.starts_with("KHR_materials_") || name.starts_with("KHR_technique")) continue;
    const auto remedy = kRemedies.find(name);
    throw std::runtime_error(fmt::format("the file needs {}, which can't be read. Save it {}.", name,
                                         remedy == kRemedies.end() ? "without this extension" : remedy->second));
  }
}

std::string ReadBuffer(const std::string& uri, const util::Path& folder) {
  if (uri.starts_with("data:")) {
    // The contents follow the first comma. Without one, npos + 1 wraps to 0 and the whole text is
    // decoded.
    const auto bytes = util::FromBase64(uri.substr(uri.find(',') + 1));
    return {bytes.begin(), bytes.end()};
  }
  const auto file = FindSceneFile(folder, uri);
  auto bytes = file ? util::ReadFile(*file) : std::nullopt;
  if (!bytes) throw std::runtime_error(fmt::format("the file '{}' is missing", uri));
  return std::move(*bytes);
}

// Puts all buffers behind each other.
void JoinBuffers(Gltf& gltf, const util::Path& folder) {
  std::vector<std::size_t> starts;
  for (const json& buffer : gltf.document["buffers"]) {
    // The chunk of the binary form is already in the buffer, and the others go behind it. After a
    // chunk of 10 bytes the next buffer starts at 12, so its view with an offset of 8 ends up at
    // 20.
    starts.push_back(Align(gltf.buffer.size()));
    if (buffer.contains("uri")) {
      gltf.buffer.resize(starts.back());
      gltf.buffer += ReadBuffer(buffer.at("uri"), folder);
    } else {
      starts.back() = 0;  // the one of the binary form
    }
    // A buffer may have more bytes than it states, such as the padding of a chunk, but not fewer.
    if (gltf.buffer.size() < starts.back() + ToSize(buffer.at("byteLength"))) {
      RefuseDamagedFile();
    }
  }
  for (json& view : gltf.document["bufferViews"]) {
    const std::size_t buffer = ToSize(view.at("buffer"));
    if (buffer >= starts.size()) RefuseDamagedFile();
    view["byteOffset"] = GetOffset(view) + starts[buffer];
    view["buffer"] = 0;
  }
}

}  // namespace

std::optional<Gltf> ReadGltf(const util::Path& path) {
  static const json::json_pointer kVersion("/asset/version");
  auto bytes = util::ReadFile(path);
  if (!bytes) return std::nullopt;
  Gltf gltf = Split(std::move(*bytes));
  // A document without a version counts as 1.0 and is turned away like other old ones.
  const json version = gltf.document.value(kVersion, json("1.0"));
  // In some files of glTF 1 it is a number.
  if (!version.is_string() || !version.get<std::string>().starts_with('2')) return std::nullopt;
  CheckRequiredExtensions(gltf.document);
  for (const char* list :
       {"accessors", "buffers", "bufferViews", "materials", "meshes", "nodes", "skins", "textures"}) {
    // JoinBuffers, CheckGltf and AdaptGltf walk these lists without asking whether the file has
    // them.
    if (!gltf.document.contains(list)) gltf.document[list] = json::array();
  }
  JoinBuffers(gltf, path.GetParent());
  return gltf;
}

std::size_t ToSize(const json& number) {
  constexpr std::int64_t kLargest = std::int64_t(1) << 53;  // which JSON holds exactly, and no sum of a few overflows
  const auto size = util::ReadJsonNumber<std::int64_t>(number);
  if (size < 0 || size > kLargest) RefuseDamagedFile();
  return static_cast<std::size_t>(size);
}

std::size_t GetOffset(const json& object) { return ToSize(object.value("byteOffset", json(0))); }

std::size_t AddView(std::string_view bytes, Gltf& gltf) {
  // The padding comes first, so that the new view begins at a multiple of 4, as floats need. Its
  // offset is the size of the buffer before the bytes are appended.
  gltf.buffer.resize(Align(gltf.buffer.size()));
  json& views = gltf.document["bufferViews"];
  views.push_back({{"buffer", 0}, {"byteOffset", gltf.buffer.size()}, {"byteLength", bytes.size()}});
  gltf.buffer.append(bytes);
  return views.size() - 1;
}

std::string WriteGlb(Gltf gltf) {
  // A first buffer without a URI stands for the chunk that follows the document.
  gltf.document["buffers"] = {{{"byteLength", gltf.buffer.size()}}};
  std::string text = gltf.document.dump();
  // JSON allows blanks at its end, so they can fill the chunk up to a multiple of 4.
  text.resize(Align(text.size()), ' ');
  // The size of the whole file includes the header and those of both chunks, 28 bytes together.
  const std::size_t size = kHeaderSize + 2 * kChunkHeaderSize + text.size() + gltf.buffer.size();

  std::string bytes(kMagic);
  bytes.reserve(size);
  AppendWord(2, bytes);  // version
  AppendWord(size, bytes);
  AppendWord(text.size(), bytes);
  bytes.append(kDocumentChunk).append(text);
  AppendWord(gltf.buffer.size(), bytes);
  return bytes.append(kBufferChunk).append(gltf.buffer);
}

}  // namespace importer
