/*
 * Reads cameras and saved pages. parse_pages goes from the page record through its tables and
 * lists to the single pages, and read_page puts each together from its head, camera and hidden
 * layers. Each level passes through parse_field_list, so a payload that is not filled exactly by
 * records counts as empty, and offsets start again at 0 within it.
 */
#include "zipped/Views.h"

#include <algorithm>

#include "Texts.h"

namespace openskp {
namespace {

using enum Tag;

// Numbers, each after a byte with its length.
std::vector<Id> read_id_run(Bytes bytes) {
  std::vector<Id> ids;
  // The bytes 01 05 02 2C 01 give 5 and 300. A length of 0 or one that runs past the end stops the
  // reading, and the ids before it are kept.
  for (std::size_t i = 0; i < bytes.size() && bytes[i] != 0 && fits(bytes, i + 1, bytes[i]); i += 1 + bytes[i]) {
    ids.push_back(static_cast<Id>(read_le_uint(bytes, i + 1, bytes[i])));
  }
  return ids;
}

RawPage read_page(const TlvList& fields, const std::optional<TlvNode>& selected) {
  const TlvList head = parse_field_list(fields.payload(kPageHead));
  const auto id = parse_field_list(head.payload(kEntity)).find(kEntityId);
  return {.name = utf8_to_text(head.payload(kPageName)),
          .camera = parse_camera_record(parse_field_list(fields.payload(kPageCamera)).payload(kCamera)),
          .hidden_layer_ids = read_id_run(fields.payload(kPageHiddenLayers)),
          .selected = id && selected && std::ranges::equal(id->payload, selected->payload)};
}

}  // namespace

RawCamera parse_camera_record(Bytes payload) {
  const TlvList fields = parse_field_list(payload);
  RawCamera camera{read_exact_point(fields.payload(kCameraEye)), read_exact_point(fields.payload(kCameraTarget)),
                   read_exact_point(fields.payload(kCameraUp))};
  const Bytes perspective = fields.payload(kCameraPerspective);
  // Only a field that is there and starts with 0 makes the camera orthographic.
  camera.orthographic = !perspective.empty() && perspective[0] == 0;
  if (const Bytes angle = fields.payload(kCameraFieldOfView); angle.size() == 8)
    camera.field_of_view = read_le_f64(angle, 0);
  if (const Bytes height = fields.payload(kCameraHeight); height.size() == 8)
    camera.orthographic_height = read_le_f64(height, 0);
  return camera;
}

std::optional<TlvNode> find_page_node(const TlvNode& node) {
  return node.tag == kModelPages ? node : find_first_tlv(node, kModelPages);
}

std::vector<RawPage> parse_pages(const TlvNode& page_node) {
  std::vector<RawPage> pages;
  for (const TlvNode& table : parse_field_list(page_node.payload)) {
    if (table.tag != kPageTable) continue;
    const TlvList fields = parse_field_list(table.payload);
    // Looked up before the lists are read, so it may stand before or after them in the table.
    const auto selected = fields.find(kPageSelected);
    for (const TlvNode& list : fields) {
      if (list.tag != kPageList) continue;
      for (const TlvNode& record : parse_field_list(list.payload)) {
        if (record.tag != kPage) continue;
        RawPage page = read_page(parse_field_list(record.payload), selected);
        // An unreadable name or id does not drop a page, but a camera without all it needs does.
        if (complete_camera(page.camera)) pages.push_back(std::move(page));
      }
    }
  }
  return pages;
}

}  // namespace openskp
