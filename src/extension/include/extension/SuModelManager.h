#pragma once

#include <memory>
#include <string>

#include "extension/Values.h"

namespace api {

// All that the extension's scripts can ask of the renderer; Ruby knows each method by its name in snake case. An
// `unsigned long` is a Ruby object, an `int` the id of an entity. The observers read the host's model and send what
// they find as messages. While no renderer runs, nothing is sent and nothing is kept for later.
class SuModelManager {
 public:
  SuModelManager(std::string host_name, std::string host_version, std::string install_dir);
  ~SuModelManager();

  // A second start replaces the first renderer.
  void StartPlugin();
  void StopPlugin();
  void LoadNewModel(const std::string& path);
  void LoadNewModelWithSerializedData(const std::string& path, const std::string& document);
  // The scene document to store with the model, or an empty text. Runs frames until all that was sent is in it. It is
  // the one that came with the model as long as no renderer has read that.
  std::string Serialize() const;

  void OnActivePathChanged(Affine3d edit_transform);
  // Eye and target are in metres, the orthographic height is in inches.
  void UpdateView(const Point3d& eye, const Point3d& target, const Vector3d& up, float fov_degrees, bool fov_is_height,
                  float viewport_width, float viewport_height, bool perspective, bool two_point, float ortho_height,
                  float scale_2d);
  void MatchViewport();

  void OnMaterialAdd(unsigned long material);
  void OnMaterialChange(unsigned long material);
  void OnMaterialRefChanged(int id);
  void OnMaterialRemove(int id);
  void SelectMaterial(unsigned long material);

  void SetShadowsEnabled(bool enabled);
  bool AreShadowsEnabled() const;
  void OnShadowInfoChanged();

  void OnComponentDefinitionAdded(unsigned long definition);
  void OnComponentDefinitionPropertiesChanged(unsigned long definition);
  void OnComponentDefinitionRemoved(int id);
  void EntitiesOnElementAdded(unsigned long entity);
  void EntitiesOnElementModified(unsigned long entity, int active_tool_id);
  // `parent` is the definition that lost the element, or nil for the model.
  void EntitiesOnElementRemoved(unsigned long parent, int id);

  void OnCurrentLayerChanged(unsigned long layers, unsigned long layer);
  void OnLayerAdded(unsigned long layers, unsigned long layer);
  void OnLayerChanged(unsigned long layers, unsigned long layer);
  void OnLayerRemoved(unsigned long layers, int id);
  void OnParentFolderChanged(unsigned long layer);
  void OnRemoveAllLayers(unsigned long layers);
  void OnLayerFolderAdded(unsigned long folders, unsigned long folder);
  void OnLayerFolderChanged(unsigned long folders, unsigned long folder);
  void OnLayerFolderRemoved(unsigned long folders, int id);

  // One light's instance, or an array of them.
  void SelectLights(unsigned long lights);
  void ClearLightSelection();
  void OnSelectionChanged(unsigned long entities);
  void ScatterOnEntities(unsigned long entities);
  void AddScatterObjects(unsigned long entities);
  // Two arrays with an element for each copy of the definition; a material may be nil.
  void OnSkatterCompositionUpdated(const std::string& composition, unsigned long definition,
                                   unsigned long transformations, unsigned long materials);

  void OnEnvironmentAdded(unsigned long environment);
  void OnEnvironmentChanged(unsigned long environment);
  // Nil for none.
  void OnEnvironmentSetCurrent(unsigned long environment);
  void OnEnvironmentRemoved(int id);
  void SetEnvironmentTracking(bool enabled);
  void SetNishitaSunTracking(bool enabled);

  // Times are seconds; a negative one stands for the model's.
  void OnPageAdded(unsigned long page, double delay_time, double transition_time);
  void OnPageChanged(unsigned long page, double delay_time, double transition_time);
  void OnPageRemoved(int id);
  void OnFrameChanged(unsigned long from_page, unsigned long to_page, double percent_done, double delay_time,
                      double transition_time);
  void OnModelOptionsChanged();

  bool IsRenderWindowVisible() const;
  CameraConfig GetCameraConfig() const;
  // 0 while no renderer runs.
  int GetScatterPreviewVersion() const;
  std::string GetScatterPreview() const;
  // What the renderer wants changed in the host, as JSON; each request comes once. An empty error says it was done.
  std::string TakeLightRequests() const;
  void OnLightRequestDone(long long request_id, long long persistent_id, const std::string& error);
  std::string TakeCameraRequests() const;
  void OnCameraRequestDone(long long request_id, const std::string& error);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace api
