/*
 * Lists layers and layer folders and reads their names, visibility and parents. The tree is stored
 * in both directions: a layer or folder refers to its parent under "folder", and a folder lists
 * its contents under "layers" and "folders". The model's lists can be narrowed to entries without
 * a parent, from where a caller descends through the folder functions.
 */
#include "Call.h"

using namespace sketchup;

namespace {

// Serves layers and folders alike, as both name their parent under the same property.
bool IsAtTopLevel(const Object& object) { return !object.GetOrEmpty<Object*>("folder"); }

}  // namespace

SUResult SUModelGetNumLayers(SUModelRef model, size_t* count) { return Count(__func__, model, "layers", count); }

SUResult SUModelGetLayers(SUModelRef model, size_t room, SULayerRef items[], size_t* count) {
  return Fetch(__func__, model, "layers", room, items, count);
}

SUResult SUModelGetNumTopLevelLayers(SUModelRef model, size_t* count) {
  // Count and Fetch must get the same filter, or the count would not match the items. With one
  // layer outside and one inside a folder, this gives 1 and SUModelGetNumLayers gives 2.
  return Count(__func__, model, "layers", count, IsAtTopLevel);
}

SUResult SUModelGetTopLevelLayers(SUModelRef model, size_t room, SULayerRef items[], size_t* count) {
  return Fetch(__func__, model, "layers", room, items, count, IsAtTopLevel);
}

SUResult SUModelGetNumLayerFolders(SUModelRef model, size_t* count) {
  return Count(__func__, model, "folders", count, IsAtTopLevel);
}

SUResult SUModelGetLayerFolders(SUModelRef model, size_t room, SULayerFolderRef items[], size_t* count) {
  // Nested folders are left out here and are reached through SULayerFolderGetLayerFolders on their
  // parent.
  return Fetch(__func__, model, "folders", room, items, count, IsAtTopLevel);
}

SUResult SULayerGetName(SULayerRef layer, SUStringRef* name) { return Read(__func__, layer, "name", name); }

// Gives the layer's own flag. No folder above it is consulted.
SUResult SULayerGetVisibility(SULayerRef layer, bool* visible) { return Read(__func__, layer, "visible", visible); }

SUResult SULayerGetParentLayerFolder(SULayerRef layer, SULayerFolderRef* parent) {
  return Read(__func__, layer, "folder", parent);
}

SUResult SULayerFolderGetName(SULayerFolderRef folder, SUStringRef* name) {
  return Read(__func__, folder, "name", name);
}

SUResult SULayerFolderGetVisibility(SULayerFolderRef folder, bool* visible) {
  return Read(__func__, folder, "visible", visible);
}

SUResult SULayerFolderGetParentLayerFolder(SULayerFolderRef folder, SULayerFolderRef* parent) {
  return Read(__func__, folder, "folder", parent);
}

SUResult SULayerFolderGetNumLayers(SULayerFolderRef folder, size_t* count) {
  return Count(__func__, folder, "layers", count);
}

SUResult SULayerFolderGetLayers(SULayerFolderRef folder, size_t room, SULayerRef items[], size_t* count) {
  // Needs no filter, because the list belongs to this folder alone.
  return Fetch(__func__, folder, "layers", room, items, count);
}

SUResult SULayerFolderGetNumLayerFolders(SULayerFolderRef folder, size_t* count) {
  return Count(__func__, folder, "folders", count);
}

SUResult SULayerFolderGetLayerFolders(SULayerFolderRef folder, size_t room, SULayerFolderRef items[], size_t* count) {
  return Fetch(__func__, folder, "folders", room, items, count);
}
