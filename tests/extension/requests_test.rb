# There and back again: what the renderer asks for is done in the model, and returns as messages.
require "host_test"

class RequestsTest < Host::Test
  def assert_near(expected, actual) = expected.zip(actual) { |a, b| assert_in_delta a, b, 0.002, actual.inspect }
  def inches(*metres) = Geom.scale(metres, 1 / Host::METRES_PER_INCH)

  def light_named(name)
    Host.save
    Host.call_tool("get_light", light: name)
  end

  def add_lamp(entities, name, position)
    definition = model.definitions["Lumentide-point-light"] || model.definitions.add("Lumentide-point-light")
    entities.add(Sketchup::ComponentInstance.new(entities, definition, Geom::Transformation.translation(position),
                                                 name:))
  end

  def test_lights_and_camera_are_changed_in_the_model_before_they_are_answered
    start_small
    Host.call_tool("place_light", type: "Area", name: "Panel", position: [1, 2, 3], direction: [0, 1, 0],
                   size: { width: 2, height: 1 })
    panel = model.entities.first
    assert_equal "Lumentide-area-light", panel.definition.name
    assert_near [0, 1, 0], panel.transformation.columns[2]

    Host.call_tool("set_light", light: "Panel", position: [0, 0, 1])
    assert_near inches(0, 0, 1), panel.transformation.origin
    assert_near [2, 1], light_named("Panel")["size"].values_at("width", "height")
    assert_near [0, 1, 0], light_named("Panel")["direction"]

    Host.call_tool("remove_light", light: "Panel")
    assert_predicate panel, :deleted?
    Host.call_tool("set_camera", position: [0, -5, 2], target: [0, 0, 1])
    assert_near inches(0, -5, 2), model.active_view.camera.eye
  end

  def test_the_edit_transform_is_undone_and_followed_also_between_two_runs
    room = model.entities.add_group
    room.transformation = Geom::Transformation.rotation(inches(1, 0, 0), [0, 0, 1], Math::PI / 2)
    start_small
    model.active_path = [room]
    add_lamp(room.entities, "Inner", inches(3, 0, 1))
    assert_near [1, 2, 1], light_named("Inner")["position"]

    Host.stop
    start_small # closes the room while no renderer runs
    add_lamp(model.entities, "Outer", inches(3, 0, 1))
    assert_near [3, 0, 1], light_named("Outer")["position"]
  end

  def test_a_selection_is_read_up_to_a_thousand_entities
    definition = model.definitions.add("Tile")
    tiles = Array.new(1001) { model.entities.add_instance(definition, Geom::Transformation.new) }
    start_small

    model.selection.add(tiles)
    Host.save

    assert_equal 1000, Host.call_tool("get_selection")["sketchup"].size
  end

  def test_a_picture_has_the_size_of_the_render
    path = File.join(Dir.home, "picture.png")
    assert_raises(RuntimeError) { Host.picture(path) }
    start_small(120, 100)

    Host.picture(path, samples: 1)

    assert_equal [120, 100], File.binread(path).unpack("@16NN")
    assert_match(/doesn't exist/, assert_raises(RuntimeError) { Host.picture("/no/such/folder.png") }.message)
  end
end
