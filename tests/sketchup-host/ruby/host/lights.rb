module Host
  # Carries out the renderer's requests about light components. A light's z axis is its direction.
  module Lights
    AREA_SIZE = 0.5 / 0.0254 # inches: the side of an area light that isn't scaled

    class << self
      def light?(element)
        element.is_a?(Sketchup::ComponentInstance) &&
          element.definition.name.match?(/\ALumentide-(area|directional|point|spot)-light\z/)
      end

      # Gives the instance.
      def carry_out(request)
        model.history.as_one do
          next add(request) if request["kind"] == "add"

          light = model.find_entity_by_persistent_id(request["persistent_id"])
          raise "The light isn't in the model." unless light?(light)

          request["kind"] == "move" ? move(light, request) : light.erase!
          light
        end
      end

      private

      def model = Sketchup.active_model

      def add(request)
        name = "Lumentide-#{request['type'].downcase}-light"
        definition = model.definitions[name] || model.definitions.add(name)
        placement = place(Geom::Transformation.new, request)
        model.entities.add(Sketchup::ComponentInstance.new(model.entities, definition, placement,
                                                           name: request["name"] || ""))
      end

      def move(light, request)
        outer = to_model(light.parent)
        light.transformation = outer.inverse * place(outer * light.transformation, request)
      end

      # Of a definition with several instances, the first counts.
      def to_model(owner)
        placed = owner.instances.first unless owner.equal?(model)
        placed ? to_model(placed.parent) * placed.transformation : Geom::Transformation.new
      end

      # What the request doesn't name stays.
      def place(transformation, request)
        scales = transformation.columns.map { |axis| Geom.length(axis) }
        scales[0, 2] = Geom.scale(request["size"], 1 / AREA_SIZE) if request["size"]
        axes = request["direction"] ? axes_along(request["direction"]) : transformation.columns
        axes = axes.zip(scales).map { |axis, scale| Geom.scale(Geom.normalize(axis), scale) }
        Geom::Transformation.axes(request["position"] || transformation.origin, *axes)
      end

      def axes_along(direction)
        z = Geom.normalize(direction)
        x = z[2].abs > 0.999_999 ? [1, 0, 0] : Geom.cross([0, 0, 1], z)
        [x, Geom.cross(z, x), z]
      end
    end
  end
end
