/*
 * Defines the opaque option and transport types of the C interface, where a transport owns its
 * client from construction to destruction.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "sentry.h"

struct sentry_transport_s {
  /* Has to stay before client, whose initialiser calls create_client from here. */
  sentry_http_callbacks_t callbacks{};
  void* client = nullptr;

  explicit sentry_transport_s(const sentry_http_callbacks_t& chosen)
      : callbacks(chosen), client(callbacks.create_client()) {}
  ~sentry_transport_s() { callbacks.free_client(client); }
  sentry_transport_s(const sentry_transport_s&) = delete;
};

struct sentry_options_s {
  std::string dsn, database_path, release, environment;
  std::vector<std::string> attachments;
  bool symbolize = true;
  bool debug = false;
  /* Shared with the sending thread, so the client outlives whichever lets go first. */
  std::shared_ptr<sentry_transport_s> transport;
};
