module Sketchup
  # The faces, instances and groups of the model or of a definition.
  class Entities < Record
    include Enumerable

    reader :model

    def initialize(model, definition = nil)
      super()
      store_all(model:, definition:)
    end

    def parent = fetch(:definition) || model
    def to_a = list(:elements)
    def each(&) = to_a.each(&)
    def [](index) = to_a[index]
    def size = to_a.size
    alias length size

    def add(element) = element.enter(self, :elements)

    # A list of points, or the points themselves.
    def add_face(*points)
      points = points.first if points.size == 1
      raise ArgumentError, "a face needs three points or more" if points.size < 3 || points.any? { |p| p.size != 3 }

      add(Face.new(self, points))
    end

    def add_instance(definition, transformation)
      definition.check_valid
      add(ComponentInstance.new(self, definition, Geom::Transformation.new(transformation)))
    end

    def add_group
      model.history.as_one { add(Group.new(self, model.definitions.add_for_group, Geom::Transformation.new)) }
    end

    def transform_entities(transformation, elements)
      model.history.as_one { Array(elements).each { |element| element.transform!(transformation) } }
    end

    def erase_entities(*elements) = model.history.as_one { elements.flatten.each(&:erase!) }
    def clear! = erase_entities(to_a)
  end
end
