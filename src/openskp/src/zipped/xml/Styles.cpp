/*
 * Reads the style descriptions below the styles folder into RawStyle records, in the order of the
 * archive's entries. read_styles takes the name and folder, then read_items collects the numbered
 * items, and one of these holds further XML that read_screen_images scans for pictures. The later
 * steps use what the earlier ones stored in the style, so their order matters.
 */
#include "BinaryReader.h"
#include "Find.h"
#include "Texts.h"
#include "zipped/xml/Descriptions.h"
#include "zipped/xml/XmlScanner.h"

namespace openskp {
namespace {

constexpr std::string_view kFolder = "styles/";
constexpr std::string_view kFile = "style.xml";
constexpr std::int32_t kScreenImagesItem = 5001;

// Variants of one item are stored under the same id, so the last one stays. An item without a
// readable id goes under -1.
void read_items(std::string_view xml, RawStyle& style) {
  for (const XmlElement& item : find_elements(xml, "item")) {
    const std::int32_t id = leading_number<std::int32_t>(xml_attribute(item.attributes, "id")).value_or(-1);
    for (const XmlElement& variant : find_elements(item.content, "variant")) {
      // The markup is kept as it stands, entities included, because read_screen_images searches
      // the text of one item for elements again.
      const std::string_view text = util::Trim(variant.content, " \t\n\r");
      style.items[id] = {leading_number<std::int32_t>(xml_attribute(variant.attributes, "type")).value_or(0),
                         to_valid_utf8(text)};
      if (id != 2002 && id != 2003) continue;
      // The first component is in the lowest byte: 255 gives 255, 0, 0 and 65280 gives 0, 255, 0.
      // Parsing 64 bits leaves room for values above the signed 32-bit range.
      if (const auto color = leading_number<std::int64_t>(text)) {
        (id == 2002 ? style.color_2002 : style.color_2003) =
            Rgb{std::uint8_t(*color), std::uint8_t(*color >> 8), std::uint8_t(*color >> 16)};
      }
    }
  }
}

std::optional<ByteBuffer> read_picture(ZipContainer& zip, const std::string& folder, std::string_view path) {
  while (path.starts_with("./")) path.remove_prefix(2);
  while (path.starts_with('/')) path.remove_prefix(1);
  if (path.empty()) return std::nullopt;
  // The style's own folder goes first; the same path from the root of the archive is the second
  // try.
  auto data = zip.read_entry(std::string(kFolder) + folder + '/' + std::string(path));
  return data ? std::move(data) : zip.read_entry(std::string(path));
}

void read_screen_images(ZipContainer& zip, std::string_view xml, RawStyle& style) {
  for (const XmlElement& element : find_elements(xml, "screenimage")) {
    RawScreenImage image{.name = xml_attribute(element.attributes, "name")};
    // Attribute values arrive decoded, so this also matches a name written with &lt; and &gt; in
    // the file.
    if (image.name == "<MODEL SPACE>") continue;
    for (const auto& [name, value] : xml_attributes(element.attributes)) image.attributes[name] = value;
    // The name has its own field, so it isn't kept twice.
    image.attributes.erase("name");

    const std::string_view picture = find_start_tag(element.content, "image").value_or("");
    image.path = xml_attribute(picture, "path");
    image.file_name = xml_attribute(picture, "file_name");
    // Needs style.folder to be set already. An image whose picture isn't found is still listed,
    // without data.
    image.data = read_picture(zip, style.folder, image.path);
    style.screen_images.push_back(std::move(image));
  }
}

}  // namespace

void read_styles(ZipContainer& zip, RawParsed& raw) {
  for (const std::string& entry : zip.entry_names()) {
    if (!entry.starts_with(kFolder) || !entry.ends_with(kFile)) continue;
    const auto bytes = zip.read_entry(entry);
    const auto attributes = bytes ? find_start_tag(as_chars(*bytes), "style") : std::nullopt;
    if (!attributes) continue;

    RawStyle style{.name = xml_attribute(*attributes, "name"), .description = xml_attribute(*attributes, "desc")};
    const std::size_t around = kFolder.size() + 1 + kFile.size();
    // "styles/Plain/style.xml" has 22 characters and 17 of them are around the folder, which
    // leaves the 5 of "Plain". The test keeps the unsigned subtraction from wrapping for
    // "styles/style.xml", which has only 16.
    if (entry.size() > around) style.folder = to_valid_utf8(entry.substr(kFolder.size(), entry.size() - around));
    read_items(as_chars(*bytes), style);
    if (const RawStyleItem* item = find(style.items, kScreenImagesItem)) read_screen_images(zip, item->text, style);
    raw.styles.push_back(std::move(style));
  }
}

}  // namespace openskp
