/*
 * Makes the file name of a pack's archive out of its material name and id.
 */
#include "assetlibrary/materialpack/MaterialPackDescriptor.h"

#include <algorithm>
#include <cstddef>

#include "PlainName.h"

namespace asslib {

namespace {

bool IsUnfitForFileName(unsigned char c) { return c <= ' ' || c == 0x7F || c == '/' || c == '\\'; }

bool ContinuesUtf8(char c) { return (c & 0xC0) == 0x80; }

}  // namespace

std::string MaterialPackDescriptor::GenerateFilename() const {
  // A cut within a UTF-8 character moves back to its first byte. At full length the index reads
  // the terminating null, which continues nothing.
  std::size_t length = std::min(material_name.size(), kLongestPlainName);
  while (length > 0 && ContinuesUtf8(material_name[length])) --length;

  std::string name = material_name.substr(0, length) + "_" + id + ".zip";
  std::ranges::replace_if(name, IsUnfitForFileName, '_');
  return name;
}

}  // namespace asslib
