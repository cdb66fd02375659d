#pragma once

#include <cstddef>
#include <cstdint>

struct zip_t;

// Results of the functions below: 0, or one of these.
enum zip_error {
  ZIP_ENOTOPEN = -1,     // an archive that can't be opened or isn't one
  ZIP_EINVENTNAME = -2,  // an entry without a name, or one that would land outside of the folder
  ZIP_EREAD = -3,        // an entry that can't be read or has a wrong checksum
  ZIP_EWRITE = -4,       // a file or folder that can't be written
  ZIP_ETOOLARGE = -5,    // more than 10,000 entries, or 4 GB, as far as the archive declares them
};

// With the mode 'w' it starts a new archive, whose entries are compressed at `level` or, at 0, stored as they are. With
// 'r' it reads one. Null when that fails; `errnum` then tells why.
zip_t* zip_openwitherror(const char* zipname, int level, char mode, int* errnum);

// Entries are written one after the other: open, fill, close.
int zip_entry_open(zip_t* zip, const char* entryname);
int zip_entry_write(zip_t* zip, const void* buf, std::size_t bufsize);
int zip_entry_close(zip_t* zip);

// They are read in any order. Their names are paths that stay below a folder, and each may hold 4 GB.
std::size_t zip_entries_total(zip_t* zip);
int zip_entry_openbyindex(zip_t* zip, std::size_t index);
const char* zip_entry_name(zip_t* zip);
// Hands the open entry over piece by piece. `on_extract` stops that, with ZIP_EWRITE, by returning less than `size`.
int zip_entry_extract(zip_t* zip,
                      std::size_t (*on_extract)(void* arg, std::uint64_t offset, const void* data, std::size_t size),
                      void* arg);

// Completes a new archive.
int zip_close(zip_t* zip);

// Writes all entries below the folder `dir`, which exists. `on_extract_entry` is told each path and stops by returning
// a negative number; it may be null. Nothing is written when an entry would land outside of the folder or all of them
// are too large, never more than an entry declares, and an entry that fails is removed.
int zip_extract(const char* zipname, const char* dir, int (*on_extract_entry)(const char* filename, void* arg),
                void* arg);
