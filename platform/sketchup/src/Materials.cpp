/*
 * Reads materials, their textures and the pixels behind them. A material leads to its texture, and
 * the texture fills an image that the caller has created beforehand and releases afterwards. The
 * image getters then work on the image's own properties, which carry the same names as the
 * texture's. Sizes have to be asked for before the pixel data, as the data call does not report
 * them.
 */
#include "Call.h"

using namespace sketchup;

SUResult SUMaterialGetNameLegacyBehavior(SUMaterialRef material, SUStringRef* name) {
  return Read(__func__, material, "name", name);
}

SUResult SUMaterialGetType(SUMaterialRef material, SUMaterialType* type) {
  return Read(__func__, material, "type", type);
}

SUResult SUMaterialGetColorizeType(SUMaterialRef material, SUMaterialColorizeType* colorize_type) {
  return Read(__func__, material, "colorize_type", colorize_type);
}

SUResult SUMaterialGetColorizeDeltas(SUMaterialRef material, double* hue, double* saturation, double* lightness) {
  return Call(__func__, material, [&](const Object& object, const Fault&) {
    // One property holds the three numbers, in the order of the outputs.
    return DeliverNumbers(object, "colorize_deltas", hue, saturation, lightness);
  });
}

SUResult SUMaterialGetColor(SUMaterialRef material, SUColor* color) {
  return Call(__func__, material, [&](const Object& object, const Fault&) {
    // The stored color has only red, green and blue, so alpha is fixed at full. Transparency is
    // read through SUMaterialGetOpacity instead.
    color->alpha = 255;
    return DeliverNumbers(object, "color", &color->red, &color->green, &color->blue);
  });
}

SUResult SUMaterialGetTexture(SUMaterialRef material, SUTextureRef* texture) {
  return Read(__func__, material, "texture", texture);
}

SUResult SUMaterialGetUseOpacity(SUMaterialRef material, bool* use_opacity) {
  return Read(__func__, material, "use_alpha", use_opacity);
}

SUResult SUMaterialGetOpacity(SUMaterialRef material, double* opacity) {
  return Read(__func__, material, "alpha", opacity);
}

SUResult SUTextureGetDimensions(SUTextureRef texture, size_t* width, size_t* height, double* s_scale, double* t_scale) {
  return Call(__func__, texture, [&](const Object& object, const Fault&) {
    // Pixel size and scale are two separate properties with two numbers each. The returned result
    // is that of the scale.
    DeliverNumbers(object, "pixel_size", width, height);
    return DeliverNumbers(object, "scale", s_scale, t_scale);
  });
}

SUResult SUTextureGetFilePath(SUTextureRef texture, SUStringRef* path) {
  return Read(__func__, texture, "filename", path);
}

SUResult SUTextureGetImageRep(SUTextureRef texture, SUImageRepRef* image) {
  return Call(__func__, texture, [&](const Object& object, const Fault&) {
    // The image must come from SUImageRepCreate, since this call fills an existing object and does
    // not make one.
    if (!image || !image->ptr) return SU_ERROR_INVALID_OUTPUT;
    // Checked before anything is assigned, so an image keeps its former content when the texture
    // has no data.
    if (!object.Find<std::string>("data")) return SU_ERROR_NO_DATA;
    // Replaces all of the image's properties with copies of the texture's. That brings over the
    // data, pixel size, bits per pixel and row padding that the getters below look up.
    ToObject(*image)->properties = object.properties;
    return SU_ERROR_NONE;
  });
}

SUResult SUImageRepCreate(SUImageRepRef* image) { return Create(__func__, image); }

SUResult SUImageRepRelease(SUImageRepRef* image) { return Release(__func__, image); }

SUResult SUImageRepGetDataSize(SUImageRepRef image, size_t* bytes, size_t* bits_per_pixel) {
  return Call(__func__, image, [&](const Object& object, const Fault&) {
    Deliver(object.GetOrEmpty<std::string>("data").size(), bytes);
    return Deliver(object.GetOrEmpty<std::int64_t>("bits_per_pixel"), bits_per_pixel);
  });
}

SUResult SUImageRepGetPixelDimensions(SUImageRepRef image, size_t* width, size_t* height) {
  return Call(__func__, image,
              [&](const Object& object, const Fault&) { return DeliverNumbers(object, "pixel_size", width, height); });
}

SUResult SUImageRepGetRowPadding(SUImageRepRef image, size_t* bytes) {
  return Read(__func__, image, "row_padding", bytes);
}

SUResult SUImageRepGetData(SUImageRepRef image, size_t room, SUByte data[]) {
  return Call(__func__, image, [&](const Object& object, const Fault&) {
    const std::string& bytes = object.GetOrEmpty<std::string>("data");
    // All or nothing: with 12 bytes of data and room for 8, nothing is written.
    // SUImageRepGetDataSize gives the room needed.
    if (room < bytes.size()) return SU_ERROR_INSUFFICIENT_SIZE;
    std::ranges::copy(bytes, data);
    return SU_ERROR_NONE;
  });
}
