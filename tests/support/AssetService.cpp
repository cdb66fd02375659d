/*
 * Answers HTTP requests from a table of pages keyed by path. The Add methods encode images or read
 * a pack, store each file as a page and rebuild the catalogue page that names the asset. Requests
 * arrive on the server's threads while a test works on its own, so pages, recorded requests and
 * the held and slow paths share one mutex, and one condition variable wakes both held requests and
 * waiting tests. A path has to be held or slowed down before the request that this should affect.
 */
#include "AssetService.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <type_traits>

#include "LocalServer.h"
#include "TemporaryFolder.h"
#include "imaging/ImageWriter.h"
#include "util/Files.h"
#include "util/MD5Hash.h"
#include "util/Text.h"

namespace {

constexpr const char* kPolyHavenCatalog = "/v1/assets";
constexpr const char* kMaterialCatalog = "/v1/assets?type=material";

template <class T>
std::shared_ptr<const imaging::Image<T>> MakeImage(AssetService::Color color, float one, int width, int height) {
  // Rows are packed without padding: a 16 by 8 float image has a stride of 16 * 3 * 4 = 192 bytes
  // and a buffer of 1536.
  const std::size_t stride = width * 3 * sizeof(T);
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(stride * height);
  for (int i = 0; i < width * height * 3; ++i) {
    const float value = color[i % 3] * one;
    // Integer samples stop at `one`, as a larger value wouldn't fit; 0.5 * 255 = 127.5 is cut to
    // 127. Float samples may exceed it.
    reinterpret_cast<T*>(bytes->data())[i] = static_cast<T>(std::is_integral_v<T> ? std::min(value, one) : value);
  }
  return std::make_shared<imaging::Image<T>>(bytes, cgmath::Size<int>{width, height}, stride,
                                             imaging::PixelFormat::Channels::kRGB);
}

}  // namespace

AssetService::AssetService() : server_(std::make_unique<LocalServer>()), url_(server_->GetUrl("")) {
  Answer(kPolyHavenCatalog, "[]");
  Answer(kMaterialCatalog, "[]");
  (*server_)->Get(".*", [this](const httplib::Request& request, httplib::Response& response) {
    Request record = {request.target, {}};
    for (const auto& [name, value] : request.headers) record.headers[util::ToLowerCase(name)] = value;
    // The material catalogue differs from the full one only in its query, so its whole target is
    // the key; other requests are looked up without their query.
    const std::string path = request.target == kMaterialCatalog ? request.target : request.path;
    const Page page = Serve(path, record);
    response.status = page.status;
    if (!IsSlow(path)) return response.set_content(page.body, "application/octet-stream");
    // The body is copied, since the pieces are sent after this handler has returned. One of 3000
    // bytes goes out as 30 pieces of at most 101 bytes, 100 ms apart; the + 1 keeps pieces from
    // being empty when a body is shorter than 30 bytes.
    const auto send_piece = [body = page.body](std::size_t offset, std::size_t left, httplib::DataSink& sink) {
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
      return sink.write(body.data() + offset, std::min(left, body.size() / 30 + 1));
    };
    response.set_content_provider(page.body.size(), "application/octet-stream", send_piece);
  });
  setenv("LUMENTIDE_SERVICE_URL", url_.c_str(), 1);
  setenv("LUMENTIDE_SERVICE_KEY", kKey, 1);
}

AssetService::~AssetService() {
  Vanish();
  unsetenv("LUMENTIDE_SERVICE_URL");
  unsetenv("LUMENTIDE_SERVICE_KEY");
}

void AssetService::AddHdri(const Entry& entry) {
  List(kPolyHavenCatalog, entry, {{"type", "hdri"}, {"provider", "polyhaven"}});
  nlohmann::json list;
  list["maps"]["hdri"]["2k"]["exr"] = AddFile("/files/" + entry.id + "/hdri", EncodeImage("exr", entry.color, 16, 8));
  Answer("/v1/assets/polyhaven/" + entry.id + "/files", list.dump());
}

