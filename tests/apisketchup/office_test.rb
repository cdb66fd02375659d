# Two days at the office: two models, closed and reopened without the renderer, with it, and on another machine.
require "fileutils"
require "tmpdir"
require_relative "../extension/screen"
require_relative "rendered_model"

class OfficeTest < Host::Test
  include RenderedModel

  def setup
    @home = Dir.home
    @machines = Array.new(2) { Dir.mktmpdir }
  end

  def teardown
    Host.stop
    ENV["HOME"] = @home
    FileUtils.rm_rf(@machines)
  end

  # The means of 25 squares, which noise hardly changes.
  def look(method = "GlobalIllumination")
    show(method)
    pixels.each_slice(SIDE / 5).flat_map do |rows|
      rows.transpose.each_slice(SIDE / 5).map { |square| square.flatten(1).transpose.map { |c| c.sum / c.size } }
    end
  end

  def assert_looks_like(expected, message = nil)
    yield if block_given?
    worst = look.flatten.zip(expected.flatten).map { |a, b| (a - b).abs }.max
    assert_operator worst, :<, 12, message
  end

  def close_window
    Screen.close_windows
    Host.pump_until { !manager.is_render_window_visible }
  end

  # Everything is made while the renderer runs.
  def build_house
    look_down(20, 5, 40)
    start_square
    manager.match_viewport
    model.entities.add_face(square(-100, -100, -1, 300)).material = paint("Plaster", [220, 220, 220])
    @rug = model.entities.add_face(square(10))
    @rug.material = paint("Rug", [200, 30, 20])

    fixture = model.definitions.add("Fixture")
    fixture.entities.add_instance(model.definitions.add("Lumentide-point-light"), at(5, 5, 4)).name = "Bulb"
    @lamps = [0, 20].map { |x| model.entities.add_instance(fixture, at(x)) }
    @evening = model.layers.add("Evening")
    @lamps.first.layer = @evening
    Host.call_tool("set_environment", enabled: false)
    Host.call_tool("set_light", light: "Bulb", color_mode: "Color", color: { r: 0.2, g: 1, b: 0.2 }, intensity: 0.5)
    Host.call_tool("set_material", material: "Rug", color: { r: 0.9, g: 0.9, b: 0.1 })
  end

  def change_the_house_and_back
    evening = look
    assert_operator evening.flatten.max, :>, 100
    assert_looks_like(evening, "made unique") { @lamps.last.make_unique }
    assert_looks_like(evening, "its bulb, too") { @lamps.last.definition.entities.first.make_unique }
    assert_looks_like(evening, "undone") { model.materials.remove(@rug.material) && Sketchup.undo }
    assert_looks_like(evening, "shown again") { [false, true].each { |on| (@evening.visible = on) && Host.save } }

    model.shadow_info["SunDirection"] = [0, 0, 1]
    model.shadow_info["DisplayShadows"] = true
    Host.save
    Host.call_tool("set_light", light: "SketchUp Sun", color_mode: "Color", color: { r: 1, g: 0, b: 0 }, intensity: 0.5)
    morning = look
    model.shadow_info["DisplayShadows"] = false
    [evening, morning]
  end

  def build_pavilion
    sky = File.join(@machines.first, "Dusk.hdr")
    File.binwrite(sky, "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 2\n#{[40, 60, 120, 128].pack('C*') * 2}")
    Host.new_model
    look_down(20, 5, 40)
    model.active_view.resize(SIDE, SIDE)
    manager.match_viewport
    model.entities.add_face(square(0, 0, 0, 20)).material = paint("Copper", [150, 220, 190])
    dusk = model.environments.add("Dusk", sky)
    dusk.linked_sun = true
    dusk.linked_sun_position = [0.25, 0.5]
    model.environments.current = dusk
    manager.set_environment_tracking(true)
    Host.save
    Host.call_tool("set_environment", power: 0.6)
    look
  end

  def test_what_people_made_stays_as_they_made_it
    ENV["HOME"] = @machines.first
    build_house
    house = model
    evening, morning = change_the_house_and_back
    @evening.visible = false
    Host.save
    stored = house.document.dup

    dusk = build_pavilion
    pavilion = model
    close_window
    Host.save
    Host.open_model(house)
    Host.save
    assert_equal stored, house.document
    @evening.visible = true
    @lamps.each(&:explode) # while the window is closed

    FileUtils.rm_rf(File.join(@machines.first, "Library"))
    ENV["HOME"] = @machines.last
    assert_looks_like(evening, "the next day") { Host.start }
    assert_looks_like(morning, "with its sun") { model.shadow_info["DisplayShadows"] = true }
    Host.save
    assert_looks_like(dusk, "the pavilion") do
      Host.open_model(pavilion)
      manager.set_environment_tracking(true)
    end
    Host.save

    refute_match(/Copper|Dusk/, house.document)
    refute_match(/Plaster|Rug|Bulb|SketchUp Sun/, pavilion.document)
    assert_equal Host.sdk == 2026, Host.call_tool("get_scene")["lights"].any?
    Host.new_model
    assert_empty Host.call_tool("get_scene")["lights"], "the sun of the pavilion"
  end

  # The first square of a picture of materials: 0 for red, 1 for green, 2 for blue.
  def channel = look("Albedo").first.each_with_index.max.last

  def test_what_changes_while_the_window_is_closed_counts_alike
    poster = paint("Poster", [255, 0, 0])
    model.entities.add_face(square(0)).material = poster
    poster.texture = Sketchup::ImageRep.new.set_data(1, 1, 24, 0, [255, 0, 0].pack("C*"))
    look_down(5, 5, 10)
    start_square
    manager.set_environment_tracking(true)
    Host.call_tool("set_environment", type: "Color", power: 0.5)
    assert_equal 0, channel
    Host.save
    Host.stop

    green = Sketchup::ImageRep.new.set_data(1, 1, 24, 0, [0, 255, 0].pack("C*"))
    poster.edit(texture: Sketchup::Texture.new("Other.png", green))
    Host.start
    manager.set_environment_tracking(true)
    assert_equal 1, channel, "another texture"
    assert_equal "Color", Host.call_tool("get_scene")["environment"]["type"], "the user's own sky"

    poster.edit(type: Sketchup::Material::MATERIAL_SOLID, texture: nil, color: [0, 0, 255])
    Host.save
    Host.start
    assert_equal 2, channel, "no texture"
  end
end
