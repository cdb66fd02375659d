/*
 * Computes MD5 digests as lowercase hex text, for memory in one step and for files piece by piece.
 * Both feed a Digest, which is started on construction, takes data through Add and is spent after
 * one Finish.
 */
#include "util/MD5Hash.h"

#include <fmt/format.h>
#include <openssl/evp.h>

#include <array>
#include <fstream>
#include <memory>

namespace util {

namespace {

class Digest {
 public:
  Digest() { EVP_DigestInit_ex(context_.get(), EVP_md5(), nullptr); }

  void Add(const void* data, std::size_t size) { EVP_DigestUpdate(context_.get(), data, size); }

  std::string Finish() {
    std::array<unsigned char, EVP_MAX_MD_SIZE> bytes;
    unsigned size = 0;
    EVP_DigestFinal_ex(context_.get(), bytes.data(), &size);
    std::string text;
    // Two digits for each byte, zero-padded: 0x0a gives "0a", so 16 bytes make 32 characters.
    for (unsigned i = 0; i < size; ++i) text += fmt::format("{:02x}", bytes[i]);
    return text;
  }

 private:
  std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context_{EVP_MD_CTX_new(), EVP_MD_CTX_free};
};

}  // namespace

std::string MD5Hash::CalculateHash(const void* data, std::size_t size) {
  Digest digest;
  digest.Add(data, size);
  return digest.Finish();
}

std::string MD5Hash::CalculateHash(const std::vector<char>& data) { return CalculateHash(data.data(), data.size()); }
std::string MD5Hash::CalculateHash(const std::string& data) { return CalculateHash(data.data(), data.size()); }

std::string MD5Hash::CalculateFileHash(const Path& path) {
  std::ifstream stream(path.ToString(), std::ios::binary);
  if (!stream) return {};
  Digest digest;
  std::array<char, 8192> chunk;
  while (stream) {
    stream.read(chunk.data(), chunk.size());
    // The last read is usually short: 10000 bytes arrive as 8192 and 1808, and gcount keeps stale
    // bytes out.
    digest.Add(chunk.data(), static_cast<std::size_t>(stream.gcount()));
  }
  return stream.bad() ? std::string() : digest.Finish();
}

}  // namespace util
