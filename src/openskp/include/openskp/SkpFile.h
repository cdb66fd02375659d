#pragma once

#include <filesystem>
#include <string>

#include "openskp/Bytes.h"
#include "openskp/SkpModel.h"

// Reads SketchUp files without the host. Nothing here keeps state, so any thread may call it.
namespace openskp {

// Throws for a file that is missing, can't be read or isn't called *.skp.
ByteBuffer read_skp_file(const std::filesystem::path& path);

bool has_skp_header(Bytes file);
// Such as "{21.0.339}", or "unknown".
std::string read_version_string(Bytes file);
// Before version 21 a file is one stream of objects, since then a zip archive.
bool is_legacy_container(Bytes file);

// Both throw a SkpParseError for a file that they can't read.
RawParsed parse_skp_buffer(Bytes file, const ParseOptions& options = {});
SkpModel parse_skp_model(Bytes file, const ParseOptions& options = {});

}  // namespace openskp
