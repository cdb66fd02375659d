/*
 * Offers a small part of miniz's reading functions on top of minizip. Opening gives minizip file
 * functions that read from memory, then lists all entries once, with their positions and an index
 * by name. Later questions are answered from that list, and only extraction goes back to minizip,
 * jumping to the stored position. Each opened archive owns one state, which mz_zip_reader_end
 * releases.
 */
#include "miniz.h"

#include <minizip/unzip.h>
#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>
#include <vector>

struct mz_zip_internal_state {
  const char* memory;
  ZPOS64_T size;
  // Never greater than `size`: ReadMemory subtracts the two as unsigned numbers. Both it and
  // SeekPosition keep to this.
  ZPOS64_T position = 0;

  unzFile file = nullptr;
  struct Entry {
    unz64_file_pos position;
    mz_zip_archive_file_stat stat;
  };
  std::vector<Entry> entries = {};

  struct IgnoreCase {
    // Names that differ only in case are the same key.
    bool operator()(const std::string& a, const std::string& b) const { return strcasecmp(a.c_str(), b.c_str()) < 0; }
  };
  std::map<std::string, int, IgnoreCase> index_by_name = {};
};

namespace {

// File functions for minizip that read the archive's memory.

using State = mz_zip_internal_state;

State* ToState(void* stream) { return static_cast<State*>(stream); }

// The stream is the state itself, which the functions below get back; there is nothing to open.
void* OpenMemory(void* state, const void*, int) { return state; }

uLong ReadMemory(void*, void* stream, void* buffer, uLong size) {
  State* state = ToState(stream);
  // Near the end it gives less than asked for: of 100 bytes, a read of 32 at 90 gives 10. At the
  // end it gives 0.
  const ZPOS64_T count = std::min<ZPOS64_T>(size, state->size - state->position);
  std::memcpy(buffer, state->memory + state->position, count);
  state->position += count;
  return count;
}

uLong RefuseToWrite(void*, void*, const void*, uLong) { return 0; }

ZPOS64_T TellPosition(void*, void* stream) { return ToState(stream)->position; }

long SeekPosition(void*, void* stream, ZPOS64_T offset, int origin) {
  State* state = ToState(stream);
  const ZPOS64_T base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? state->position : state->size;
  // In 1000 bytes, -22 from the end wraps around to 978. Going back beyond the start wraps to a
  // huge number, which the check below refuses like one past the end; the end itself is allowed.
  const ZPOS64_T position = base + offset;  // a negative offset wraps around
  if (position > state->size) return -1;
  state->position = position;
  return 0;
}

// Serves as both close and error check, where 0 means that all is well. The state is not freed
// here but in mz_zip_reader_end.
int Succeed(void*, void*) { return 0; }

bool ReadEntries(State& state) {
  int result = unzGoToFirstFile(state.file);
  for (; result == UNZ_OK; result = unzGoToNextFile(state.file)) {
    State::Entry entry = {};
    unz_file_info64 info;
    char* name = entry.stat.m_filename;
    // One byte less than the buffer holds: minizip doesn't terminate a name that fills its buffer,
    // but the entry starts out as zeros, so the last byte ends it. Longer names are cut to 511
    // bytes.
    if (unzGetCurrentFileInfo64(state.file, &info, name, sizeof(entry.stat.m_filename) - 1, nullptr, 0, nullptr, 0) !=
            UNZ_OK ||
        unzGetFilePos64(state.file, &entry.position) != UNZ_OK) {
      return false;
    }
    // Taken before the entry is added, so it equals the entry's place in the list.
    entry.stat.m_file_index = static_cast<mz_uint32>(state.entries.size());
    entry.stat.m_comp_size = info.compressed_size;
    entry.stat.m_uncomp_size = info.uncompressed_size;
    entry.stat.m_is_directory = std::strlen(name) > 0 && name[std::strlen(name) - 1] == '/';
    // emplace leaves an existing key alone, so the first of several equal names is the one found.
    state.index_by_name.emplace(name, entry.stat.m_file_index);
    state.entries.push_back(entry);
  }
  // Any other result means that the list broke off, and the archive is refused as a whole.
  return result == UNZ_END_OF_LIST_OF_FILE;
}

}  // namespace

