/*
 * Declares file dialogs as plain functions: a call takes its filters, start folder and parent
 * window in one args struct and reports through nfdresult_t. A single choice comes back through
 * outPath, a multiple one as a path set that is read by count and index. NFD_Init comes before the
 * dialogs and NFD_Quit after them.
 */
#pragma once

#include <cstddef>

// NFD_ERROR is 0 but NFD_CANCEL is 2, so a plain truth test takes a cancelled dialog for a
// success. Compare with NFD_OKAY before using a path.
enum nfdresult_t { NFD_ERROR, NFD_OKAY, NFD_CANCEL };

using nfdu8char_t = char;  // UTF-8
using nfdfiltersize_t = unsigned int;
using nfdpathsetsize_t = unsigned int;
struct nfdpathset_t;

struct nfdu8filteritem_t {
  const nfdu8char_t* name;
  const nfdu8char_t* spec;  // extensions without dots: "png,jpg"
};

// A value-initialized nfdwindowhandle_t has type 0, which is UNSET, so args built with {} name no
// parent.
enum : std::size_t { NFD_WINDOW_HANDLE_TYPE_UNSET = 0, NFD_WINDOW_HANDLE_TYPE_X11 = 3 };

struct nfdwindowhandle_t {
  std::size_t type;
  void* handle;
};

struct nfdopendialogu8args_t {
  const nfdu8filteritem_t* filterList;
  nfdfiltersize_t filterCount;
  const nfdu8char_t* defaultPath;  // a folder
  nfdwindowhandle_t parentWindow;
};

struct nfdsavedialogu8args_t {
  const nfdu8filteritem_t* filterList;
  nfdfiltersize_t filterCount;
  const nfdu8char_t* defaultPath;
  const nfdu8char_t* defaultName;
  nfdwindowhandle_t parentWindow;
};

struct nfdpickfolderu8args_t {
  const nfdu8char_t* defaultPath;
  nfdwindowhandle_t parentWindow;
};

// Any number of times; fails without a screen.
nfdresult_t NFD_Init();
void NFD_Quit();

// Why the last call gave NFD_ERROR.
const char* NFD_GetError();

// These block until the user has answered. Each path is freed with NFD_FreePathU8.
nfdresult_t NFD_OpenDialogU8_With(nfdu8char_t** outPath, const nfdopendialogu8args_t* args);
nfdresult_t NFD_OpenDialogMultipleU8_With(const nfdpathset_t** outPaths, const nfdopendialogu8args_t* args);
nfdresult_t NFD_SaveDialogU8_With(nfdu8char_t** outPath, const nfdsavedialogu8args_t* args);
nfdresult_t NFD_PickFolderU8_With(nfdu8char_t** outPath, const nfdpickfolderu8args_t* args);
void NFD_FreePathU8(nfdu8char_t* filePath);

nfdresult_t NFD_PathSet_GetCount(const nfdpathset_t* pathSet, nfdpathsetsize_t* count);
nfdresult_t NFD_PathSet_GetPathU8(const nfdpathset_t* pathSet, nfdpathsetsize_t index, nfdu8char_t** outPath);
void NFD_PathSet_FreePathU8(const nfdu8char_t* filePath);
void NFD_PathSet_Free(const nfdpathset_t* pathSet);
