#pragma once

#include <stddef.h>

#ifdef __cplusplus
extern "C" {
#endif

// Texts that are passed in are copied. A null value anywhere is ignored.

typedef struct sentry_options_s sentry_options_t;
typedef struct sentry_transport_s sentry_transport_t;

// A text or an object of values. Belongs to whoever takes it as an argument.
typedef struct sentry_value_s* sentry_value_t;

sentry_value_t sentry_value_new_object(void);
sentry_value_t sentry_value_new_string(const char* text);
int sentry_value_set_by_key(sentry_value_t object, const char* key, sentry_value_t value);

sentry_options_t* sentry_options_new(void);
void sentry_options_free(sentry_options_t* options);
void sentry_options_set_dsn(sentry_options_t* options, const char* dsn);  // without one, reports stay in the folder
void sentry_options_set_symbolize_stacktraces(sentry_options_t* options, int enabled);
void sentry_options_set_database_path(sentry_options_t* options, const char* path);
void sentry_options_set_release(sentry_options_t* options, const char* release);
void sentry_options_set_environment(sentry_options_t* options, const char* environment);
void sentry_options_add_attachment(sentry_options_t* options, const char* path);
void sentry_options_set_transport(sentry_options_t* options, sentry_transport_t* transport);  // takes it over
void sentry_options_set_debug(sentry_options_t* options, int enabled);  // tells on standard error what happens

// Watches for crashes and sends the reports of earlier runs in the background. Takes the options over. 0 on success.
// May be called again while an earlier call is in force: the newest options hold, and every call has its own close.
int sentry_init(sentry_options_t* options);
int sentry_close(void);

void sentry_set_tag(const char* key, const char* value);
void sentry_set_user(sentry_value_t user);

// A transport whose requests the program sends itself.
typedef struct {
  const char* name;
  const char* value;
} sentry_http_header_t;

typedef struct {
  const char* method;
  const char* url;
  const sentry_http_header_t* headers;
  size_t header_count;
  const char* body;
  size_t body_size;
} sentry_http_request_t;

typedef struct {
  int status;
} sentry_http_response_t;

typedef struct {
  void* (*create_client)(void);
  // Waits for the answer; 0 when none came.
  int (*send_request)(void* client, const sentry_http_request_t* request, sentry_http_response_t* response);
  // Ends a request that is under way, from another thread; later ones fail at once.
  void (*shutdown_client)(void* client);
  void (*free_client)(void* client);
} sentry_http_callbacks_t;

sentry_transport_t* sentry_http_transport_new(const sentry_http_callbacks_t* callbacks);

#ifdef __cplusplus
}
#endif