void AssetService::AddTexture(const Entry& entry) {
  List(kPolyHavenCatalog, entry, {{"type", "texture"}, {"provider", "polyhaven"}, {"dimensions_mm", {2000, 1000}}});
  const std::map<std::string, Color> maps = {
      {"diffuse", entry.color}, {"rough", {0.6f, 0.6f, 0.6f}}, {"normal_gl", {0.5f, 0.5f, 1}}, {"displacement", {}}};
  nlohmann::json list;
  for (const auto& [map, color] : maps) {
    list["maps"][map]["1k"]["png"] = AddFile("/files/" + entry.id + "/" + map, EncodeImage("png", color));
  }
  Answer("/v1/assets/polyhaven/" + entry.id + "/files", list.dump());
}

void AssetService::AddMaterial(const Entry& entry, const std::filesystem::path& pack) {
  const nlohmann::json file = AddFile("/v1/assets/lumentide/" + entry.id + "/pack", util::ReadFile(pack).value());
  List(kMaterialCatalog, entry, {{"type", "material"}, {"provider", "lumentide"}, {"files_hash", file["md5"]}});
}

void AssetService::Answer(const std::string& path, std::string body, int status) {
  const std::lock_guard lock(mutex_);
  pages_[path] = {std::move(body), status};
}

void AssetService::SlowDown(const std::string& path) {
  const std::lock_guard lock(mutex_);
  slow_.insert(path);
}

bool AssetService::IsSlow(const std::string& path) const {
  const std::lock_guard lock(mutex_);
  return slow_.contains(path);
}

void AssetService::Hold(const std::string& path) {
  const std::lock_guard lock(mutex_);
  held_.insert(path);
}

void AssetService::Release(const std::string& path) {
  const std::lock_guard lock(mutex_);
  held_.erase(path);
  changed_.notify_all();
}

// The lock is given up before the server ends, because that waits for handlers which need the
// mutex to finish. Held requests are let go by `is_gone_`. The destructor may call this a second
// time, when there is no server left to reset.
void AssetService::Vanish() {
  {
    const std::lock_guard lock(mutex_);
    is_gone_ = true;
  }
  changed_.notify_all();
  server_.reset();
}

std::vector<AssetService::Request> AssetService::GetRequests(const std::string& path) const {
  const std::lock_guard lock(mutex_);
  return requests_.contains(path) ? requests_.at(path) : std::vector<Request>();
}

// Counts all requests since the start, including those still held, because Serve records before it
// waits. There is no time limit.
void AssetService::WaitForRequest(const std::string& path, std::size_t count) const {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return requests_.contains(path) && requests_.at(path).size() >= count; });
}

std::string AssetService::EncodeImage(const std::string& extension, Color color, int width, int height) {
  const TemporaryFolder folder;
  const util::Path file = folder / ("image." + extension);
  if (extension == "exr") {
    imaging::ImageWriter().WriteFloatImageToDisk(file, MakeImage<float>(color, 1, width, height));
  } else {
    imaging::ImageWriter().WriteByteImageToDisk(file, MakeImage<unsigned char>(color, 255, width, height));
  }
  return util::ReadFile(file).value();
}

// `members` must bring the provider, which is part of the thumbnail's path. An entry added twice
// is listed twice.
void AssetService::List(const std::string& catalog, const Entry& entry, nlohmann::json members) {
  members.update({{"id", entry.id},
                  {"name", entry.name},
                  {"authors", entry.authors},
                  {"categories", entry.categories},
                  {"tags", entry.tags}});
  Answer("/v1/assets/" + members["provider"].get<std::string>() + "/" + entry.id + "/thumb",
         EncodeImage("png", entry.color));
  catalogs_[catalog].push_back(members);
  Answer(catalog, catalogs_[catalog].dump());
}

nlohmann::json AssetService::AddFile(const std::string& path, const std::string& content) {
  Answer(path, content);
  return {{"url", GetUrl(path)}, {"md5", util::MD5Hash::CalculateHash(content)}, {"size", content.size()}};
}

AssetService::Page AssetService::Serve(const std::string& path, Request request) {
  std::unique_lock lock(mutex_);
  requests_[path].push_back(std::move(request));
  changed_.notify_all();
  // The page is looked up only after the wait, so an Answer given while the path is held decides
  // what the held request gets. Paths without a page give 404.
  changed_.wait(lock, [&] { return is_gone_ || !held_.contains(path); });
  return pages_.contains(path) ? pages_[path] : Page{"", 404};
}
