# Each change of the host's model shows in the picture, and what the user set up comes back.
require_relative "rendered_model"

class PictureTest < Host::Test
  include RenderedModel

  def setup
    @red, @green, @blue = { Red: [255, 0, 0], Green: [0, 255, 0], Blue: [0, 0, 255] }.map { paint(_1.to_s, _2) }
    @floor = model.entities.add_face(square(-100, -100, -1, 300))
    @floor.material = paint("Floor", [188, 188, 188])
    look_down(20, 5, 40)
  end

  # The middles of four squares in a row.
  def cells = pixels[SIDE / 2].values_at(12, 37, 62, 87)

  # A letter for each square: its colour, or a dot for the floor.
  def assert_shows(expected)
    yield if block_given?
    assert_equal expected, cells.map { |rgb| rgb.max > 2 * rgb.min ? "RGB"[rgb.index(rgb.max)] : "." }.join
  end

  # The same for red light in the dark.
  def assert_lit(expected)
    yield if block_given?
    assert_equal expected, cells.map { |rgb| rgb[0] > 150 && rgb[0] > 2 * rgb[2] ? "R" : "." }.join, cells.inspect
  end

  def test_a_working_day
    tile = model.definitions.add("Tile")
    face = tile.entities.add_face(square(0))
    first, second = [0, 10].map { |x| model.entities.add_instance(tile, at(x)) }
    first.material = @red
    second.material = @green
    start_square
    assert_shows("RG..") { show("Albedo") }

    assert_shows("R.G.") { second.transformation = at(20) }
    assert_shows("B.B.") { face.material = @blue }
    assert_shows("R.G.") { Sketchup.undo }
    assert_shows("RRGG") do
      model.active_path = [second]
      @wing = tile.entities.add_face(square(10))
      model.active_path = nil
    end
    assert_shows("R.GG") { second.make_unique && @wing.erase! }

    folder = model.layers.add_folder("Upstairs")
    second.layer = folder.add_layer(model.layers.add("Beds"))
    assert_shows("R...") { folder.visible = false }
    assert_shows("....") { first.hidden = true }
    assert_shows("..GG") { folder.visible = true }

    pixel = ->(*rgb) { Sketchup::ImageRep.new.set_data(1, 1, 24, 0, rgb.pack("C*")) }
    Host.stop
    @green.texture = pixel[0, 0, 255]
    assert_shows("..BB") do
      start_square
      show("Albedo")
    end
    assert_shows("..RR") { @green.texture = pixel[255, 0, 0] }

    page = model.pages.add("Plan")
    assert_shows("RR..") { look_down(40, 5, 40) }
    assert_shows("..RR") { model.pages.selected_page = page }

    house = model
    Host.save
    assert_shows("G...") do
      Host.new_model
      model.entities.add_face(square(0)).material = model.materials.add("Moss")
      model.active_view.resize(SIDE, SIDE)
      look_down(20, 5, 40)
      manager.match_viewport
      Host.call_tool("set_material", material: "Moss", color: { r: 0, g: 1, b: 0 })
      show("Albedo")
    end
    assert_shows("..RR") { Host.open_model(house) }
  end

  def test_paint_and_a_texture_of_one_colour_look_alike
    brick = [128, 64, 64]
    papered = paint("Papered", brick)
    papered.texture = Sketchup::ImageRep.new.set_data(1, 1, 24, 0, brick.pack("C*"))
    [paint("Painted", brick), papered].each_with_index do |material, i|
      model.entities.add_face(square(10 * i)).material = material
    end
    start_square
    show("Albedo")
    cells[0].zip(cells[1]) { |painted, textured| assert_in_delta textured, painted, 1, cells.inspect }
  end

  def test_lights_and_the_sun_light_the_floor
    fixture = model.definitions.add("Fixture")
    bulb = fixture.entities.add_instance(model.definitions.add("Lumentide-point-light"), at(5, 5, 4))
    bulb.name = "Bulb"
    lamp = model.entities.add_instance(fixture, at(0))
    start_square
    show("GlobalIllumination")
    Host.call_tool("set_environment", enabled: false)
    Host.call_tool("set_light", light: "Bulb", color_mode: "Color", color: { r: 1, g: 0, b: 0 }, intensity: 0.5)
    assert_lit("R...")
    assert_lit("..R.") { lamp.transformation = at(20) }
    assert_lit("....") { lamp.hidden = true }
    assert_lit("R...") { model.entities.add_instance(fixture, at(0)) }
    assert_lit(".R..") { bulb.transformation = at(15, 5, 4) }

    Host.save
    Host.stop
    assert_lit(".R..") { Host.start }
    assert_lit(".R.R") { lamp.hidden = false }

    model.shadow_info["DisplayShadows"] = true
    model.shadow_info["SunDirection"] = [0, 0, 1]
    assert_operator cells.map(&:min).min, :>, 100
  end

  def test_a_picture_is_not_exposed_for_the_scene_before
    darker = paint("Slate", [90, 90, 90])
    @floor.material = nil
    start_square
    Host.call_tool("set_render_settings", samples: 16)
    before = cells.flatten.sum
    @floor.material = darker
    assert_in_epsilon before, cells.flatten.sum, 0.02
  end

  def test_a_scatter_follows_its_component
    blade = model.definitions.add("Blade").entities.add_face(square(-0.5, -0.5, 0.1, 1))
    blade.material = @green
    model.entities.add_instance(blade.parent, at(-50))
    lawn = model.entities.add_group
    lawn.name = "Lawn"
    lawn.entities.add_face(square(0))
    start_square
    show("Albedo")
    Host.call_tool("set_scatter", scatter: "Grass", surfaces: ["Lawn"], objects: [{ object: "Blade" }], density: 10_000)
    assert_shows("G...")
    assert_shows("..G.") { lawn.transformation = at(20) }
    assert_shows("..B.") { blade.material = @blue }

    Host.save
    assert_shows("..B.") { Host.start }
  end

  def test_a_document_that_cannot_be_read_stays_until_the_user_sets_something_up
    model.document = "of a later version"
    start_square
    @floor.material = paint("Sand", [200, 180, 120])
    look_down(0, 0, 20)
    pixels
    Host.save
    assert_equal "of a later version", model.document

    Host.call_tool("set_post_processing", exposure: 1)
    Host.save
    assert_includes model.document, "Sand"
  end

  def test_the_stored_document_comes_back_whole
    model.entities.add_instance(model.definitions.add("Lumentide-spot-light"), at(0)).name = "Spot"
    model.shadow_info["DisplayShadows"] = true
    start_square
    Host.call_tool("set_light", light: "Spot", intensity: 3, cone_angle: 10)
    Host.call_tool("set_light", light: "SketchUp Sun", intensity: 4)
    Host.call_tool("set_material", material: "Red", type: "Glass", ior: 1.2)
    Host.call_tool("set_camera", near_clip_depth: 0.5)
    Host.call_tool("set_environment", sky_preset: "Sunset")
    Host.call_tool("set_post_processing", exposure: 1, bloom_power: 0.5)
    settings = lambda do
      Host.save
      [Host.call_tool("get_scene").slice(*%w[camera environment post_processing render_settings]),
       *["Spot", "SketchUp Sun"].map { |light| Host.call_tool("get_light", light:).except("id") },
       Host.call_tool("get_material", material: "Red").except("id")]
    end
    before = settings.call

    Host.start
    assert_equal before, settings.call
    size = JSON.parse(model.document)["entities"].size
    Host.start
    Host.save
    assert_equal size, JSON.parse(model.document)["entities"].size
  end
end
