/*
 * Builds the table of node types that decide how a scene is rendered: the Render node, the render
 * methods, the fake GI modes and the denoisers. Entries refer to each other by type: a socket
 * names the InputTypeId it takes, and a node fits when its output is that same type. By default
 * Render leads to Global Illumination through its Render Method socket, and that method leads to
 * Intel Open Image Denoise through its AI Denoiser socket. Render methods get their inputs from
 * MethodInputs, which merges a method's own rows into a common list. Rows needed by several
 * entries are made once and copied into each.
 */
#include "node-types/NodeTypes.h"
#include "node-types/Rows.h"

namespace scenegraph {

namespace {

// The inputs of a render method: its own between those that all of them have.
std::vector<InputInfo> MethodInputs(const std::vector<InputInfo>& own = {}) {
  using enum InputId;
  // The rows are InputRow values stored as plain InputInfo. InputRow adds methods but no fields,
  // so the conversion drops nothing. A Choice names its default by text, not by index, and each
  // default here is spelled exactly like one of its choices: "4x4" is the third of four. The range
  // of an Int2 holds for each component, so the default resolution passes because 1000 and 400
  // both lie between 1 and 4000. The order matters too, since the insertion below counts on the
  // engine being first. A row added here shows up in all render methods.
  std::vector<InputInfo> inputs = {
      Choice(kEngine, "Engine", "CPU", {"GPU", "CPU"}, "Selects the render engine used for ray tracing."),
      Int2(kResolution, "Resolution", {1000, 400}, {1, 4000}, "Film resolution in pixels."),
      Int(kSamplesPerPixel, "Samples per Pixel", 1000, {1, 10000}, "Maximum samples calculated per pixel."),
      Choice(kSubSample, "Sub Sample", "4x4", {"No Sub-Sampling", "2x2", "4x4", "8x8"},
             "Sub-sampling renders the image at a smaller resolution, grouping pixels in squares. Sub-sampling makes "
             "updating complex scenes or large resolutions more interactive. Sub-sampling only applies to the first "
             "frame of the image."),
      Choice(kRayPacketSize, "Ray Packet Size", "8", {"1", "4", "8", "16"},
             "Ray packet size determines the number of camera rays we bundle for tracing to achieve better efficiency, "
             "and faster render speeds."),
      Socket(kAiDenoiser, "AI Denoiser", InputTypeId::kDenoiser, NodeTypeId::kIntelOpenImageDenoise,
             "The AI denoising method is applied to the rendered image. Denoising can significantly reduce the noise "
             "in rendering, reducing the render times."),
  };
  // A method's own rows go in after the engine and before the resolution. For Global Illumination,
  // own holds Max Depth and Highlight Clamp, so the result has eight rows: Engine, Max Depth,
  // Highlight Clamp, Resolution, Samples per Pixel, Sub Sample, Ray Packet Size, AI Denoiser. With
  // the default empty list nothing is inserted and the six common rows remain, as for Albedo. The
  // position begin() + 1 is valid because the list above is never empty. The inserted range must
  // not come from the vector being changed, which holds here because own is a separate vector.
  inputs.insert(inputs.begin() + 1, own.begin(), own.end());
  return inputs;
}

}  // namespace

// Each call builds a new table, together with new constraint objects for its rows, so a caller may
// change its result without affecting a later call. The shared rows are declared before the table
// because the entries copy them by name. They are const, so one entry cannot alter the row that
// another receives. A change to such a row therefore reaches each entry that lists it, while a row
// written inside an entry belongs to that entry alone.
std::vector<NodeInfo> MakeRenderNodeInfos() {
  using enum InputId;
  // Goes to the methods that show a direction as a color: both kinds of shading normals, geometric
  // normals, dP/dU and dP/dV. Their components can be negative, which is why the switch starts as
  // true. World Coordinates can also yield negative values but does not take this row: positions
  // are not confined to [-1, 1], and its description points to EXR output instead.
  const InputInfo rgb_remap = Switch(kRgbRemap, "RGB Remap", true,
                                     "Remaps the (X, Y, Z) values from the range [-1, 1] to the range [0, 1]. With "
                                     "this remapping, even negative values can be visualized as RGB colors.");
  // Shared by the Ambient Occlusion render method and the Ambient Occlusion Fake GI mode, so both
  // start at 10 and accept the same distances. The lower bound is 0.001 rather than 0, which keeps
  // a distance of zero out of the range. The method passes the row through MethodInputs, while the
  // fake GI mode lists it directly, because a mode has no engine, resolution or denoiser of its
  // own.
  const InputInfo ao_distance =
      Float(kAoDistance, "AO Distance", 10, {0.001f, 10000},
            "The ambient occlusion distance. A higher distance leads to more darkening in creases.");
  // Shared by the two global illumination methods, the approximate and the path traced one. The
  // range has to include 0, because that value turns clamping off instead of clamping everything
  // to black. With the default threshold of 10 a light value of 25 exceeds it and is clamped, a
  // value of 7 is left as it is, and a threshold of 0 leaves both alone.
  const InputInfo highlight_clamp = Float(
      kHighlightClamp, "Highlight Clamp", 10, {0, 1e9f},
      "Clamps the calculated light when the value exceeds the configured clamp threshold. This reduces bright pixels "
      "(fireflies) at the cost of introducing bias in the final result. Setting this value to 0 disables clamping.");

  // Designated initializers must follow the order in which NodeInfo declares its fields, and a
  // field left out keeps its default. No Fake GI and Disable Denoise leave out their inputs: they
  // exist so that a socket can be set to "off" by choosing a node. Geometry and Light on the
  // Render node have no default node, unlike its other sockets. Max Depth is written out twice
  // because the descriptions differ, so a new limit must be entered in both places. Hidden()
  // returns a reference to the temporary row, which is copied into the list before that temporary
  // ends.
  return {
      {
          .type = NodeTypeId::kRender,
          .name = "Render",
          .description = "Render settings for the scene.",
          .output = InputTypeId::kRender,
          .inputs =
              {
                  Socket(kCamera, "Camera", InputTypeId::kCamera, NodeTypeId::kPerspectiveCamera, "Camera settings."),
                  Socket(kEnvironment, "Environment", InputTypeId::kEnvironment, NodeTypeId::kTextureEnvironment,
                         "Environment settings."),
                  Socket(kRenderMethod, "Render Method", InputTypeId::kRenderMethod, NodeTypeId::kGlobalIllumination,
                         "Render method settings."),
                  Socket(kGeometry, "Geometry", InputTypeId::kGeometry, std::nullopt, "Scene geometry."),
                  Socket(kLight, "Light", InputTypeId::kLight, std::nullopt, "Scene lighting."),
                  Socket(kTonemapping, "Tonemapping", InputTypeId::kTonemapping, NodeTypeId::kTonemapping,
                         "Tone mapping of the rendered image."),
              },
      },
      {
          .type = NodeTypeId::kAlbedo,
          .name = "Albedo",
          .description = "The albedo render method calculates an approximate color for each surface, independent of "
                         "illumination or viewing angle.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs(),
      },
      {
          .type = NodeTypeId::kAlpha,
          .name = "Alpha",
          .description = "Renders the transparency of objects in the model. White pixels are opaque, and black pixels "
                         "are transparent, showing the background.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs(),
      },
      {
          .type = NodeTypeId::kAmbientOcclusion,
          .name = "Ambient Occlusion",
          .description = "Renders the scene using ambient occlusion (AO).",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({ao_distance}),
      },
      {
          .type = NodeTypeId::kApproxGlobalIllumination,
          .name = "Approx Global Illumination",
          .description = "Renders direct light and reflected and transmitted light from glass materials. Global "
                         "illumination is approximated. This method is not physically correct but can generate quickly "
                         "generate good looking visuals.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({
              Int(kMaxDepth, "Max Depth", 5, {1, 16}, "Maximum depth for reflection and refraction rays."),
              Socket(kFakeGi, "Fake GI", InputTypeId::kFakeGiMode, NodeTypeId::kNoFakeGi,
                     "The method we use to fake global illumination."),
              Choice(kLightSampleStrategy, "Light Sample Strategy", "One", {"One", "All"},
                     "The strategy used for sampling lights. All will sample all lights uniformly and averages their "
                     "contributions. One will randomly choose a single light.")
                  .Hidden(),
              highlight_clamp,
          }),
      },
      {
          .type = NodeTypeId::kGeometricNormals,
          .name = "Geometric Normals",
          .description = "Renders geometrics normals. Geometric normals are defined by surface geometry, they are also "
                         "known as facet normals. The x, y, and z components of the normal are mapped to the RGB "
                         "components of the image. Values are remapped to the range [0, 1]",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({rgb_remap}),
      },
      {
          .type = NodeTypeId::kGlobalIllumination,
          .name = "Global Illumination",
          .description = "Renders global illumination via brute-force path tracing. This kernel renders physically "
                         "accurate images at the cost of slower render speed.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({
              Int(kMaxDepth, "Max Depth", 5, {1, 16}, "Maximum path tracing depth."),
              highlight_clamp,
          }),
      },
      {
          .type = NodeTypeId::kShadingDpdu,
          .name = "Shading dPdU",
          .description = "Renders the shading dP/dU vector, a world space vector that points to the direction of "
                         "increasing texture u-coordinate at the surface point.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({rgb_remap}),
      },
      {
          .type = NodeTypeId::kShadingDpdv,
          .name = "Shading dPdV",
          .description = "Renders the shading dP/dV vector, a world space vector that points to the direction of "
                         "increasing texture v-coordinate at the surface point.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({rgb_remap}),
      },
      {
          .type = NodeTypeId::kShadingIncidence,
          .name = "Shading Incidence",
          .description = "Renders a grayscale image that visualizes the surface normal's orientation relative to the "
                         "incoming camera ray.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs(),
      },
      {
          .type = NodeTypeId::kShadingNormals,
          .name = "Shading Normals",
          .description =
              "Renders shading normals with optional bump or normal maps applied. Shading normals are defined by "
              "interpolating user-defined per-vertex normals. The x, y, and z components of the normal are mapped to "
              "the RGB components of the image. Values are remapped to the range [0, 1]",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({rgb_remap}),
      },
      {
          .type = NodeTypeId::kShadingNormalsWithoutBump,
          .name = "Shading Normals Without Bump",
          .description = "Renders shading normals without bump or normal maps applied. Shading normals are defined by "
                         "interpolating user-defined per-vertex normals. The x, y and z, components of the normal are "
                         "mapped to the RGB components of the image. Values are remapped to the range [0, 1]",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs({rgb_remap}),
      },
      {
          .type = NodeTypeId::kTextureCoordinates,
          .name = "Texture Coordinates",
          .description = "Renders the texture coordinates in screen space. We use the red channel for the u coordinate "
                         "and the green channel for the v coordinate. The blue channel is set to 0.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs(),
      },
      {
          .type = NodeTypeId::kWorldCoordinates,
          .name = "World Coordinates",
          .description = "Renders the world XYZ-position of each surface in the RGB channels. The XYZ-values can be "
                         "negative so EXR needs to be used to save these images.",
          .output = InputTypeId::kRenderMethod,
          .inputs = MethodInputs(),
      },
      {
          .type = NodeTypeId::kAmbientOcclusionFakeGi,
          .name = "Ambient Occlusion Fake GI",
          .description = "Fakes GI via ambient occlusion (AO).",
          .output = InputTypeId::kFakeGiMode,
          .inputs =
              {
                  ao_distance,
                  Float(kAoStrength, "AO Strength", 0.1f, {0.001f, 1},
                        "Strength multiplier for the ambient occlusion effect."),
              },
      },
      {
          .type = NodeTypeId::kEnvironmentLightFakeGi,
          .name = "Environment Light Fake GI",
          .description = "Fakes GI by using the environment light.",
          .output = InputTypeId::kFakeGiMode,
          .inputs = {Float(kEnvironmentStrength, "Environment Strength", 0.5f, {0.001f, 10},
                           "Strength multiplier for the environment light.")},
      },
      {
          .type = NodeTypeId::kNoFakeGi,
          .name = "No Fake GI",
          .description = "No fake GI approximation.",
          .output = InputTypeId::kFakeGiMode,
      },
      {
          .type = NodeTypeId::kDisableDenoise,
          .name = "Disable Denoise",
          .description = "No AI denoising is applied to the rendered image.",
          .output = InputTypeId::kDenoiser,
      },
      {
          .type = NodeTypeId::kIntelOpenImageDenoise,
          .name = "Intel Open Image Denoise",
          .description = "Use the Intel Open Image Denoiser, which works with your CPU or GPU. The denoiser will "
                         "select the most suited device.",
          .output = InputTypeId::kDenoiser,
          .inputs =
              {
                  Int(kDenoiseThreshold, "Denoise Threshold", 8, {1, 1024},
                      "The minimum samples per pixel before we apply AI denoising. A higher value will result in "
                      "better interactivity at the cost of more initial render noise."),
                  Switch(kHighQuality, "High Quality", false,
                         "Denoises with the highest quality algorithm. The highest quality means higher processing "
                         "times at the cost of interactivity."),
              },
      },
  };
}

}  // namespace scenegraph
