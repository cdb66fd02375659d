/*
 * Resolves the references of the old archive and stores what they bring. A tag leads to null, to
 * an earlier object, or to a new one, whose record is read at once and may itself contain further
 * references. Classes and objects draw their numbers from the same counter, in file order, so one
 * reference skipped or read twice shifts all later ones. Slots hold both kinds, and a second map
 * finds a class by name.
 */
#include "legacy/ObjectStream.h"

#include <algorithm>

#include "Find.h"
#include "Texts.h"
#include "legacy/ClassRecords.h"

namespace openskp::legacy {
namespace {

constexpr std::size_t kMaxClassNameLength = 40;
// Nested objects are read by recursion, so this bounds the use of the stack. The level after the
// 500th throws.
constexpr int kMaxNesting = 500;

}  // namespace

Bytes ObjectStream::read_bytes(std::size_t count) {
  // Checked before the cursor moves, so a failed read leaves it in place.
  if (!has(count)) throw std::out_of_range("legacy archive truncated");
  cursor += count;
  return file.subspan(cursor - count, count);
}

std::uint64_t ObjectStream::read_uint(std::size_t width) {
  const std::uint64_t value = read_le_uint(file, cursor, width);
  cursor += width;
  return value;
}

std::string ObjectStream::read_string() {
  if (!has_string_at(cursor)) throw std::runtime_error("expected legacy string record");
  skip(kStringMarker.size());
  std::size_t length = read_u8();
  // Longer lengths escape to a wider field: 300 units are stored as FF 2C 01, and 600 bytes of
  // text follow.
  if (length == 0xFF) length = read_u16();
  if (length == 0xFFFF) length = read_u32();
  return utf16_to_text(read_bytes(2 * length));
}

ObjectRef ObjectStream::read_object(std::string_view expected_class) {
  const std::uint16_t tag = read_u16();
  if (tag == kNullTag) return {};
  if (tag == kNewClassTag) {
    const std::string name = read_class_name("implausible legacy class name");
    // The class takes its number before the object does: if 10 is next, the class gets 10 and the
    // object 11.
    declare_class(next_slot_++, name);
    return read_new_object(name);
  }
  if (tag == kLongTag) {
    const std::uint32_t slot = read_u32();
    // 0x80012345 brings a new object of the class in slot 0x12345, while 0x00012345 refers back to
    // the object there.
    return slot & kLongClassBit ? resolve_class_ref(slot & ~kLongClassBit, expected_class) : resolve_back_ref(slot);
  }
  return tag & kClassBit ? resolve_class_ref(tag & ~kClassBit, expected_class) : resolve_back_ref(tag);
}

bool ObjectStream::read_expected_class(const std::string& name) {
  const std::uint16_t tag = read_le_u16(read_bytes(2), 0);
  if (tag == kNewClassTag) {
    const std::string declared = read_class_name("implausible class name length");
    if (declared != name) throw std::runtime_error("expected " + name + " decl, got " + declared);
    // A class that is declared again keeps its first number, and the counter stays put.
    if (!classes_.contains(name)) declare_class(next_slot_++, name);
  } else if (is_class_tag(tag)) {
    const SlotEntry* entry = find(slots_, tag & ~kClassBit);
    if (!entry || !entry->is_class || entry->class_name != name)
      throw std::runtime_error("unexpected " + name + " class-ref");
  }
  // True for 0xFFFF and for class tags such as 0x8005. Null, back references and the long tag give
  // false.
  return tag & kClassBit;
}

bool ObjectStream::has_object_at(std::size_t offset, std::string_view class_name) const {
  if (!fits(file, offset, 2)) return false;
  const std::uint16_t tag = read_le_u16(file, offset);
  if (tag < kLongTag) return false;
  if (tag == kNewClassTag) return has_declaration_at(file, offset, class_name);

  const Slot* slot = find(classes_, class_name);
  // A class with no number yet can only begin with its declaration, which was handled above.
  if (!slot) return false;
  if (tag != kLongTag) return (tag & ~kClassBit) == *slot;
  const std::uint32_t long_tag = fits(file, offset, 6) ? read_le_u32(file, offset + 2) : 0;
  return (long_tag & kLongClassBit) && (long_tag & ~kLongClassBit) == *slot;
}

bool ObjectStream::is_class(Slot slot) const {
  const SlotEntry* entry = find(slots_, slot);
  return entry && entry->is_class;
}

void ObjectStream::go_back(const Place& place) {
  // Classes must leave both maps, or a later lookup by name would give a slot that no longer
  // exists or holds something else.
  std::erase_if(classes_, [&](const auto& declared) { return declared.second >= place.next_slot; });
  while (next_slot_ > place.next_slot) slots_.erase(--next_slot_);
  cursor = place.cursor;
  current_loop = place.current_loop;
}

std::string ObjectStream::read_class_name(const char* too_long) {
  read_u16();  // the schema
  const std::uint16_t length = read_u16();
  if (length > kMaxClassNameLength) throw std::runtime_error(too_long);
  return utf8_to_text(read_bytes(length));
}

void ObjectStream::declare_class(Slot slot, const std::string& name) {
  slots_[slot] = {.is_class = true, .class_name = name};
  classes_[name] = slot;
}

ObjectRef ObjectStream::resolve_class_ref(Slot slot, std::string_view expected_class) {
  if (!slots_.contains(slot)) {
    if (expected_class.empty()) throw std::runtime_error("unknown legacy class slot");
    // The class takes the number that the reference gives it, below or beside the counter, which
    // doesn't advance.
    declare_class(slot, std::string(expected_class));
  }
  const SlotEntry& entry = slots_[slot];
  if (!entry.is_class) throw std::runtime_error("class ref points to object");
  return read_new_object(entry.class_name);
}

ObjectRef ObjectStream::resolve_back_ref(Slot slot) const {
  const SlotEntry* entry = find(slots_, slot);
  // With a base of 50, an unknown slot 30 stands before the stream and is let through without an
  // object; an unknown 70 is an error.
  if (!entry && slot >= slot_base_) throw std::runtime_error("legacy backref to unknown slot");
  if (!entry) return {slot, kPremodel};
  if (entry->is_class) throw std::runtime_error("legacy backref to class");
  return {slot, entry->class_name, &entry->object};
}

ObjectRef ObjectStream::read_new_object(std::string class_name) {
  if (depth_ == kMaxNesting) throw NestingError("legacy objects nested too deeply");
  // Lowers the depth again on every way out, including a record that throws.
  struct Level {
    int& depth;
    ~Level() { --depth; }
  } level{++depth_};

  // The slot comes first: the record may refer to its own object.
  const Slot slot = next_slot_++;
  // An unordered_map keeps its elements in place when it grows, so this reference outlasts the
  // slots that nested records add.
  SlotEntry& entry = slots_[slot] = {.class_name = class_name};
  entry.object = read_class_record(*this, class_name, slot);
  return {slot, std::move(class_name), &entry.object, true};
}

bool has_declaration_at(Bytes file, std::size_t offset, std::string_view class_name) {
  // The head is a tag, a schema and a length, two bytes each, and then the name. The schema isn't
  // compared.
  return has_bytes(file, offset + 6, class_name) && read_le_u16(file, offset) == kNewClassTag &&
         read_le_u16(file, offset + 4) == class_name.size();
}

}  // namespace openskp::legacy
