#pragma once

#include <cstddef>
#include <cstdint>

using mz_bool = int;
using mz_uint = unsigned int;
using mz_uint32 = std::uint32_t;
using mz_uint64 = std::uint64_t;

struct mz_zip_internal_state;

// An archive that is being read; starts out as zeros.
struct mz_zip_archive {
  mz_zip_internal_state* m_pState;
};

// What the archive declares about an entry.
struct mz_zip_archive_file_stat {
  mz_uint32 m_file_index;
  mz_uint64 m_comp_size;
  mz_uint64 m_uncomp_size;
  mz_bool m_is_directory;
  char m_filename[512];
};

// Reads an archive in memory, which must stay there until mz_zip_reader_end. All flags are 0.
mz_bool mz_zip_reader_init_mem(mz_zip_archive* archive, const void* memory, std::size_t size, mz_uint flags);
mz_bool mz_zip_reader_end(mz_zip_archive* archive);

mz_uint mz_zip_reader_get_num_files(mz_zip_archive* archive);
mz_bool mz_zip_reader_file_stat(mz_zip_archive* archive, mz_uint index, mz_zip_archive_file_stat* stat);

// The first entry with this path, whatever the case of its letters, or -1. `comment` is null.
int mz_zip_reader_locate_file(mz_zip_archive* archive, const char* name, const char* comment, mz_uint flags);

// Fails when the buffer is too small, the data is damaged or the checksum is wrong.
mz_bool mz_zip_reader_extract_to_mem(mz_zip_archive* archive, mz_uint index, void* buffer, std::size_t size,
                                     mz_uint flags);

// Hands an entry over piece by piece, as it is inflated; `write` stops that by returning less than `size`. Fails also
// when the data is damaged, shorter than declared, or its checksum is wrong.
using mz_file_write_func = std::size_t (*)(void* opaque, mz_uint64 offset, const void* piece, std::size_t size);
mz_bool mz_zip_reader_extract_to_callback(mz_zip_archive* archive, mz_uint index, mz_file_write_func write,
                                          void* opaque, mz_uint flags);
