# What each observer logs and sends, with a renderer and without.
require "host_test"

class ObserversTest < Host::Test
  TRIANGLE = [[0, 0, 0], [10, 0, 0], [0, 10, 0]].freeze

  def setup
    @material = model.materials.add("Oak")
    @layer = model.layers.add("Walls")
    @folder = model.layers.add_folder("Inside")
    @definition = model.definitions.add("Chair")
    @face = @definition.entities.add_face(TRIANGLE)
    @instance = model.entities.add_instance(@definition, Geom::Transformation.new)
    @group = model.entities.add_group
    @page = model.pages.add("Entrance")
    @erased = model.entities.add_face(TRIANGLE).tap(&:erase!)
    start_small
  end

  # What a call writes at once. A message shows as its type.
  def lines_of(name, *arguments)
    Host::Log.take
    manager.send(name, *arguments)
    Host::Log.take.select(&:main_thread).map do |line|
      line.text[/Sending (\w+)Message/, 1] || line.to_s.sub(/ptr=0x\h+/, "ptr")
    end
  end

  # Each call with its lines. Those in an array of their own are written only while a renderer runs.
  def assert_calls(calls)
    calls.each { |call, lines| assert_equal lines.flatten, lines_of(*call), call.first }
    Host.stop
    calls.each { |call, lines| assert_equal lines.grep(String), lines_of(*call), "#{call.first}, stopped" }
  end

  def test_materials_tags_scenes_and_view
    material, layer, folder, page = [@material, @layer, @folder, @page].map(&:entityID)
    assert_calls(
      [:on_material_add, @material] => ["debug: OnMaterialAdd() entity-id=#{material} name=Oak", %w[AddMaterial]],
      [:on_material_change, @material] =>
        ["debug: OnMaterialChange() entity-id=#{material} name=Oak", %w[UpdateMaterial]],
      [:on_material_ref_changed, 7] => [],
      [:on_material_remove, 7] => [%w[DeleteMaterial]],
      [:select_material, @material] => [%w[SelectMaterial]],
      [:on_current_layer_changed, nil, @layer] =>
        ["debug: OnCurrentLayerChanged() entity-id=#{layer}", %w[ActiveLayerChanged]],
      [:on_layer_added, nil, @layer] => ["debug: OnLayerAdded() entity-id=#{layer}", %w[AddLayer]],
      [:on_layer_changed, nil, @layer] => ["debug: OnLayerChanged() entity-id=#{layer}", %w[UpdateLayer]],
      [:on_layer_removed, nil, 7] => ["debug: OnLayerRemoved() layer-id=7", %w[RemoveLayer]],
      [:on_parent_folder_changed, @layer] => [%w[UpdateLayer]],
      [:on_remove_all_layers, nil] => ["debug: OnRemoveAllLayers()", %w[RemoveAllLayers]],
      [:on_layer_folder_added, nil, @folder] => ["debug: OnLayerFolderAdded() entity-id=#{folder}", %w[AddLayerFolder]],
      [:on_layer_folder_changed, nil, @folder] => [%w[UpdateLayerFolder]],
      [:on_layer_folder_removed, nil, 7] => [%w[RemoveLayerFolder]],
      [:on_page_added, @page, 1, 2] => [["debug: OnPageAdded() entity-id=#{page} name=Entrance", "AddScene"]],
      [:on_page_changed, @page, 1, 2] => [["debug: OnPageChanged() entity-id=#{page} name=Entrance", "UpdateScene"]],
      [:on_page_removed, 7] => ["debug: OnPageRemoved() scene-id=7", %w[RemoveScene]],
      [:on_frame_changed, nil, @page, 0, 1, 2] => [%w[UpdateScene SetActiveScene]],
      [:on_frame_changed, @page, nil, 0, 1, 2] => [%w[SetActiveScene]],
      [:on_model_options_changed] => [%w[UpdatePageOptions]],
      [:set_shadows_enabled, true] => [%w[UpdateShadows]],
      [:on_shadow_info_changed] => [%w[UpdateShadows]],
      [:set_nishita_sun_tracking, true] => ["debug: SetNishitaSunTracking(true)", %w[SetNishitaSunTracking]],
      [:match_viewport] => [%w[MatchViewport]],
      [:on_active_path_changed, RAZE_Lumentide::Affine3d.new] =>
        ["warning: The edit transform has no inverse: what is edited now will be misplaced.", %w[UpdateEditTransform]],
      [:on_light_request_done, 1, 2, ""] => [%w[LightRequestDone]],
      [:on_camera_request_done, 1, ""] => [%w[CameraRequestDone]]
    )
  end

  def test_geometry_and_selection
    edge = @face.edges.first
    chair = @definition.entityID
    added = ->(type, entity) { "debug: EntitiesOnElementAdded() type=SURefType_#{type} id=#{entity.entityID} ptr" }
    modified = lambda do |type, entity|
      "debug: EntitiesOnElementModified() type=SURefType_#{type} id=#{entity.entityID} active_tool_id=21041"
    end
    assert_calls(
      [:on_component_definition_added, @definition] =>
        ["debug: OnComponentDefinitionAdded() entity-id=#{chair} name=Chair", %w[AddComponentDefinition AddFaces]],
      [:on_component_definition_properties_changed, @definition] =>
        ["debug: OnComponentDefinitionPropertiesChanged() entity-id=#{chair} name=Chair",
         %w[UpdateComponentDefinitionProperties]],
      [:on_component_definition_removed, 7] => ["debug: OnComponentDefinitionRemoved() entity-id=7", %w[RemoveEntity]],
      [:entities_on_element_added, @face] => [added["Face", @face], %w[AddFaces]],
      [:entities_on_element_added, @instance] => [added["ComponentInstance", @instance], %w[AddComponentInstance]],
      [:entities_on_element_added, @group] => [added["Group", @group], %w[AddGroup]],
      [:entities_on_element_added, edge] => [added["Edge", edge]],
      [:entities_on_element_modified, @face, 21_041] => [modified["Face", @face], %w[UpdateFaces]],
      [:entities_on_element_modified, @instance, 21_041] =>
        [modified["ComponentInstance", @instance], %w[UpdateComponentInstance]],
      [:entities_on_element_modified, @group, 21_041] => [modified["Group", @group], %w[UpdateGroup]],
      [:entities_on_element_modified, @material, 21_041] => [modified["Material", @material]],
      [:entities_on_element_modified, edge, 21_041] =>
        [modified["Edge", edge],
         ["debug: OnEdgeModified() edge-id=#{edge.entityID}, 1 connected faces", "UpdateFaces"]],
      [:entities_on_element_removed, nil, 7] =>
        [["debug: EntitiesOnElementRemoved() removing entity-id=7 from model.", "RemoveEntity"]],
      [:entities_on_element_removed, @definition, 7] =>
        [["debug: EntitiesOnElementRemoved() removing entity 7 from parent #{chair}", "RemoveEntity"]],
      [:select_lights, @instance] => [%w[SelectLights]],
      [:select_lights, []] => [],
      [:select_lights, [nil, @instance]] => ["error: SelectLights(): invalid entity reference.", %w[SelectLights]],
      [:clear_light_selection] => [%w[ClearLightSelection]],
      [:on_selection_changed, nil] => [%w[SelectionChanged]],
      [:scatter_on_entities, [@group, nil, @face]] => [%w[ScatterOnInstances]],
      [:add_scatter_objects, [@instance]] => [%w[AddScatterObjects]]
    )
  end

  # The host reports only the face that is pulled, while those around it grow.
  def test_push_pull_updates_the_neighbours
    top = model.entities.add_face([0, 0, 10], [0, 10, 10], [10, 0, 10])
    model.entities.add_face([0, 0, 10], [0, 10, 10], [0, 0, 0])
    top.edges
    { 21_041 => 2, 0 => 1 }.each do |tool, count|
      Host::Log.take
      manager.entities_on_element_modified(top, tool)
      update = Host.pump_until { Host::Log.take.map(&:text).grep(/^Update faces/).first }
      assert_equal "Update faces in the model, faces_count=#{count}.", update
    end
  end

  def test_what_is_no_live_entity_of_the_right_kind
    assert_calls([@erased, "text", @group.entities, @face].each_with_object({}) do |wrong, calls|
      calls.update(
        [:on_material_add, wrong] => [],
        [:select_material, wrong] => [],
        [:on_component_definition_added, wrong] => ["error: OnComponentDefinitionAdded() invalid-entity"],
        [:on_layer_added, nil, wrong] => ["error: OnLayerAdded() invalid-layer"],
        [:on_parent_folder_changed, wrong] => ["error: OnParentFolderChanged() invalid-layer"],
        [:on_layer_folder_changed, nil, wrong] => ["error: OnLayerFolderChanged() invalid-layer-folder"],
        [:on_page_added, wrong, 0, 0] => ["error: OnPageAdded() invalid-page"],
        [:on_frame_changed, nil, wrong, 0, 0, 0] => [["error: OnPageSelected() invalid-page", "SetActiveScene"]],
        [:select_lights, wrong] => ["error: SelectLights(): invalid entity reference."],
        [:entities_on_element_added, nil] => ["debug: EntitiesOnElementAdded() invalid-ref"],
        [:entities_on_element_modified, @erased, 0] => ["error: EntitiesOnElementModified() invalid-ref"],
        [:entities_on_element_removed, @erased, 7] => [["debug: EntitiesOnElementRemoved(): invalid-entity-ref"]]
      )
    end)
  end

  def test_no_open_model_is_an_error_line
    Host.open_model(nil)
    assert_calls(
      [:on_shadow_info_changed] => [["error: Can't read the shadow settings: no model is open."]],
      [:on_model_options_changed] => [%w[UpdatePageOptions]]
    )
    Host.start
    assert_equal "error: Can't load the model: no model is open.", lines_of(:load_new_model, "").last
  end

  def test_environments_or_the_lack_of_them
    File.write(image = File.join(Dir.home, "dusk.hdr"), "pixels")
    sky, broken = [image, "missing.hdr"].map { |path| model.environments.add("Dusk", path) }
    cache = "#{Dir.home}/Library/Application Support/Lumentide/AssetCache"
    cached = "Environment HDR image cached: #{cache}/SketchUp/dusk.hdr"
    seen = ->(observer, entity = sky) { "debug: OnEnvironment#{observer}() entity-id=#{entity.entityID} name=Dusk" }
    lacking = ->(what) { ["info: Environment #{what} (requires SketchUp 2025+)"] }

    assert_calls({
      [:on_environment_added, sky] => [lacking["added"], [seen["Added"], ["info: #{cached}", "AddEnvironment"]]],
      [:on_environment_added, @face] => [lacking["added"], ["error: OnEnvironmentAdded() invalid-entity"]],
      [:on_environment_changed, broken] =>
        [lacking["changed"],
         [seen["Changed", broken],
          ["warning: Failed to extract HDR image for environment 'Dusk' (error code: 7)", "UpdateEnvironment"]]],
      [:on_environment_set_current, sky] =>
        [lacking["set current"], [seen["SetCurrent"], ["debug: #{cached}", "SetCurrentEnvironment"]]],
      [:on_environment_set_current, nil] =>
        [lacking["set current"],
         ["debug: OnEnvironmentSetCurrent() invalid-entity, clearing current environment",
          %w[ClearCurrentEnvironment]]],
      [:on_environment_removed, 7] =>
        [lacking["removed"], ["debug: OnEnvironmentRemoved() entity-id=7", %w[RemoveEnvironment]]],
      [:set_environment_tracking, true] =>
        [["info: Environment tracking requires SketchUp 2025+"],
         ["debug: SetEnvironmentTracking(true)", %w[SetEnvironmentTracking]]]
    }.transform_values { |older, newer| Host.sdk == 2024 ? older : newer })
  end

  def test_a_scattered_composition_survives_whatever_it_is_given
    update = ->(*arguments) { [:on_skatter_composition_updated, "Trees", *arguments] }
    raising, leaving = [-> { raise "no" }, -> { throw :out, :left }].map do |body|
      Object.new.tap { |object| object.define_singleton_method(:to_a, &body) }
    end
    assert_equal :left, catch(:out) { manager.send(*update[@definition, [leaving], [nil]]) }

    no_numbers = "error: Invalid transformation: its to_a gives no array of numbers"
    assert_calls(
      update[@definition, nil, 5] =>
        [["error: Skatter composition updated: transformations and materials must be arrays"]],
      update[@definition, [nil] * 2, [nil] * 3] =>
        [["error: Skatter composition updated: transformations (2) and materials (3) array size mismatch"]],
      update[nil, [], []] => [["info: Skatter composition updated: Trees with 0 instances",
                               "error: Invalid component definition passed to OnSkatterCompositionUpdated"]],
      update[@definition, [Geom::Transformation.new, [1, 2], raising, 5, ["1"] * 16], [@material, nil, nil, 5, nil]] =>
        [["info: Skatter composition updated: Trees with 5 instances",
          "error: Invalid transformation array length: 2, expected 16",
          no_numbers, no_numbers, no_numbers, "UpdateSkatterComposition"]]
    )
  end
end