mz_bool mz_zip_reader_init_mem(mz_zip_archive* archive, const void* memory, std::size_t size, mz_uint) {
  auto* state = new State{static_cast<const char*>(memory), size};
  zlib_filefunc64_def functions = {};
  functions.zopen64_file = OpenMemory;
  functions.zread_file = ReadMemory;
  functions.zwrite_file = RefuseToWrite;
  functions.ztell64_file = TellPosition;
  functions.zseek64_file = SeekPosition;
  functions.zclose_file = Succeed;
  functions.zerror_file = Succeed;
  functions.opaque = state;
  state->file = unzOpen2_64("", &functions);

  // Set before the check, because mz_zip_reader_end finds what to release through it. An archive
  // opened earlier in the same variable must have been ended first.
  archive->m_pState = state;
  if (state->file && ReadEntries(*state)) return 1;
  mz_zip_reader_end(archive);
  return 0;
}

mz_bool mz_zip_reader_end(mz_zip_archive* archive) {
  if (!archive->m_pState) return 0;
  // Closed first, as minizip still holds the state as its stream.
  if (archive->m_pState->file) unzClose(archive->m_pState->file);
  delete archive->m_pState;
  archive->m_pState = nullptr;
  return 1;
}

mz_uint mz_zip_reader_get_num_files(mz_zip_archive* archive) {
  return archive->m_pState ? static_cast<mz_uint>(archive->m_pState->entries.size()) : 0;
}

mz_bool mz_zip_reader_file_stat(mz_zip_archive* archive, mz_uint index, mz_zip_archive_file_stat* stat) {
  if (index >= mz_zip_reader_get_num_files(archive)) return 0;
  *stat = archive->m_pState->entries[index].stat;
  return 1;
}

int mz_zip_reader_locate_file(mz_zip_archive* archive, const char* name, const char*, mz_uint) {
  if (!archive->m_pState) return -1;
  const auto found = archive->m_pState->index_by_name.find(name);
  return found == archive->m_pState->index_by_name.end() ? -1 : found->second;
}

mz_bool mz_zip_reader_extract_to_mem(mz_zip_archive* archive, mz_uint index, void* buffer, std::size_t size, mz_uint) {
  mz_zip_archive_file_stat stat;
  // The extraction below hands over no more than the declared size, so this check is enough to
  // keep the copies within the buffer.
  if (!mz_zip_reader_file_stat(archive, index, &stat) || size < stat.m_uncomp_size) return 0;
  const auto copy = [](void* target, mz_uint64 offset, const void* piece, std::size_t count) {
    std::memcpy(static_cast<char*>(target) + offset, piece, count);
    return count;
  };
  return mz_zip_reader_extract_to_callback(archive, index, copy, buffer, 0);
}

// All extractions share the one minizip handle and its current entry, so `write` must not read
// from the same archive, nor may two threads do so at once.
mz_bool mz_zip_reader_extract_to_callback(mz_zip_archive* archive, mz_uint index, mz_file_write_func write,
                                          void* opaque, mz_uint) {
  if (index >= mz_zip_reader_get_num_files(archive)) return 0;
  const State& state = *archive->m_pState;
  const State::Entry& entry = state.entries[index];

  unz64_file_pos position = entry.position;
  if (unzGoToFilePos64(state.file, &position) != UNZ_OK || unzOpenCurrentFile(state.file) != UNZ_OK) return 0;
  char piece[1 << 16];
  mz_uint64 done = 0;
  // An entry of 150,000 bytes is asked for in pieces of 65,536, 65,536 and 18,928. An empty one
  // skips the loop and succeeds if it closes well.
  while (done < entry.stat.m_uncomp_size) {
    const mz_uint64 wanted = std::min<mz_uint64>(entry.stat.m_uncomp_size - done, sizeof(piece));
    const int count = unzReadCurrentFile(state.file, piece, static_cast<unsigned>(wanted));
    // A read error, data that ends early and a refusing `write` all leave `done` short of the
    // declared size, which makes the result 0. The entry is closed in these cases too.
    if (count <= 0 || write(opaque, done, piece, count) < static_cast<std::size_t>(count)) break;
    done += count;
  }
  // Closing compares the checksum.
  return unzCloseCurrentFile(state.file) == UNZ_OK && done == entry.stat.m_uncomp_size;
}
