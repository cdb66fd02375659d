/*
 * Imports PLY files, binary ones from the small seed and others written out as text, and checks
 * the mesh that comes out. Load writes the content to the fixture's folder and reads it into its
 * world, from which the tests take the newest mesh. The importer turns the axes, so positions in
 * the mesh aren't those of the file: the file's z ends up on negative y.
 */
#include <gmock/gmock.h>

#include "SceneValues.h"
#include "SmallScenes.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "world/images/ImageData.h"
#include "world/materials/Material.h"
#include "world/scene/Mesh.h"

namespace importer {
namespace {

class PlyImport : public testing::Test {
 protected:
  bool Load(std::string_view content) {
    const std::string path = folder_.Write("a.ply", content);
    return CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world_);
  }

  TemporaryFolder folder_;
  world::World world_;
};

TEST_F(PlyImport, BringsTheTextureAndWhereItLiesOnEachFace) {
  ASSERT_TRUE(Load(MakeSmallPly()));

  const auto& mesh = *GetNewest<world::Mesh>(world_).mesh;
  ASSERT_EQ(mesh.texture_coord.size(), 3u);
  for (std::size_t i = 0; i < 3; ++i) {
    // Compares a corner with its own position, so the test doesn't depend on the order in which
    // the corners are stored.
    EXPECT_EQ(mesh.texture_coord[i].x, mesh.vertex[i].x);
    EXPECT_EQ(mesh.texture_coord[i].y, 1 - mesh.vertex[i].z) << "images hold their bottom row first";
  }
  const util::UUID color = GetNewest<world::Material>(world_).color_id;
  ASSERT_TRUE(FindTexture<world::ImageTexture>(world_, color));
  EXPECT_EQ(GetNewest<world::ImageData>(world_).GetCacheKey(), util::Path(folder_ / "wood grain.png"));
}

TEST_F(PlyImport, FillsFacesWithAnInwardCorner) {
  ASSERT_TRUE(
      Load("ply\nformat ascii 1.0\nelement vertex 5\nproperty float x\nproperty float y\nproperty float z\n"
           "element face 1\nproperty list uchar int vertex_indices\nend_header\n"
           "0 0 0\n2 0 0\n2 2 0\n1 0.5 0\n0 2 0\n5 0 1 2 3 4\n"));

  // Sums the areas without a sign, so triangles that overlap or reach outside count too much. The
  // outline covers 2.5, but a plain fan from the first corner would give 2 + 0.5 + 1 = 3.5.
  float area = 0;
  const auto& mesh = *GetNewest<world::Mesh>(world_).mesh;
  for (const auto& triangle : mesh.index) {
    const cgmath::Point3f& corner = mesh.vertex[triangle.x];
    area += Length(Cross(mesh.vertex[triangle.y] - corner, mesh.vertex[triangle.z] - corner)) / 2;
  }
  EXPECT_FLOAT_EQ(area, 2.5f);
}

TEST_F(PlyImport, TellsHeaderAndDataApartWhereLinesEndInReturns) {
  std::string ply = MakeSmallPly();
  // Points just past the header: "end_header" and its line end take 11 characters. The replacement
  // stops there, as a byte of the data may happen to equal a line end.
  const std::size_t data = ply.find("end_header\n") + 11;
  std::replace(ply.begin(), ply.begin() + static_cast<std::ptrdiff_t>(data), '\n', '\r');
  // The header now ends in a return, followed by a data byte that looks like a newline. A reader
  // that takes the pair for one line end would lose that byte and read all values shifted.
  ply[data] = '\n';  // next to nothing, as a coordinate

  ASSERT_TRUE(Load(ply));
  EXPECT_NEAR(GetNewest<world::Mesh>(world_).mesh->vertex[0].x, 0, 1e-6f);
}

TEST_F(PlyImport, ReadsStripsOfTrianglesBesideFaces) {
  ASSERT_TRUE(
      Load("ply\nformat ascii 1.0\nelement vertex 4\nproperty float x\nproperty float y\nproperty float z\n"
           "element face 1\nproperty list uchar int vertex_indices\nproperty list uchar float texcoord\n"
           "element tristrips 1\nproperty list int int vertex_indices\nend_header\n"
           "0 0 0\n1 0 0\n0 1 0\n1 1 0\n3 0 1 2 6 0 0 1 0 0 1\n8 0 1 2 3 -1 1 3 2\n"));

  const auto& mesh = *GetNewest<world::Mesh>(world_).mesh;
  // The face has texture coordinates and the strips have none, so their corners need a filler to
  // keep the two lists the same length.
  EXPECT_EQ(mesh.texture_coord.size(), mesh.vertex.size());
  // One triangle comes from the face and three from the strips: 0 1 2 3 gives two, -1 ends that
  // strip, and 1 3 2 gives one more.
  ASSERT_EQ(mesh.index.size(), 4u);
  // Every second triangle of a strip runs the other way round. Taken as it stands, 1 2 3 would
  // face backwards, so two of its corners have to be swapped.
  for (const auto& [a, b, c] : mesh.index) {
    const cgmath::Vector3f front = Cross(mesh.vertex[b] - mesh.vertex[a], mesh.vertex[c] - mesh.vertex[a]);
    EXPECT_EQ(front.y, -1) << "the file's z";
  }
}

}  // namespace
}  // namespace importer
