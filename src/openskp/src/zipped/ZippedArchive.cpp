/*
 * Turns a zipped file into a RawParsed. Materials and styles are read from the archive first, then
 * the records of model.dat are walked one by one, which fills the tables and geometry and gathers
 * Findings for later steps. Styles are marked and dimensions searched only after the walk, since
 * both depend on what it found. Trouble in model.dat ends the parse with an error, whereas units,
 * pages and dimensions may fail with no more than a log entry.
 */
#include "zipped/ZippedArchive.h"

#include "openskp/SkpParseError.h"
#include "zipped/Dimensions.h"
#include "zipped/GeometryRecords.h"
#include "zipped/Tables.h"
#include "zipped/Views.h"
#include "zipped/xml/Descriptions.h"

namespace openskp {
namespace {

using enum Tag;

constexpr std::size_t kRecordsPerReport = 500;

// What the walk over model.dat finds for the steps after it.
struct Findings {
  Anchors anchors;
  // Points into the bytes of model.dat, which must therefore live until the pages are parsed.
  std::optional<TlvNode> pages;
  StyleSelection styles;
};

// The records at the top, with the definitions one by one in place of their table.
std::vector<TlvNode> list_work(Bytes model) {
  TlvList top(model);
  // A single kModel around everything is opened; if another record follows it, the top level is
  // used as it is.
  if (const auto first = top.front(); first && first->tag == kModel && ++top.begin() == top.end())
    top = first->records();

  std::vector<TlvNode> work;
  for (const TlvNode& node : top) {
    if (node.tag != kModelDefinitions) {
      work.push_back(node);
      continue;
    }
    // Each definition becomes a step of its own, so that progress and errors refer to one
    // definition and not to the whole table.
    for (const TlvNode& definition : node.records().descend({kDefinitionTable, kDefinitionList})) {
      if (definition.tag == kDefinition) work.push_back(definition);
    }
  }
  return work;
}

void read_record(const TlvNode& node, RawParsed& raw, Findings& findings) {
  if (node.tag == kModelCamera) {
    for (const TlvNode& field : node.records()) {
      if (field.tag == kCamera) raw.camera = complete_camera(parse_camera_record(field.payload));
    }
  } else if (node.tag == kModelStyles) {
    for (const TlvNode& field : node.records()) {
      if (field.tag == kStyleTable) findings.styles = read_style_selection(field);
    }
  } else if (node.tag == kModelEntities) {
    scan_geometry_records(node, raw.root.geometry);
    scan_model_attributes(node, raw.model_dictionaries);
  }
  // These run on every record, whatever its tag. They also test the node itself, which is how a
  // definition taken out of its table is still found.
  scan_layers(node, raw);
  scan_material_names(node, raw);
  scan_definitions(node, raw.definitions);
  scan_anchors(node, findings.anchors);
  if (!findings.pages) findings.pages = find_page_node(node);
}

Findings walk_records(Bytes model, RawParsed& raw, const ParseOptions& options) {
  Findings findings;
  const std::vector<TlvNode> work = list_work(model);
  for (std::size_t i = 0; i < work.size(); ++i) {
    try {
      read_record(work[i], raw, findings);
    } catch (const std::exception&) {
      // Offsets count from the start of model.dat even for nested records, so the tag can be read
      // again from there: the first record inside a kModel at 0 has offset 6.
      throw SkpParseError("Failed while processing record", {.stage = ParseStage::kTlvWalk,
                                                             .record_index = i,
                                                             .record_count = work.size(),
                                                             .tag = read_tag_hex(model, work[i].offset),
                                                             .offset = work[i].offset,
                                                             .cause = std::current_exception()});
    }
    // With 1,200 records it reports 1, 501, 1001 and 1200.
    if (i % kRecordsPerReport == 0 || i + 1 == work.size())
      report_progress(options, ParseStage::kTlvWalk, i + 1, work.size());
  }
  return findings;
}

void mark_styles(const StyleSelection& selection, std::vector<RawStyle>& styles) {
  for (RawStyle& style : styles) {
    // The selection is empty when the model names no style, and an empty folder would then wrongly
    // match it.
    if (style.folder.empty()) continue;
    style.matches_selection = style.folder == selection.selected;
    style.matches_selection_flagged = style.matches_selection && selection.flag;
    style.matches_name_record = style.folder == selection.named;
  }
}

}  // namespace

RawParsed parse_zipped_archive(Bytes file, const ParseOptions& options) {
  RawParsed raw;
  ZipContainer zip(file);
  read_materials(zip, raw);
  read_styles(zip, raw);

  const auto model = zip.read_entry("model.dat");
  if (!model) {
    // read_entry returns nothing in both cases, so has_entry has to tell them apart.
    const char* problem = zip.has_entry("model.dat") ? "model.dat is damaged" : "model.dat not found in ZIP container";
    throw SkpParseError(problem, {.stage = ParseStage::kZipExtract});
  }
  const Findings findings = walk_records(*model, raw, options);
  // Needs the styles read above as well as the selection from the walk.
  mark_styles(findings.styles, raw.styles);
  // A name that the file itself gives to layer 1 is kept.
  raw.layer_names.try_emplace(1, kDefaultLayer);

  // A model is of use without the rest.
  const auto attempt = [&](std::string_view failure, const auto& read) {
    try {
      read();
    } catch (const std::exception&) {
      report_log(options, kLogNotice, failure);
    }
  };
  attempt("Failed to read units from meta/meta.dat", [&] {
    // A missing entry is no failure: the units stay unset and nothing is logged.
    if (const auto meta = zip.read_entry("meta/meta.dat")) raw.units = read_meta_units(*meta);
  });
  attempt("Failed to parse pages", [&] {
    if (findings.pages) raw.pages = parse_pages(*findings.pages);
  });
  attempt("Failed to parse dimensions", [&] {
    // The search through all bytes is skipped when there is no vertex for a dimension to hold on
    // to.
    if (!findings.anchors.vertex_positions.empty()) raw.dimensions = parse_dimensions(*model, findings.anchors);
  });
  return raw;
}

}  // namespace openskp
