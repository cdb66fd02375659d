#pragma once

struct zip_t;

// Results of the functions below: 0, or one of these.
enum zip_error {
  ZIP_ENOTOPEN = -1,     // an archive that can't be opened or isn't one
  ZIP_EINVENTNAME = -2,  // an entry without a name, or one that would land outside of the folder
  ZIP_EREAD = -3,        // a source file or an entry that can't be read or has a wrong checksum
  ZIP_EWRITE = -4,       // a file or folder that can't be written
  ZIP_ETOOLARGE = -5,    // an archive that declares more than 10,000 entries or 4 GB
};

// Starts a new archive. `mode` is 'w'. Null when the file can't be written; `errnum` then tells why.
zip_t* zip_openwitherror(const char* zipname, int level, char mode, int* errnum);

// Entries are written one after the other: open, fill, close.
int zip_entry_open(zip_t* zip, const char* entryname);
int zip_entry_fwrite(zip_t* zip, const char* filename);
int zip_entry_close(zip_t* zip);

// Completes the archive.
int zip_close(zip_t* zip);

// Writes all entries below the folder `dir`, which exists. `on_extract_entry` is told each path and stops by returning
// a negative number; it may be null. Nothing is written when an entry would land outside of the folder or the archive
// is too large, never more than an entry declares, and an entry that fails is removed.
int zip_extract(const char* zipname, const char* dir, int (*on_extract_entry)(const char* filename, void* arg),
                void* arg);
