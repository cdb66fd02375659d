#pragma once

#include <any>
#include <cstdint>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

#include "BinaryReader.h"
#include "openskp/Definition.h"

namespace openskp::legacy {

// Classes and objects are numbered in the order in which they first appear. The numbers become the ids of the model.
using Slot = Id;

// The 16 bits that begin a reference. Those between null and kLongTag refer to an earlier object; with kClassBit set
// they name the class of a new object, whose record follows.
constexpr std::uint16_t kNullTag = 0;
constexpr std::uint16_t kLongTag = 0x7FFF;  // 32 bits follow, for a slot that needs them
constexpr std::uint16_t kClassBit = 0x8000;
constexpr std::uint16_t kNewClassTag = 0xFFFF;  // the class is declared first
constexpr std::uint32_t kLongClassBit = 0x80000000;

constexpr bool is_class_tag(std::uint16_t tag) { return tag >= kClassBit && tag != kNewClassTag; }

struct SlotEntry {
  bool is_class = false;
  std::string class_name;
  std::any object;  // one of Objects.h; empty until its record has been read, and for those of no interest
};

struct ObjectRef {
  Slot slot = 0;
  std::string class_name;  // empty for a null reference
  const std::any* object = nullptr;
  bool is_new = false;

  template <typename Object>
  const Object* get() const {
    return std::any_cast<Object>(object);
  }
};

// The class name of a reference to what stands before the start of the stream.
inline constexpr char kPremodel[] = "premodel";

// No reader gets over this one.
struct NestingError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The old layout: objects one after the other and within each other, without lengths. One byte too many or too few
// derails all that follows. Every read throws when it finds no sense or passes the end.
class ObjectStream {
 public:
  // The first class or object at `start` has the number `slot_base`.
  ObjectStream(Bytes file, std::size_t start, int version, Slot slot_base)
      : file(file), version(version), cursor(start), next_slot_(slot_base), slot_base_(slot_base) {}

  const Bytes file;
  const int version;
  std::size_t cursor;

  bool has(std::size_t count) const { return fits(file, cursor, count); }
  std::uint16_t peek_u16(std::size_t ahead = 0) const { return read_le_u16(file, cursor + ahead); }
  bool has_string_at(std::size_t offset) const { return has_bytes(file, offset, kStringMarker); }

  Bytes read_bytes(std::size_t count);
  void skip(std::size_t count) { read_bytes(count); }
  std::uint8_t read_u8() { return read_bytes(1)[0]; }
  std::uint16_t read_u16() { return static_cast<std::uint16_t>(read_uint(2)); }
  std::uint32_t read_u32() { return static_cast<std::uint32_t>(read_uint(4)); }
  double read_f64() { return std::bit_cast<double>(read_uint(8)); }
  Point read_point() { return {read_f64(), read_f64(), read_f64()}; }
  std::string read_string();

  // A reference, and the record if it brings a new object. A class that was declared before the start of the stream is
  // taken to be the expected one.
  ObjectRef read_object(std::string_view expected_class = {});

  // Reads the tag of an object of this class and tells whether its record follows. Only classes are numbered.
  bool read_expected_class(const std::string& name);

  // Whether a new object of this class begins at an offset, with or without the declaration of its class.
  bool has_object_at(std::size_t offset, std::string_view class_name) const;

  Slot next_slot() const { return next_slot_; }
  const std::unordered_map<Slot, SlotEntry>& slots() const { return slots_; }
  bool is_class(Slot slot) const;
  // Null when the slot holds anything else.
  template <typename Object>
  const Object* get(Slot slot) const {
    const auto found = slots_.find(slot);
    return found == slots_.end() ? nullptr : std::any_cast<Object>(&found->second.object);
  }

  Slot current_loop = 0;
  bool has_older_texts = false;  // as the first of them shows

  struct Place {
    std::size_t cursor;
    Slot next_slot, current_loop;
  };
  Place place() const { return {cursor, next_slot_, current_loop}; }
  // Forgets what was read since then, with the classes and objects that came there.
  void go_back(const Place& place);

 private:
  std::uint64_t read_uint(std::size_t width);
  std::string read_class_name(const char* too_long);
  void declare_class(Slot slot, const std::string& name);
  ObjectRef resolve_class_ref(Slot slot, std::string_view expected_class);
  ObjectRef resolve_back_ref(Slot slot) const;
  ObjectRef read_new_object(std::string class_name);

  Slot next_slot_;
  Slot slot_base_;
  std::unordered_map<Slot, SlotEntry> slots_;
  std::map<std::string, Slot, std::less<>> classes_;
  int depth_ = 0;
};

// Whether a class is declared at an offset.
bool has_declaration_at(Bytes file, std::size_t offset, std::string_view class_name);

}  // namespace openskp::legacy
