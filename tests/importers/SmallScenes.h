/*
 * Holds tiny scenes as text or bytes, so that importers can be tried without files from elsewhere.
 * The plain scenes are one triangle with corners (0, 0, 0), (1, 0, 0) and (0, 1, 0), and two
 * functions build variants with a picture inside or beside them. The two figures add a skin: the
 * first two corners follow Hip, and the third follows Arm, which stands 3 higher than when bound,
 * so (0, 1, 0) ends up at (0, 4, 0). The offset of the mesh's own node must not be added to that,
 * since the joints alone place a skinned mesh.
 */
#pragma once

#include <string>

// The same triangle in several formats.

inline constexpr const char* kSmallCollada =
    R"(<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
  <library_geometries><geometry id="g"><mesh>
    <source id="p"><float_array id="a" count="9">0 0 0 1 0 0 0 1 0</float_array>
      <technique_common><accessor source="#a" count="3" stride="3">
        <param name="X" type="float"/><param name="Y" type="float"/><param name="Z" type="float"/>
      </accessor></technique_common></source>
    <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
    <triangles count="1"><input semantic="VERTEX" source="#v" offset="0"/><p>0 1 2</p></triangles>
  </mesh></geometry></library_geometries>
  <library_visual_scenes><visual_scene id="scene"><node><instance_geometry url="#g"/></node></visual_scene>
  </library_visual_scenes>
  <scene><instance_visual_scene url="#scene"/></scene>
</COLLADA>)";

// With a picture inside, in base 64.
inline std::string MakeSmallFbx(const std::string& picture) {
  // FBX marks the last corner of a polygon by storing the complement of its index, so -3 stands
  // for 2. Each connection names the child first: the geometry belongs to the model, the model to
  // the root 0, and the video to the texture. The picture goes between quotes as it is, so it must
  // already be base 64.
  return R"(; FBX 7.4.0 project file
FBXHeaderExtension:  {
  FBXVersion: 7400
}
Objects:  {
  Geometry: 1, "Geometry::", "Mesh" {
    Vertices: *9 {
      a: 0,0,0,1,0,0,0,1,0
    }
    PolygonVertexIndex: *3 {
      a: 0,1,-3
    }
    GeometryVersion: 124
  }
  Model: 2, "Model::Wall", "Mesh" {
    Version: 232
  }
  Texture: 3, "Texture::", "" {
  }
  Video: 4, "Video::", "Clip" {
    Content: , ")" +
         picture + R"("
  }
}
Connections:  {
  C: "OO",1,2
  C: "OO",2,0
  C: "OO",4,3
}
)";
}

// With a texture, whose coordinates the corners of the face have.
inline std::string MakeSmallPly() {
  // The name of the texture contains a blank, so a reader has to take the rest of the line and not
  // just one word. The data starts right after the line break of end_header.
  std::string ply =
      "ply\nformat binary_little_endian 1.0\ncomment TextureFile wood grain.png\nelement vertex 3\nproperty float x\n"
      "property float y\nproperty float z\nelement face 1\nproperty list uchar int vertex_indices\n"
      "property list uchar float texcoord\nend_header\n";
  // Appends the values as they lie in memory. Their type sets the width in the file, so it must
  // match the header: float and int take 4 bytes, char takes 1. The header promises little endian,
  // which holds only on a machine of that order.
  const auto add = [&]<class Value>(std::initializer_list<Value> values) {
    ply.append(reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(Value));
  };
  // Three corners of x, y and z, 36 bytes in all.
  add({0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 0.f});
  // A list starts with its length in one byte, here the three indices that follow.
  add({'\3'});
  add({0, 1, 2});
  // Six numbers, as each of the three corners has a u and a v: (0, 0), (1, 0) and (0, 1).
  add({'\6'});
  add({0.f, 0.f, 1.f, 0.f, 0.f, 1.f});
  return ply;
}

// Two corners hang on one joint. The third hangs on another, which is 3 metres higher than when it was bound. The
// mesh's own node is elsewhere and has the name of a joint.
inline constexpr const char* kSmallFigure =
    R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0,1,2]}],
    "nodes":[{"name":"Arm","mesh":0,"skin":0,"translation":[5,0,0],"scale":[0.01,0.01,0.01]},{"name":"Hip"},
             {"name":"Arm","translation":[0,3,0]}],
    "skins":[{"joints":[1,2]}],
    "buffers":[{"byteLength":36,"uri":"data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"},
               {"byteLength":24,"uri":"data:application/octet-stream;base64,AAAAAAAAAAABAAAA/wAAAP8AAAD/AAAA"}],
    "bufferViews":[{"buffer":0,"byteLength":36},{"buffer":1,"byteLength":24}],
    "accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[0,0,0],"max":[1,1,0]},
                 {"bufferView":1,"componentType":5121,"count":3,"type":"VEC4"},
                 {"bufferView":1,"byteOffset":12,"componentType":5121,"normalized":true,"count":3,"type":"VEC4"}],
    "meshes":[{"primitives":[{"attributes":{"POSITION":0,"JOINTS_0":1,"WEIGHTS_0":2}}]}]})";

// The same figure. Its lists begin with a blank.
inline constexpr const char* kColladaFigure =
    R"(<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
  <library_geometries><geometry id="g"><mesh>
    <source id="p"><float_array id="a" count="9"> 0 0 0 1 0 0 0 1 0</float_array>
      <technique_common><accessor source="#a" count="3" stride="3">
        <param name="X" type="float"/><param name="Y" type="float"/><param name="Z" type="float"/>
      </accessor></technique_common></source>
    <vertices id="v"><input semantic="POSITION" source="#p"/></vertices>
    <triangles count="1"><input semantic="VERTEX" source="#v" offset="0"/><p> 0 1 2</p></triangles>
  </mesh></geometry></library_geometries>
  <library_controllers><controller id="c"><skin source="#g">
    <bind_shape_matrix> 1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1</bind_shape_matrix>
    <source id="j"><Name_array id="ja" count="2"> Hip Arm</Name_array>
      <technique_common><accessor source="#ja" count="2"><param type="name"/></accessor></technique_common></source>
    <source id="b"><float_array id="ba" count="32">
        1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1
        1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1</float_array>
      <technique_common><accessor source="#ba" count="2" stride="16"><param type="float4x4"/></accessor>
      </technique_common></source>
    <source id="w"><float_array id="wa" count="1"> 1</float_array>
      <technique_common><accessor source="#wa" count="1"><param type="float"/></accessor></technique_common></source>
    <joints><input semantic="JOINT" source="#j"/><input semantic="INV_BIND_MATRIX" source="#b"/></joints>
    <vertex_weights count="3">
      <input semantic="JOINT" source="#j" offset="0"/><input semantic="WEIGHT" source="#w" offset="1"/>
      <vcount> 1 1 1</vcount><v> 0 0 0 0 1 0</v></vertex_weights>
  </skin></controller></library_controllers>
  <library_visual_scenes><visual_scene id="scene">
    <node id="Hip" type="JOINT"/><node id="Arm" type="JOINT"><translate>0 3 0</translate></node>
    <node id="Figure"><translate>5 0 0</translate><instance_controller url="#c"/></node>
  </visual_scene></library_visual_scenes>
  <scene><instance_visual_scene url="#scene"/></scene>
</COLLADA>)";
