#pragma once

// A denoiser for path-traced pictures under the interface of OpenImageDenoise. README.md says what is covered.

#include <stdbool.h>
#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef enum {
  OIDN_DEVICE_TYPE_DEFAULT = 0,
  OIDN_DEVICE_TYPE_CPU = 1,
  OIDN_DEVICE_TYPE_SYCL = 2,
  OIDN_DEVICE_TYPE_CUDA = 3,
  OIDN_DEVICE_TYPE_HIP = 4,
  OIDN_DEVICE_TYPE_METAL = 5,
} OIDNDeviceType;

typedef enum {
  OIDN_ERROR_NONE = 0,
  OIDN_ERROR_UNKNOWN = 1,
  OIDN_ERROR_INVALID_ARGUMENT = 2,
  OIDN_ERROR_INVALID_OPERATION = 3,
  OIDN_ERROR_OUT_OF_MEMORY = 4,
  OIDN_ERROR_UNSUPPORTED_HARDWARE = 5,
  OIDN_ERROR_CANCELLED = 6,
} OIDNError;

typedef enum {
  OIDN_FORMAT_UNDEFINED = 0,
  OIDN_FORMAT_HALF3 = 259,
} OIDNFormat;

typedef struct OIDNDeviceImpl* OIDNDevice;
typedef struct OIDNBufferImpl* OIDNBuffer;
typedef struct OIDNFilterImpl* OIDNFilter;

// Null for a type that this machine doesn't have. A device is used by one thread at a time; several may exist.
OIDNDevice oidnNewDevice(OIDNDeviceType type);
void oidnReleaseDevice(OIDNDevice device);

void oidnSetDeviceInt(OIDNDevice device, const char* name, int value);
void oidnSetDeviceBool(OIDNDevice device, const char* name, bool value);
int oidnGetDeviceInt(OIDNDevice device, const char* name);
void oidnCommitDevice(OIDNDevice device);

// The first error since the last call, which it forgets. The message lives until the device's next error.
OIDNError oidnGetDeviceError(OIDNDevice device, const char** message);

// Waits for the filters that were started.
void oidnSyncDevice(OIDNDevice device);

// A view on memory of the caller's.
OIDNBuffer oidnNewSharedBuffer(OIDNDevice device, void* data, size_t byte_size);
void* oidnGetBufferData(OIDNBuffer buffer);
void oidnReleaseBuffer(OIDNBuffer buffer);

OIDNFilter oidnNewFilter(OIDNDevice device, const char* type);
void oidnReleaseFilter(OIDNFilter filter);

// Strides of 0 mean packed pixels.
void oidnSetFilterImage(OIDNFilter filter, const char* name, OIDNBuffer buffer, OIDNFormat format, size_t width,
                        size_t height, size_t byte_offset, size_t pixel_byte_stride, size_t row_byte_stride);
void oidnSetFilterBool(OIDNFilter filter, const char* name, bool value);
void oidnCommitFilter(OIDNFilter filter);
void oidnExecuteFilterAsync(OIDNFilter filter);

#ifdef __cplusplus
}
#endif
