# A model that was edited while the renderer ran looks like the same model loaded afresh.
require_relative "rendered_model"

class RandomEditsTest < Host::Test
  include RenderedModel

  def setup
    @random = Random.new(Integer(ENV.fetch("EDITS_SEED", 1)))
    @materials = [[255, 0, 0], [0, 255, 0], [0, 0, 255], [255, 255, 0]].map { |color| paint(color.to_s, color) }
    @folders = %w[A B].map { |name| model.layers.add_folder(name) }
    @tags = %w[a b c].map { |name| model.layers.add(name) }
    @light = model.definitions.add("Lumentide-point-light")
    4.times { |i| model.definitions.add("Part #{i}") }
    look_down(0, 0, 300)
    # Something to undo that isn't the above.
    30.times { model.entities.add_face(square(*point, 15)) }
  end

  def pick(list) = list.to_a.sample(random: @random)
  def chance(probability) = @random.rand < probability
  def point = [@random.rand(-60.0..60), @random.rand(-60.0..60), @random.rand(0.0..50)]
  def placement = at(*point) * Geom::Transformation.rotation([0, 0, 0], [0, 0, 1], @random.rand(6.0))
  def placed(entities) = entities.grep(Sketchup::Placement).reject { |inner| inner.definition.equal?(@light) }
  def holds?(outer, owner) = outer.equal?(owner) || placed(outer.entities).any? { holds?(_1.definition, owner) }
  def definition_for(owner) = pick(model.definitions.reject { |inner| inner.group? || holds?(inner, owner) })

  # Opens something, or closes what is open.
  def wander
    inner = pick(placed(model.active_entities)) if chance(0.6) && (model.active_path || []).size < 3
    model.active_path = inner && [*model.active_path, inner]
  end

  def edit
    entities = model.active_entities
    element = pick(entities)
    instance = pick(entities.grep(Sketchup::ComponentInstance))
    case @random.rand(20)
    when 0..3 then entities.add_face(square(*point, 15))
    when 4..5 then entities.add_instance(definition_for(entities.parent), placement)
    when 6 then entities.add_group
    when 7 then element&.erase!
    when 8 then pick(entities.grep(Sketchup::Placement))&.transformation = placement
    when 9..10 then element&.material = pick([*@materials, nil])
    when 11 then element&.layer = pick(@tags)
    when 12 then element&.hidden = chance(0.3)
    when 13 then pick(@tags + @folders).visible = chance(0.8)
    when 14 then pick([*@tags, @folders.last]).folder = pick([@folders.first, nil])
    when 15 then chance(0.5) ? instance&.definition = definition_for(entities.parent) : instance&.make_unique
    when 16 then undo
    else wander
    end
  end

  def undo
    model.active_path = nil
    @random.rand(1..4).times { Sketchup.undo }
    Sketchup.redo if chance(0.5)
  end

  def look
    show("Albedo")
    picture = pixels.flatten
    lights = Host.call_tool("get_scene")["lights"].map { |light| light.except("id").to_s }
    [picture, lights.sort]
  end

  def test_a_thousand_edits
    start_square
    1000.times do
      edit
      Host.pump(0) if chance(0.05)
    end
    edited_picture, edited_lights = look

    start_square
    picture, lights = look
    assert_operator picture.each_slice(3).uniq.size, :>, 20
    refute_empty lights
    assert_equal lights, edited_lights
    # Edits inside open components come through another transform, which may move an edge across a sample.
    assert_operator picture.zip(edited_picture).count { |a, b| (a - b).abs > 40 }, :<, 10
  end
end
