/*
 * Tests how the router passes the events of the user and of scripts on to its consumers, and who
 * is in control at a given time. The only consumer is the recorder. User and Script feed events
 * through BeginFrame and DispatchAutomation, then return what arrived and empty the recorder.
 * SetAutomationActive sends events too, which stay in the recorder until a helper or the test
 * itself takes them.
 */
#include "input/InputRouter.h"

#include <gmock/gmock.h>

#include "input/UiAutomationController.h"

using namespace world::input;
using testing::ElementsAre;

namespace {

struct Source : IInputSource {
  std::vector<Event> events;
  std::vector<Event> TakeEvents() override { return std::exchange(events, {}); }
};

struct Recorder : IInputConsumer {
  std::vector<Event> events;
  void OnInput(const Event& event) override { events.push_back(event); }
};

struct InputRouterTest : testing::Test {
  Recorder recorder;
  gui::InputRouter router{{&recorder}};

  // What the consumers get when the user, or a script, does this.
  std::vector<Event> User(std::vector<Event> events) {
    Source source;
    source.events = std::move(events);
    router.BeginFrame(source);
    return std::exchange(recorder.events, {});
  }
  std::vector<Event> Script(std::vector<Event> events) {
    Source source;
    source.events = std::move(events);
    router.DispatchAutomation(source);
    return std::exchange(recorder.events, {});
  }
};

TEST_F(InputRouterTest, ScriptsCountOnlyWhileAutomationIsActive) {
  EXPECT_THAT(Script({Scroll{0, 1}}), ElementsAre());
  router.SetAutomationActive(true);
  // The Focus{true} comes from the activation above; nothing has emptied the recorder since.
  EXPECT_THAT(Script({Scroll{0, 1}}), ElementsAre(Focus{true}, Scroll{0, 1}));
}

TEST_F(InputRouterTest, TheUserTakesOverFromAScript) {
  User({KeyboardKey{Key::kShift, true}});
  router.SetAutomationActive(true);
  // The key that the user holds is released for the consumers, so that the script starts with
  // nothing pressed.
  EXPECT_THAT(std::exchange(recorder.events, {}), ElementsAre(KeyboardKey{Key::kShift, false}, Focus{true}));
  Script({MouseButton{0, true}});

  // The order matters: what the script held is released first, then the user's Shift is pressed
  // again because it is still down, and only then comes the event that interrupted the script.
  EXPECT_THAT(User({PointerMove{1, 2}}),
              ElementsAre(MouseButton{0, false}, Focus{true}, KeyboardKey{Key::kShift, true}, PointerMove{1, 2}));
  EXPECT_FALSE(router.IsAutomationActive());
  EXPECT_THAT(User({}), ElementsAre());
  EXPECT_TRUE(router.IsUserActive()) << "the key is still held";
}

TEST_F(InputRouterTest, AScriptBeginsTwoSecondsAfterTheUsersLastInput) {
  using namespace std::chrono_literals;
  gui::UiAutomationController automation(router);
  world::UiAutomation requests;
  const auto script = std::make_shared<world::UiAutomationRequest>();
  script->steps = {{.type = world::UiInputStepType::kWheel, .y = 1}};
  requests.requests.push_back(script);

  const auto start = gui::UiAutomationController::Clock::now();
  User({PointerMove{1, 2}});
  // The times are passed in, so the test needs no real waiting. At 1999 ms the script still gets
  // nothing, at 2 s its wheel step arrives as Scroll{0, 1}.
  automation.PrepareFrame(requests, start);
  User({});
  automation.PrepareFrame(requests, start + 1999ms);
  EXPECT_THAT(automation.TakeEvents(), ElementsAre());
  automation.PrepareFrame(requests, start + 2s);
  EXPECT_THAT(automation.TakeEvents(), ElementsAre(Scroll{0, 1}));
}

TEST_F(InputRouterTest, KeysHeldWhenTheFocusIsLostAreForgotten) {
  User({KeyboardKey{Key::kA, true}, MouseButton{1, true}});
  EXPECT_THAT(User({Focus{false}}), ElementsAre(KeyboardKey{Key::kA, false}, MouseButton{1, false}, Focus{false}));
  EXPECT_FALSE(router.IsUserActive());
  User({Focus{true}});
  router.SetAutomationActive(true);
  // Drops the events of the activation, so that only those of the return to the user are compared.
  // Neither the key nor the button is pressed again, unlike the Shift that was still held in the
  // takeover test.
  recorder.events.clear();
  router.SetAutomationActive(false);
  EXPECT_THAT(recorder.events, ElementsAre(Focus{true}));
}

}  // namespace
