module Sketchup
  class Drawingelement < Entity
    reader :material, :layer
    switch :hidden

    def initialize(entities, kind, **properties)
      model = entities.model
      super(model, kind, parent_entities: entities, layer: model.active_layer, hidden: false, **properties)
    end

    def material=(material)
      edit(material: material.is_a?(String) ? model.materials[material] : material)
    end

    def layer=(layer)
      edit(layer: (layer.is_a?(String) ? model.layers[layer] : layer) || model.layers[0])
    end

    def visible? = !hidden?

    def visible=(visible)
      self.hidden = !visible
    end

    def parent_entities = fetch(:parent_entities)
    def parent = parent_entities.parent

    def erase!
      leave
      nil
    end

    private

    def look = { layer:, material:, hidden: hidden? }
    def added = Host.forward(:entities_on_element_added, self)
    def changed = Host.forward(:entities_on_element_modified, self, 0)

    def removed
      Host.forward(:entities_on_element_removed, parent_entities.fetch(:definition), entityID)
      model.selection.remove(self)
      model.active_path = nil if model.active_path&.include?(self)
    end
  end

  class Face < Drawingelement
    def initialize(entities, points, **properties)
      super(entities, Native::Kind::FACE, points: points.flatten, **properties)
    end

    def points = fetch(:points).each_slice(3).to_a
    def copy_into(entities) = Face.new(entities, points, **look)
    def transform!(transformation) = edit(points: points.flat_map { |point| transformation * point })

    # Made at the first call, and shared with the faces that then have the same two corners.
    def edges
      return list(:edges) if @has_edges

      @has_edges = true
      faces = parent_entities.grep(Face)
      sides.each do |side|
        next if list(:edges).any? { |edge| edge.fetch(:points) == side.flatten }

        Edge.new(parent_entities, side, faces.select { |face| face.sides.include?(side) })
      end
      list(:edges)
    end

    protected

    def sides = points.zip(points.rotate).map(&:sort)
  end

  class Edge < Drawingelement
    def initialize(entities, ends, faces)
      super(entities, Native::Kind::EDGE, points: ends.flatten)
      faces.each do |face|
        set_listed(:faces, face, true)
        face.set_listed(:edges, self, true)
      end
    end

    def faces = list(:faces)
  end

  # What instances and groups have alike.
  class Placement < Drawingelement
    reader :definition
    property :name

    def initialize(entities, definition, transformation, name: "", **properties)
      super(entities, self.class::KIND, definition:, transformation: transformation.to_a, name:, **properties)
    end

    def transformation = Geom::Transformation.new(fetch(:transformation))

    def transformation=(transformation)
      edit(transformation: Geom::Transformation.new(transformation).to_a)
    end

    def transform!(outer) = self.transformation = outer * transformation
    def copy_into(entities) = self.class.new(entities, definition, transformation, name:, **look)

    def make_unique
      check_valid
      model.history.as_one { edit(definition: model.definitions.add_copy(definition)) }
      self
    end
  end

  class ComponentInstance < Placement
    KIND = Native::Kind::INSTANCE

    property :definition

    # Puts copies of what it holds in its place.
    def explode
      model.history.as_one do
        erase!
        definition.entities.map do |element|
          parent_entities.add(element.copy_into(parent_entities)).tap { |copy| copy.transform!(transformation) }
        end
      end
    end
  end

  class Group < Placement
    KIND = Native::Kind::GROUP

    def entities = definition.entities
  end
end
