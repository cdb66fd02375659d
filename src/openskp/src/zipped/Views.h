#pragma once

#include "openskp/RawParsed.h"
#include "zipped/Tlv.h"

namespace openskp {

// A field of the wrong size counts as absent.
RawCamera parse_camera_record(Bytes payload);

// The record itself, or the first below it.
std::optional<TlvNode> find_page_node(const TlvNode& node);
// Only those whose cameras are complete.
std::vector<RawPage> parse_pages(const TlvNode& page_node);

}  // namespace openskp
