// The post-processing chain as the application runs it, fed with frames of the test's own.
#pragma once

#include <Imath/half.h>
#include <gmock/gmock.h>

#include <memory>
#include <vector>

#include "cgmath/Color.h"
#include "cgmath/Tuple.h"
#include "graphics/HiddenDevice.h"
#include "graphics/sokol/Readback.h"
#include "imaging/Image.h"
#include "postprocessing/AutoExposureSystem.h"
#include "postprocessing/BloomAndGlareSystem.h"
#include "postprocessing/PathTraceResultUploadSystem.h"
#include "postprocessing/ToneMapSystem.h"
#include "world/World.h"
#include "world/rendering/PostProcessingResults.h"

namespace postprocessing {

using Pixel = cgmath::Tuple4<unsigned char>;
using HalfImage = imaging::Image<unsigned short>;

struct Light {
  float r = 0, g = 0, b = 0, a = 1;
};

// The bottom row first.
inline std::shared_ptr<const HalfImage> MakeFrame(cgmath::Size<int> size, const std::vector<Light>& pixels) {
  auto bytes = std::make_shared<std::vector<std::uint8_t>>(pixels.size() * 8);
  auto* half = reinterpret_cast<unsigned short*>(bytes->data());
  for (const Light& pixel : pixels) {
    for (const float channel : {pixel.r, pixel.g, pixel.b, pixel.a}) *half++ = Imath::half(channel).bits();
  }
  return std::make_shared<HalfImage>(bytes, size, static_cast<std::size_t>(size.width) * 8,
                                     imaging::PixelFormat::Channels::kRGBA);
}

class Chain : public testing::Test {
 protected:
  Chain() {
    for (ISystem* system : systems_) system->OnInit(world_);
  }
  ~Chain() override {
    for (ISystem* system : systems_) system->OnDestroy(world_);
  }

  // Publishes a new frame of a running render.
  void Publish(std::shared_ptr<const HalfImage> frame) {
    const cgmath::Size<int> size = frame ? frame->GetSize() : cgmath::Size<int>();
    world_.ctx().insert_or_assign(
        world::DenoiseOutput{.image = std::move(frame), .stats = {.samples = ++samples_}, .size = size});
  }
  void Publish(cgmath::Size<int> size, const std::vector<Light>& pixels) { Publish(MakeFrame(size, pixels)); }

  // Everything that a frame of the application does, the end of the changes it has shown included.
  void RunFrame() {
    for (ISystem* system : systems_) system->OnUpdate(world_);
    graphics::sokol::FinishReadbacks();
    world_.clear<world::Dirty>();
  }

  // The tone-mapped picture after one more frame, the bottom row first.
  std::vector<Pixel> Show() {
    RunFrame();
    const world::ResultTexture& output = world_.ctx().get<world::ToneMappedResult>().output;
    const auto readback =
        graphics::sokol::RequestImageReadback({output.texture, output.size.width, output.size.height});
    graphics::sokol::FinishReadbacks();
    return readback->pixels;
  }
  std::vector<Pixel> Show(cgmath::Size<int> size, const std::vector<Light>& pixels) {
    Publish(size, pixels);
    return Show();
  }

  // Settings as an editor changes them.
  template <class Settings>
  void Set(const Settings& settings) {
    const auto view = world_.view<Settings>();
    const world::Entity entity = view.empty() ? world_.CreateEntity("") : world_.GetEntity(view.front());
    entity.EmplaceOrReplace<Settings>(settings);
    entity.MarkDirty();
  }

  graphics::HiddenDevice device_;
  world::World world_;

 private:
  PathTraceResultUploadSystem upload_;
  AutoExposureSystem auto_exposure_;
  BloomAndGlareSystem bloom_and_glare_;
  ToneMapSystem tone_map_;
  std::array<ISystem*, 4> systems_{&upload_, &auto_exposure_, &bloom_and_glare_, &tone_map_};
  std::uint64_t samples_ = 0;
};

}  // namespace postprocessing
