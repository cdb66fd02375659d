/*
 * Starts and stops the renderer inside SketchUp, loads the host's model into it and gets the scene
 * back as text. The running system is reached through a weak pointer in state_ that is locked or
 * tested at each use, so a load or a save also works while no renderer runs. A document that
 * arrives at such a time is kept in untouched_document, and Serialize hands it back as it came.
 */
#include "extension/SuModelManager.h"

#include <spdlog/spdlog.h>

#include <chrono>
#include <future>

#include "ManagerState.h"
#include "readers/Model.h"
#include "readers/ModelLoader.h"

namespace api {

SuModelManager::SuModelManager(std::string host_name, std::string host_version, std::string install_dir)
    : state_(new State{std::move(host_name), std::move(host_version), std::move(install_dir)}) {}

SuModelManager::~SuModelManager() = default;

void SuModelManager::StartPlugin() {
  spdlog::debug("Starting the SketchUp plugin...");
  const config::HostAppDescriptor host(config::HostAppDescriptor::Type::kSketchUp, state_->host_name,
                                       state_->host_version);
  state_->app = std::make_unique<application::AppState>(host, util::ToPath(state_->install_dir),
                                                        application::CommandLineOptions{});
  state_->app->RunAsync(state_->system);
  // The lock fails when RunAsync left no live system behind; asset_dir then keeps the value it
  // had.
  if (const auto system = state_->system.lock()) state_->asset_dir = system->GetSketchUpAssetDir();
}

void SuModelManager::StopPlugin() {
  spdlog::debug("Stopping the SketchUp plugin...");
  // The weak pointer goes first, so a lock finds nothing from here on, even while the app is being
  // torn down. untouched_document and edit_transform are left as they are.
  state_->system.reset();
  state_->app.reset();
  state_->asset_dir = {};
  spdlog::debug("SketchUp plugin stopped.");
}

bool SuModelManager::IsRenderWindowVisible() const { return state_->app && state_->app->IsRenderWindowVisible(); }

void SuModelManager::LoadNewModel(const std::string& path) { LoadNewModelWithSerializedData(path, ""); }

void SuModelManager::LoadNewModelWithSerializedData(const std::string& path, const std::string& document) {
  spdlog::info("Loading new model{}, SketchUp file '{}'", document.empty() ? " no json" : " from json", path);
  const auto start = std::chrono::steady_clock::now();

  if (const auto system = state_->system.lock()) {
    const auto model = GetActiveModel();
    if (!model) return spdlog::error("Can't load the model: no model is open.");
    su::SketchUpModelLoader(*system).LoadModel(*model, util::ToPath(path), document);
    // The renderer holds the scene from here on and may change it, so a text kept from an earlier
    // load must not win in Serialize.
    state_->untouched_document.reset();
  } else {
    // An empty document is stored too, and Serialize then returns it without its error line.
    state_->untouched_document = document;
  }

  const std::chrono::duration<float> elapsed = std::chrono::steady_clock::now() - start;
  spdlog::info("Loaded new model in {:.2} seconds", elapsed.count());
}

// Sends a promise to the running system and drives frames until the future is ready, polling it
// with a zero wait. With no system, or when the run ends before it answers, the text comes from
// untouched_document, then from the document the app kept, and last it is empty, with an error
// line.
std::string SuModelManager::Serialize() const {
  if (!state_->system.expired()) {
    std::promise<std::string> promise;
    std::future<std::string> document = promise.get_future();
    state_->Send(su::SerializeSceneMessage{std::move(promise)});

    // This is the thread that runs the frames: no answer would come while it waits.
    while (document.wait_for(std::chrono::seconds::zero()) != std::future_status::ready) {
      // Nobody can have set anything up before the stored scene is there, and a large one takes its time.
      if (const auto system = state_->system.lock(); system && system->IsLoadingDocument()) {
        // Leaving here drops the future while its promise is still with the system. That doesn't
        // block, because the future comes from a promise and not from std::async.
        return system->WriteSceneDocument().value_or("");
      }
      // A missing app or a frame that can't run would leave the loop waiting for ever, so it ends
      // with an empty text.
      if (!state_->app || !state_->app->RunMainThreadFrame()) {
        spdlog::error("Can't serialize the scene while a frame of the render window runs.");
        return "";
      }
    }
    try {
      // A promise destroyed without a value makes get() throw a std::future_error; an exception of
      // another type stored in the promise would pass on to the caller.
      return document.get();
    } catch (const std::future_error&) {
      // The run ended with the message still waiting, and kept its document.
    }
  }

  if (state_->untouched_document) return *state_->untouched_document;
  if (state_->app && state_->app->GetSceneDocument()) return *state_->app->GetSceneDocument();
  spdlog::error("No serialized scene data, the render window didn't store it.");
  return "";
}

}  // namespace api
