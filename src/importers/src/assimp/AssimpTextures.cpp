#include "assimp/AssimpTextures.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <span>
#include <stdexcept>
#include <vector>

#include "assimp/AssimpDialect.h"
#include "assimp/SceneFiles.h"
#include "imaging/ImageOutput.h"
#include "logging/Log.h"
#include "util/Files.h"
#include "util/MD5Hash.h"
#include "world/images/ImageData.h"
#include "world/images/ImagePaths.h"

namespace importer {
namespace {

// An image file that lies inside of a scene file.
struct EmbeddedFile {
  std::string digest;  // of its content
  std::string name;    // for people
  std::string bytes;
};

// The format that a scene file names for a texture, if it can be part of a file name.
std::string GetSafeExtension(const aiTexture& texture) {
  const std::string hint(texture.achFormatHint, strnlen(texture.achFormatHint, sizeof texture.achFormatHint));
  const bool safe = std::ranges::all_of(hint, [](unsigned char c) { return std::isalnum(c) != 0 && c < 128; });
  return hint.empty() || !safe ? "png" : hint;
}

// The image has the name that the scene file gives it, or that of its material.
std::string MakeFileName(const aiTexture& texture, const aiMaterial& material, const std::string& extension) {
  constexpr std::size_t kLongest = 80;  // bytes; file systems take 255
  std::string name = texture.mFilename.C_Str();
  if (name.ends_with("." + extension)) name.resize(name.size() - extension.size() - 1);
  if (name.empty()) name = material.GetName().C_Str();
  if (name.size() > kLongest) {
    std::size_t end = kLongest;
    while (end > 0 && (name[end] & 0xC0) == 0x80) --end;  // no half character
    name.resize(end);
  }
  for (char& c : name) {
    if (c == '/' || c == '\\' || static_cast<unsigned char>(c) < ' ') c = '_';
  }
  return fmt::format("{}.{}", name.empty() ? "image" : name, extension);
}

EmbeddedFile GetEmbeddedFile(const aiTexture& texture, const aiMaterial& material) {
  if (texture.mHeight == 0) {
    std::string bytes(reinterpret_cast<const char*>(texture.pcData), texture.mWidth);
    const std::string digest = util::MD5Hash::CalculateHash(bytes.data(), bytes.size());
    return {digest, MakeFileName(texture, material, GetSafeExtension(texture)), std::move(bytes)};
  }

  // Bare pixels become a file. Their top row comes first, which the encoder expects last.
  const std::size_t width = texture.mWidth, height = texture.mHeight;
  std::vector<cgmath::Tuple4<unsigned char>> pixels(width * height);
  std::ranges::transform(std::span(texture.pcData, pixels.size()), pixels.begin(), [](const aiTexel& texel) {
    return cgmath::Tuple4<unsigned char>{texel.r, texel.g, texel.b, texel.a};
  });
  const std::string digest =
      util::MD5Hash::CalculateHash(reinterpret_cast<const char*>(pixels.data()), pixels.size() * 4);
  for (std::size_t row = 0; row < height / 2; ++row) {
    std::swap_ranges(pixels.begin() + row * width, pixels.begin() + (row + 1) * width,
                     pixels.end() - (row + 1) * width);
  }
  const auto bytes = imaging::ImageOutput().EncodeRgba8(pixels, static_cast<int>(width), static_cast<int>(height), {});
  return {digest, MakeFileName(texture, material, "png"), std::string(bytes.begin(), bytes.end())};
}

// Each content has a folder of its own, so that images of one name don't meet.
std::optional<util::Path> Store(const EmbeddedFile& file, const util::Path& parent) {
  const util::Path folder = parent / file.digest;
  if (!util::CreateDirectories(folder)) {
    Log::FileOnly()->error("Failed to create directory '{}' for embedded textures", folder);
    return std::nullopt;
  }

  const util::Path path = folder / file.name;
  // A full disk may have cut the file short.
  std::error_code error;
  if (std::filesystem::file_size(path, error) == file.bytes.size()) return path;
  try {
    util::WriteTextToFile(path, file.bytes);
    return path;
  } catch (const std::runtime_error&) {
    spdlog::error("Failed to write embedded texture '{}'", path);
    return std::nullopt;
  }
}

util::UUID CreateImage(AssimpImportContext& context, const util::Path& key, world::ImageSource source,
                       imaging::ImageVariant pixels) {
  world::ImageData data = world::MakeImageDataSource(key, source);
  data.image = std::move(pixels);
  return world::CreateImageEntity(context.world, std::move(data)).Get<util::UUID>();
}

util::UUID LoadFromDisk(AssimpImportContext& context, const util::Path& file) {
  imaging::ImageVariant pixels = context.image_loader.LoadFromCacheOrDisk(file);
  if (std::holds_alternative<std::monostate>(pixels)) spdlog::warn("Failed to load texture '{}'", file);
  return CreateImage(context, file, world::ImageSource::kDisk, std::move(pixels));
}

std::optional<util::UUID> LoadEmbedded(AssimpImportContext& context, const aiTexture& texture,
                                       const aiMaterial& material) {
  const EmbeddedFile file = GetEmbeddedFile(texture, material);
  if (const auto path = Store(file, context.embedded_texture_dir)) return LoadFromDisk(context, *path);

  // Where no file can be written, the pixels live in memory alone.
  const std::span bytes(reinterpret_cast<const std::uint8_t*>(file.bytes.data()), file.bytes.size());
  imaging::ImageVariant pixels = imaging::ToImage(context.image_loader.LoadLdrFromMemory(bytes, file.name));
  if (std::holds_alternative<std::monostate>(pixels)) return std::nullopt;
  return CreateImage(context, util::ToPath(file.digest) / file.name, world::ImageSource::kNone, std::move(pixels));
}

// Makes the entity of the image that a material's path means; none where there can't be any.
std::optional<util::UUID> LoadImageEntity(AssimpImportContext& context, const std::string& name,
                                          const aiMaterial& material) {
  if (const aiTexture* embedded = context.scene.GetEmbeddedTexture(name.c_str())) {
    if (const auto image = LoadEmbedded(context, *embedded, material)) return image;
  } else if (const auto file = FindSceneFile(context.scene_dir, name)) {
    return LoadFromDisk(context, *file);
  }

  spdlog::warn("Texture '{}' not found", name);
  if (name.starts_with('*')) return std::nullopt;
  // Without pixels, so that the file can be reported and supplied later.
  const util::Path expected = util::ToPath(IsGltf(context.extension) ? DecodeUri(name) : name);
  return CreateImage(context, world::GetExpectedPath(context.scene_dir, expected), world::ImageSource::kDisk, {});
}

}  // namespace

std::optional<util::UUID> LoadMaterialTexture(AssimpImportContext& context, const aiMaterial& material,
                                              std::initializer_list<aiTextureType> types) {
  for (const aiTextureType type : types) {
    aiString path;
    if (material.GetTextureCount(type) == 0 || material.GetTexture(type, 0, &path) != aiReturn_SUCCESS) continue;
    const std::string name = path.C_Str();
    if (name.empty()) continue;
    const auto known = context.textures.find(name);
    if (known != context.textures.end()) return known->second;
    return context.textures[name] = LoadImageEntity(context, name, material);
  }
  return std::nullopt;
}

}  // namespace importer
