/*
 * Drives render sessions from the thread of the test and checks what they deliver, in which order,
 * and that they pause, start over and end when told to. A Recorder joins a session to a display
 * driver and a status callback, which both append to one list of events under a mutex; the tests
 * wait on that list and read it. Its parameters have to be set before Reset, which hands them to
 * the session. The tests of colours use a TestScene instead and compare single pixels.
 */
#include "session/session.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <set>
#include <string>
#include <thread>

#include "TestScene.h"

using ccl::float3;
using namespace std::chrono_literals;

namespace {

// Writes down in which order pictures and reports arrive.
struct Recorder {
  // What the session said of itself at the moment of a picture or a report. The level tells which
  // reset it belongs to.
  struct Event {
    std::string status;  // empty: a picture
    int samples = 0;
    std::uint32_t level = 0;
    int width = 0;
    bool is_complete = true;  // no pixel was left out
    // Compares whole events. A test that names only the first four members also asks for a
    // complete picture, as that is the default.
    friend bool operator==(const Event&, const Event&) = default;
  };

  // Keeps the picture in memory and turns each finished update into an event. It refers to its
  // recorder, which therefore must outlive the session that owns the driver.
  class Driver : public ccl::DisplayDriver {
   public:
    explicit Driver(Recorder& recorder) : recorder_(recorder) {}
    void next_tile_begin() override {}
    bool update_begin(const Params& params, int width, int) override {
      // The cast comes before the product, so that it is computed in std::size_t and not in int.
      pixels_.resize(static_cast<std::size_t>(params.size.x) * params.size.y);
      width_ = width;
      return true;
    }
    void update_end() override {
      // 0x3c00 is 1.0 as a half float: the exponent field is 15, which is the bias, and the
      // mantissa is zero. A pixel with another alpha counts as left out.
      recorder_.Add("", width_,
                    std::ranges::all_of(pixels_, [](const ccl::half4& pixel) { return pixel.w == 0x3c00; }));
    }
    ccl::half4* map_texture_buffer() override { return pixels_.data(); }
    void unmap_texture_buffer() override {}
    void zero() override {}
    void draw(const Params&) override {}

   private:
    Recorder& recorder_;
    int width_ = 0;
    std::vector<ccl::half4> pixels_;
  };

  Recorder() {
    params.device = ccl::Device::available_devices().front();
    params.samples = 8;
    buffer.width = buffer.height = 64;
    session = std::make_unique<ccl::Session>(params, ccl::SceneParams{});
    session->set_display_driver(std::make_unique<Driver>(*this));
    // The callback holds this recorder's address, so the recorder has to stay where it is.
    session->progress.set_update_callback([this] { Add(session->progress.get_status()); });
  }

  // Its thread uses the rest, and the pointer too until it has ended.
  ~Recorder() { session->cancel(true); }

  void Add(const std::string& status, int width = 0, bool is_complete = true) {
    // The mutex isn't recursive and is held while the session is asked for its state, so nothing
    // called in here may report progress in turn.
    const std::lock_guard lock(mutex);
    events.push_back({status, session->progress.get_current_sample(), session->rendered_params().scene_update_level,
                      width, is_complete});
    changed.notify_all();
  }
  void Reset(std::uint32_t level) {
    // The scene is locked during the reset, to keep the render thread from working on it
    // meanwhile. The recorder's own mutex isn't held, so events can still be added.
    const std::lock_guard lock(session->scene->mutex);
    params.scene_update_level = level;
    session->reset(params, buffer);
  }
  bool HasPicture() {
    const std::lock_guard lock(mutex);
    return std::ranges::any_of(events, [](const Event& event) { return event.status.empty(); });
  }
  // True as soon as some event meets the condition, false after 60 seconds. It looks at the whole
  // list, so an event that came before the call counts too and can't be missed.
  template <class Condition>
  bool WaitFor(const Condition& condition) {
    std::unique_lock lock(mutex);
    return changed.wait_for(lock, 60s, [&] { return std::ranges::any_of(events, condition); });
  }
  // Without the level, the end of a render before the last reset would be taken for this one.
  bool WaitForEnd(std::uint32_t level) {
    return WaitFor([&](const Event& event) { return event.status == "Rendering Done" && event.level == level; });
  }

