require "host_test"

# The tools that speak to the host, all the way there and back.
class HostToolsTest < Host::Test
  def tool(...) = Host.call_tool(...)
  def inches(metres) = metres.map { |value| value / Host::METRES_PER_INCH }

  def assert_near(expected, actual)
    expected.zip(actual) { |a, b| assert_in_delta a, b, 0.002, "#{expected} against #{actual}" }
  end

  def add_square(entities, side)
    entities.add_face([[0, 0, 0], [side, 0, 0], [side, side, 0], [0, side, 0]].map { |corner| inches(corner) })
  end

  def test_the_camera_is_moved_in_the_host_and_keeps_its_own_field_of_view
    start_small
    answer = tool("set_camera", position: [1, -5, 2], target: [1, 0, 1], fov: 70)
    camera = answer["camera"]

    assert_near inches([1, -5, 2]), model.active_view.camera.eye
    assert_near [1, -5, 2, 1, 0, 1, 70], camera.values_at("position", "target", "fov").flatten

    previous = answer["previous"]
    assert_near previous.values_at("position", "fov").flatten,
                tool("set_camera", **previous)["camera"].values_at("position", "fov").flatten
  end

  def test_lights_are_components_of_the_model
    start_small
    %w[Point Spot Area Directional].each do |type|
      aim = type == "Point" ? {} : { aim_at: [4, 2, -1] }
      placed = tool("place_light", type:, name: "Lamp", position: [1, 2, 3], intensity: 42, **aim)["light"]
      assert_equal ["Lamp", type, "SketchUp", 42], placed.values_at("name", "type", "placed_in", "intensity")
      assert_near [0.6, 0, -0.8], placed["direction"] if aim.any?

      moved = tool("set_light", light: "Lamp", position: [0, 0, 5], temperature: 2700)["light"]
      assert_near inches([0, 0, 5]), model.entities[0].transformation.origin
      assert_equal [[0, 0, 5], 42, 2700, placed["direction"]],
                   moved.values_at("position", "intensity", "temperature", "direction")

      Sketchup.undo
      assert_equal [1, 2, 3], tool("get_light", light: "Lamp")["position"]

      if aim.any?
        turned = tool("set_light", light: "Lamp", aim_at: [-2, 2, -1])
        assert_near [-0.6, 0, -0.8], turned["light"]["direction"]
        assert_equal turned["previous"], tool("set_light", **turned["previous"])["light"]
      end

      removed = tool("remove_light", light: "Lamp")["removed"]
      assert_equal 0, model.entities.size
      assert_equal removed.except("id"), tool("place_light", **removed)["light"].except("id")
      tool("remove_light", light: "Lamp")
    end

    panel = tool("place_light", type: "Area", position: [0, 0, 2], size: { width: 2, height: 0.25 })["light"]
    assert_near [2, 0.25], panel["size"].values_at("width", "height")
  end

  def test_a_selected_lawn_is_found_painted_and_planted
    lawn = model.entities.add_group
    lawn.name = "Lawn"
    add_square(lawn.entities, 4)
    lawn.material = model.materials.add("Green")
    tuft = model.definitions.add("Tuft")
    add_square(tuft.entities, 0.1)
    model.entities.add_instance(tuft, Geom::Transformation.new)
    start_small
    model.selection.add(lawn)

    selected = tool("get_selection")["sketchup"].first
    assert_equal ["Lawn", [4, 4, 0]], [selected["name"], selected["bounds"]["max"]]
    painted = tool("set_material", material: selected["material"]["id"], finish: "Matte")["material"]
    assert_equal %w[Green Matte], painted.values_at("name", "finish")

    offer = tool("get_scatters")
    assert_equal ["Lawn", [4, 4, 0], ["Green"]], offer["surfaces"].first.values_at("name", "size", "materials")
    assert_equal ["Tuft"], offer["objects"].map { |object| object["name"] }

    meadow = { scatter: "Meadow", surfaces: ["Lawn"], surface_materials: ["Green"], objects: [{ object: "Tuft" }] }
    assert_equal [160, 16], tool("set_scatter", **meadow)["scatter"].values_at("instances", "surface_area")
    assert_equal 16, tool("set_scatter", scatter: "Meadow", density: 1)["scatter"]["instances"]

    lawn.erase!
    assert_equal ["Lawn"], tool("remove_scatter", scatter: "Meadow")["removed"]["not_found"]
  end
end
