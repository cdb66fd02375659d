// The sockets of every scene node.

#include "scene/scene.h"
#include "scene/shader_graph.h"

namespace ccl {

// The table is a local static: it is built on the first call, only once even if threads race for
// it, and the reference stays good until the program ends. Member takes a pointer to a member and
// not to an object, so one table serves all cameras. The four names with a dot belong to members
// spelled with an underscore.
const NodeType& Camera::node_type() {
  static const NodeType type{"camera",
                             {{"matrix", "", Member(&Camera::matrix)},
                              {"camera_type", "", Member(&Camera::camera_type)},
                              {"panorama_type", "", Member(&Camera::panorama_type)},
                              {"fov", "", Member(&Camera::fov)},
                              {"nearclip", "", Member(&Camera::nearclip)},
                              {"aperturesize", "", Member(&Camera::aperturesize)},
                              {"focaldistance", "", Member(&Camera::focaldistance)},
                              {"full_width", "", Member(&Camera::full_width)},
                              {"full_height", "", Member(&Camera::full_height)},
                              {"viewplane.left", "", Member(&Camera::viewplane_left)},
                              {"viewplane.right", "", Member(&Camera::viewplane_right)},
                              {"viewplane.bottom", "", Member(&Camera::viewplane_bottom)},
                              {"viewplane.top", "", Member(&Camera::viewplane_top)}},
                             {}};
  return type;
}

// The numbers of display_pass are those of PassType, such as 1 for kCombined or 34 for kNormal, so
// the enum can't be renumbered on its own.
const NodeType& Film::node_type() {
  static const NodeType type{"film",
                             {{"filter_type", "", Member(&Film::filter_type)},
                              {"filter_width", "", Member(&Film::filter_width)},
                              {"display_pass", "", Member(&Film::display_pass)}},
                             {}};
  return type;
}

// The socket called type is kept in the member pass_type, so a search for one name misses the
// other.
const NodeType& Pass::node_type() {
  static const NodeType type{"pass", {{"type", "", Member(&Pass::pass_type)}, {"name", "", Member(&Pass::name)}}, {}};
  return type;
}

// Which shader is set and whether it is to be used are separate sockets, so changing one leaves
// the other as it was.
const NodeType& Background::node_type() {
  static const NodeType type{"background",
                             {{"transparent", "", Member(&Background::transparent)},
                              {"use_shader", "", Member(&Background::use_shader)},
                              {"shader", "", Member(&Background::shader)}},
                             {}};
  return type;
}

// Some names differ from those in IntegratorData: transparent_max_bounce is max_transparent_bounce
// there, and sample_clamp_direct is clamp_direct. The sockets for caustics, adaptive sampling and
// denoising have no field of their own there.
const NodeType& Integrator::node_type() {
  static const NodeType type{"integrator",
                             {{"max_bounce", "", Member(&Integrator::max_bounce)},
                              {"max_diffuse_bounce", "", Member(&Integrator::max_diffuse_bounce)},
                              {"max_glossy_bounce", "", Member(&Integrator::max_glossy_bounce)},
                              {"max_transmission_bounce", "", Member(&Integrator::max_transmission_bounce)},
                              {"transparent_max_bounce", "", Member(&Integrator::transparent_max_bounce)},
                              {"ao_distance", "", Member(&Integrator::ao_distance)},
                              {"sample_clamp_direct", "", Member(&Integrator::sample_clamp_direct)},
                              {"sample_clamp_indirect", "", Member(&Integrator::sample_clamp_indirect)},
                              {"filter_glossy", "", Member(&Integrator::filter_glossy)},
                              {"caustics_reflective", "", Member(&Integrator::caustics_reflective)},
                              {"caustics_refractive", "", Member(&Integrator::caustics_refractive)},
                              {"use_adaptive_sampling", "", Member(&Integrator::use_adaptive_sampling)},
                              {"use_denoise", "", Member(&Integrator::use_denoise)},
                              {"denoiser_type", "", Member(&Integrator::denoiser_type)}},
                             {}};
  return type;
}

// No transform is among these sockets, though LightData has one, so a light's place can't be set
// through this table. The shader goes in used_shaders, while LightData holds a single index, and
// sizeu and sizev are size_u and size_v there.
const NodeType& Light::node_type() {
  static const NodeType type{"light",
                             {{"light_type", "", Member(&Light::light_type)},
                              {"strength", "", Member(&Light::strength)},
                              {"size", "", Member(&Light::size)},
                              {"angle", "", Member(&Light::angle)},
                              {"spread", "", Member(&Light::spread)},
                              {"sizeu", "", Member(&Light::sizeu)},
                              {"sizev", "", Member(&Light::sizev)},
                              {"normalize", "", Member(&Light::normalize)},
                              {"ellipse", "", Member(&Light::ellipse)},
                              {"spot_angle", "", Member(&Light::spot_angle)},
                              {"spot_smooth", "", Member(&Light::spot_smooth)},
                              {"use_mis", "", Member(&Light::use_mis)},
                              {"is_enabled", "", Member(&Light::is_enabled)},
                              {"used_shaders", "", Member(&Light::used_shaders)}},
                             {}};
  return type;
}

// The transform belongs to the object and not to the geometry it refers to, so several objects can
// show one mesh in different places. The shader here is separate from the mesh's own used_shaders.
const NodeType& Object::node_type() {
  static const NodeType type{"object",
                             {{"tfm", "", Member(&Object::tfm)},
                              {"geometry", "", Member(&Object::geometry)},
                              {"shader", "", Member(&Object::shader)},
                              {"shader_scale_u", "", Member(&Object::shader_scale_u)},
                              {"shader_scale_v", "", Member(&Object::shader_scale_v)},
                              {"visibility", "", Member(&Object::visibility)}},
                             {}};
  return type;
}

// Vertex positions have no entry, so they can't be reached through this table. The socket N is
// kept in the member normal. In MeshData, shader holds an index per triangle into the mesh's list
// of used shaders, not into the scene's, so the two sockets belong together.
const NodeType& Mesh::node_type() {
  static const NodeType type{"mesh",
                             {{"triangles", "", Member(&Mesh::triangles)},
                              {"shader", "", Member(&Mesh::shader)},
                              {"smooth", "", Member(&Mesh::smooth)},
                              {"used_shaders", "", Member(&Mesh::used_shaders)},
                              {"N", "", Member(&Mesh::normal)},
                              {"uv", "", Member(&Mesh::uv)},
                              {"tangent", "", Member(&Mesh::tangent)},
                              {"tangent_sign", "", Member(&Mesh::tangent_sign)}},
                             {}};
  return type;
}

// Both lists are empty: this table offers no sockets for a shader, only the name of its type.
const NodeType& Shader::node_type() {
  static const NodeType type{"shader", {}, {}};
  return type;
}

}  // namespace ccl
