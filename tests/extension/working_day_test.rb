# A day of modelling, as the log tells it. The script ends while the renderer runs.
require "host_test"

class WorkingDayTest < Host::Test
  SQUARE = [[0, 0, 0], [10, 0, 0], [10, 10, 0], [0, 10, 0]].freeze
  AFTER_LOADING = %w[LoadUserData EndNewModel UpdateView UpdateShadows UpdatePageOptions].freeze

  def assert_sends(*types)
    Host::Log.take
    result = yield
    assert_equal types, Host::Log.take_sent
    result
  end

  def build_house
    model.active_view.resize(64, 36)
    @oak = model.materials.add("Oak")
    @upstairs, downstairs = %w[Upstairs Downstairs].map { |name| model.layers.add_folder(name) }
    @upstairs.add_layer(@beds = model.layers.add("Beds"))
    downstairs.add_folder("Kitchen")
    model.entities.add_face(SQUARE)
    model.entities.add_group
    @tile = model.definitions.add("Tile")
    @face = @tile.entities.add_face(SQUARE)
    @tiles = Array.new(1000) do |i|
      model.entities.add_instance(@tile, Geom::Transformation.translation([i % 40 * 12, i / 40 * 12, 1]))
    end
  end

  def house_messages
    [*%w[BeginNewModel UpdateView AddMaterial AddLayer AddLayerFolder AddLayerFolder AddLayerFolder AddLayer
         ActiveLayerChanged AddFaces AddComponentDefinition AddFaces AddComponentDefinition],
     *["AddComponentInstance"] * 1000, "AddGroup", *AFTER_LOADING]
  end

  def edit_house
    assert_sends("UpdateMaterial") { @oak.color = [200, 150, 90] }
    assert_sends("UpdateFaces") { @face.material = @oak }
    assert_sends("UpdateLayerFolder") { @upstairs.visible = false }
    assert_sends("UpdateComponentInstance") { @tiles[0].layer = @beds }
    assert_sends("UpdateEditTransform", "AddFaces", "UpdateEditTransform") do
      model.active_path = [@tiles[1]]
      model.active_entities.add_face(SQUARE.reverse)
      model.active_path = nil
    end
    assert_sends("AddComponentDefinition", "AddFaces", "UpdateComponentInstance") { @tiles[2].make_unique }
    assert_sends("UpdateComponentInstance", "RemoveEntity") { Sketchup.undo }
    assert_sends("RemoveEntity") { @tiles[3].erase! }
    assert_sends("AddComponentInstance") { Sketchup.undo }
    assert_sends("UpdateShadows") { model.shadow_info["DisplayShadows"] = true }
    page = assert_sends("AddScene") { model.pages.add("Morning") }
    assert_sends("UpdateView", "UpdateScene", "SetActiveScene") { model.pages.selected_page = page }
    assert_sends("RemoveScene") { model.pages.erase(page) }
  end

  def test_a_working_day
    build_house
    house = model
    assert_sends(*house_messages) { Host.start }
    manager.match_viewport
    edit_house

    Host::Log.take
    Host.save
    applied = Host::Log.take.filter_map { |line| line.text[/\[CID:(\h{8})\] Processing/, 1]&.hex }
    assert_equal [*1..applied.size], applied
    assert_operator applied.size, :>, 1000
    assert_kind_of Hash, JSON.parse(house.document)

    assert_sends(*%w[BeginNewModel UpdateView AddLayer ActiveLayerChanged], *AFTER_LOADING) { Host.new_model }
    assert_equal @oak.entityID, model.materials.add("Pine").entityID
    assert_sends(*house_messages) { Host.open_model(house) }
    Host.pump(0.1)

    Host.stop
    refute manager.is_render_window_visible
    assert_sends { @oak.color = [90, 60, 30] }
    assert_sends(*house_messages) { Host.start }
    Host.save
    Host.pump(0.2)
    assert manager.is_render_window_visible
  end

  def after_teardown = (super unless passed?)
end
