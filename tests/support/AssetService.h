#pragma once

#include <array>
#include <condition_variable>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json.hpp>
#include <set>
#include <string>
#include <vector>

class LocalServer;

// Plays the web service of the asset library and the host of its files. While it lives, this process and those that it
// starts are configured to use it. Link `test_asset_service`.
//
// Its paths are "/v1/assets", "/v1/assets?type=material", "/v1/assets/PROVIDER/ID/" with "files", "thumb" or "pack",
// and "/files/ID/MAP" for what the file lists name.
class AssetService {
 public:
  using Color = std::array<float, 3>;  // as it stands in the file, 0 to 1

  struct Entry {
    std::string id;
    std::string name = id;
    std::vector<std::string> categories = {};
    std::vector<std::string> tags = {};
    std::vector<std::string> authors = {"Ada"};
    Color color = {0.5f, 0.5f, 0.5f};  // of its thumbnail and its image
  };

  struct Request {
    std::string target;                          // path and query
    std::map<std::string, std::string> headers;  // the names in lower case
  };

  static constexpr const char* kKey = "key-of-the-test-service";

  AssetService();
  ~AssetService();

  // These offer the formats that the settings want by default.
  void AddHdri(const Entry& entry);
  void AddTexture(const Entry& entry);
  // One of the product's own materials; `pack` is its archive.
  void AddMaterial(const Entry& entry, const std::filesystem::path& pack);

  // Lies, or tells something else from now on.
  void Answer(const std::string& path, std::string body, int status = 200);
  // Answers to the path take three seconds from now on, in which something comes all the time.
  void SlowDown(const std::string& path);
  // Answers to the path don't end until it is released.
  void Hold(const std::string& path);
  void Release(const std::string& path);
  // Nothing answers at its address any more.
  void Vanish();

  std::string GetUrl(const std::string& path = "") const { return url_ + path; }
  std::vector<Request> GetRequests(const std::string& path) const;
  void WaitForRequest(const std::string& path, std::size_t count = 1) const;

  // An image file of one colour, in the format of the extension: "png" or "exr".
  static std::string EncodeImage(const std::string& extension, Color color, int width = 8, int height = 8);

 private:
  struct Page {
    std::string body;
    int status = 200;
  };

  void List(const std::string& catalog, const Entry& entry, nlohmann::json members);
  nlohmann::json AddFile(const std::string& path, const std::string& content);
  Page Serve(const std::string& path, Request request);
  bool IsSlow(const std::string& path) const;

  mutable std::mutex mutex_;  // guards all below but the server
  mutable std::condition_variable changed_;
  std::map<std::string, Page> pages_;
  std::set<std::string> held_, slow_;
  std::map<std::string, std::vector<Request>> requests_;
  bool is_gone_ = false;

  std::map<std::string, nlohmann::json> catalogs_;
  std::unique_ptr<LocalServer> server_;
  std::string url_;
};