  ccl::SessionParams params;
  ccl::BufferParams buffer;
  std::mutex mutex;
  std::condition_variable changed;
  std::vector<Event> events;
  // The last member, so it is destroyed first, while the things its driver and callback refer to
  // still exist.
  std::unique_ptr<ccl::Session> session;
};

// The three values are exact in binary, so they can be compared for equality. The 2 shows that
// brightness above one isn't cut off.
TEST(Session, RendersASinglePixel) {
  TestScene test(1, 1);
  test.SetBackground([](auto& graph) { return Constant(graph, {0.25f, 0.5f, 2}); });

  const Picture picture = test.Render(3);

  EXPECT_EQ(picture.Color(0, 0), (float3{0.25f, 0.5f, 2}));
  EXPECT_EQ(picture.At(0, 0).w, 1);
}

TEST(Session, ReportsEachSampleCountBeforeItsPictureAndThenTheEnd) {
  Recorder recorder;
  recorder.Reset(1);
  recorder.session->start();
  ASSERT_TRUE(recorder.WaitForEnd(1));

  const std::lock_guard lock(recorder.mutex);
  const auto& events = recorder.events;
  EXPECT_EQ(events.front().samples, 0);
  EXPECT_EQ(events.back().status, "Rendering Done");
  // The eighth and last sample, level 1 and a width of 64.
  EXPECT_EQ(events[events.size() - 2], (Recorder::Event{"", 8, 1, 64})) << "the last picture comes first";
  // A report and its picture share a count, so equal neighbours are fine; only a count that falls
  // would fail.
  EXPECT_TRUE(std::ranges::is_sorted(events, {}, &Recorder::Event::samples));
}

TEST(Session, StartsOverWithTheLevelOfTheResetInForce) {
  Recorder recorder;
  // So many samples that the render can't end by itself before the second reset.
  recorder.params.samples = 1 << 20;
  recorder.Reset(1);
  recorder.session->start();
  ASSERT_TRUE(recorder.WaitFor([](const auto& event) { return event.level == 1 && event.samples > 1; }));

  // In the middle of an endless render.
  recorder.params.samples = 2;
  recorder.Reset(2);
  ASSERT_TRUE(recorder.WaitForEnd(2));
  // The render has ended by now, so this event is already in the list. It shows that the count
  // went back to zero under the new level.
  ASSERT_TRUE(recorder.WaitFor([](const auto& event) { return event.level == 2 && event.samples == 0; }));
  EXPECT_EQ(recorder.session->rendered_params().samples, 2);
}

TEST(Session, ShowsPicturesWhileResetsFollowEachOther) {
  Recorder recorder;
  // A million pixels, so that a pass takes longer than the pause between two resets.
  recorder.buffer.width = recorder.buffer.height = 1000;
  recorder.Reset(1);
  recorder.session->start();
  // As when somebody drags the camera: the next reset comes long before a pass is complete.
  for (std::uint32_t level = 2; !recorder.HasPicture() && level < 5000; ++level) {
    std::this_thread::sleep_for(2ms);
    recorder.Reset(level);
  }
  EXPECT_TRUE(recorder.HasPicture());
  // Locked only now, because HasPicture takes the same mutex and would wait for itself.
  const std::lock_guard lock(recorder.mutex);
  for (const auto& event : recorder.events) EXPECT_TRUE(event.is_complete) << "at " << event.samples << " samples";
}

TEST(Session, RendersNothingWhilePaused) {
  Recorder recorder;
  recorder.params.samples = 1 << 20;
  recorder.Reset(1);
  // A pause from before the start must hold no longer than until it is lifted.
  recorder.session->set_pause(true);
  recorder.session->start();
  recorder.session->set_pause(false);
  ASSERT_TRUE(recorder.WaitFor([](const auto& event) { return event.samples > 0; }));

  recorder.session->set_pause(true);
  std::this_thread::sleep_for(100ms);  // the pass that was under way may still be reported
  // Read after the wait, so that a pass that was under way is already counted.
  const int samples = recorder.session->progress.get_current_sample();
  std::this_thread::sleep_for(50ms);
  EXPECT_EQ(recorder.session->progress.get_current_sample(), samples);

  recorder.session->set_pause(false);
  EXPECT_TRUE(recorder.WaitFor([&](const auto& event) { return event.samples > samples; }));
}

TEST(Session, EndsAtOnceInEveryState) {
  for (const std::string state : {"never started", "without a reset", "paused", "rendering"}) {
    Recorder recorder;
    // Far too much work to finish, so that only the cancelling in the destructor can end it.
    recorder.params.samples = 1 << 30;
    recorder.buffer.width = recorder.buffer.height = 2000;
    if (state != "without a reset") recorder.Reset(1);
    if (state == "paused") recorder.session->set_pause(true);
    if (state != "never started") recorder.session->start();
    if (state == "rendering") {
      ASSERT_TRUE(recorder.WaitFor([](const auto& event) { return event.samples > 0; }));
    }
    // Hangs at the end of this scope if the session doesn't end.
  }
}

TEST(Session, SeveralRenderAtOnce) {
  std::vector<std::unique_ptr<Recorder>> recorders;
  // A recorder can't be moved because of its mutex, so the vector holds pointers. All four are
  // started before the first wait, so that they overlap.
  for (int i = 0; i < 4; ++i) {
    recorders.push_back(std::make_unique<Recorder>());
    recorders.back()->Reset(1);
    recorders.back()->session->start();
  }
  for (const auto& recorder : recorders) EXPECT_TRUE(recorder->WaitForEnd(1));
}

TEST(Session, TakesOverEditsAtTheNextReset) {
  TestScene test(1, 1);
  ccl::Shader* red = test.AddGlow([](auto& graph) { return Constant(graph, {1, 0, 0}); });
  ccl::Shader* green = test.AddGlow([](auto& graph) { return Constant(graph, {0, 1, 0}); });
  ccl::Shader* blue = test.AddGlow([](auto& graph) { return Constant(graph, {0, 0, 1}); });
  ccl::Mesh* wall = test.AddWall(red);
  // The only object so far is the one that AddWall made for the mesh.
  ccl::Object* object = test.scene().objects.front();
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{1, 0, 0}));

  // Triangles without a shader take the object's, then the default surface, which is dark here.
  wall->set("shader", ccl::array<int>{-1, -1});
  object->set("shader", green);
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 1, 0}));
  object->set("shader", nullptr);
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 0, 0}));

  // So do those with the default surface.
  wall->set("shader", ccl::array<int>{0, 0});
  wall->set("used_shaders", ccl::array<ccl::Shader*>{test.scene().default_surface});
  object->set("shader", green);
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 1, 0}));

  // The object still has its green shader, but a shader of the mesh other than the default surface
  // comes first.
  wall->set("used_shaders", ccl::array<ccl::Shader*>{blue});
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 0, 1}));

  // 2047 without its lowest bit, the one for what the camera sees: the wall vanishes from the
  // picture.
  object->set("visibility", 2046);
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 0, 0}));

  // A mesh that is gone isn't missed by its object.
  object->set("visibility", 2047);
  test.scene().delete_node(wall);
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 0, 0}));

  test.AddWall(green);
  // Removes the object whose mesh is gone. The new wall has an object of its own and must still be
  // there.
  test.scene().delete_nodes(std::set<ccl::Object*>{object}, &test.scene());
  EXPECT_EQ(test.Render(1).Color(0, 0), (float3{0, 1, 0}));
}

}  // namespace
