/*
 * Keeps the renderer's scenes, its active scene and the page options in step with the pages of the
 * host. The delay and transition times arrive beside the page and go into the record through
 * ConvertScene. A removed page is named by its id alone.
 */
#include <spdlog/spdlog.h>

#include "ManagerState.h"
#include "readers/Entities.h"
#include "readers/Model.h"
#include "readers/Scenes.h"
#include "ruby/RubyValues.h"

namespace api {
namespace {

template <class Message>
void SendScene(const char* observer, RUBY_VALUE page, double delay_time, double transition_time,
               const std::weak_ptr<su::SketchUpSystem>& receiver) {
  const auto scene = FromRuby(page, SUSceneFromEntity);
  if (!scene) return spdlog::error("{}() invalid-page", observer);
  const auto system = receiver.lock();
  if (!system) return;

  world::SketchUpScene record = ConvertScene(*scene, delay_time, transition_time);
  // The log line reads the record, so it has to come before the move into the message.
  spdlog::debug("{}() entity-id={} name={}", observer, record.id, record.name);
  system->Send(Message{std::move(record)});
}

}  // namespace

void SuModelManager::OnPageAdded(unsigned long page, double delay_time, double transition_time) {
  SendScene<su::AddSceneMessage>("OnPageAdded", page, delay_time, transition_time, state_->system);
}

void SuModelManager::OnPageChanged(unsigned long page, double delay_time, double transition_time) {
  SendScene<su::UpdateSceneMessage>("OnPageChanged", page, delay_time, transition_time, state_->system);
}

void SuModelManager::OnPageRemoved(int id) {
  spdlog::debug("OnPageRemoved() scene-id={}", id);
  state_->Send(su::RemoveSceneMessage{world::SketchUpSceneId(id)});
}

void SuModelManager::OnFrameChanged(unsigned long, unsigned long to_page, double, double delay_time,
                                    double transition_time) {
  if (state_->system.expired()) return;
  // A nil page is a valid event, so it sends the message without a scene id and logs no error,
  // unlike the unreadable page below.
  if (IsNil(to_page)) return state_->Send(su::SetActiveSceneMessage{});

  const auto scene = FromRuby(to_page, SUSceneFromEntity);
  if (!scene) {
    spdlog::error("OnPageSelected() invalid-page");
    return state_->Send(su::SetActiveSceneMessage{});
  }
  // The scene is updated before it is made active. The other way round, the renderer would switch
  // to the older record first.
  state_->Send(su::UpdateSceneMessage{ConvertScene(*scene, delay_time, transition_time)});
  state_->Send(su::SetActiveSceneMessage{GetId(*scene)});
}

void SuModelManager::OnModelOptionsChanged() {
  if (state_->system.expired()) return;
  const auto model = GetActiveModel();
  // With no open model the default options are sent, so those of an earlier model don't stay in
  // force.
  state_->Send(su::UpdatePageOptionsMessage{model ? ReadPageOptions(*model) : world::PageOptions{}});
}

}  // namespace api
