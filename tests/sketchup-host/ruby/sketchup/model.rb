module Sketchup
  class Model < Record
    reader :entities, :shadow_info, :options, :active_layer
    attr_reader :definitions, :materials, :layers, :pages, :environments, :selection, :active_view, :history
    attr_accessor :path, :document # the scene document that is stored with it

    def initialize
      super
      @path = ""
      @last_id = 0
      @history = History.new
      @definitions, @materials, @layers, @pages, @environments, @active_view =
        [DefinitionList, Materials, Layers, Pages, Environments, View].map { |type| type.new(self) }
      @selection = Selection.new
      store_all(name: "", entities: Entities.new(self), shadow_info: ShadowInfo.new, options: OptionsManager.new,
                active_layer: Layer.new(self, "Layer0").lie_in(self, Layer::LIST))
    end

    # Each model counts from the start, so that ids repeat from one to the next.
    def next_id = @last_id += 1

    # Those of the definitions too.
    def elements = [self, *definitions].flat_map { |owner| owner.entities.to_a }
    def find_entity_by_persistent_id(id) = elements.find { |element| element.persistent_id == id }

    def active_layer=(layer)
      Host.forward(:on_current_layer_changed, layers, store(:active_layer, layer))
    end

    def active_path = @active_path&.dup
    def active_entities = @active_path ? @active_path.last.definition.entities : entities
    def edit_transform = Geom::Transformation.new(fetch(:edit_transform) || Geom::Transformation.new)

    # The instances and groups that are open for editing, the outermost first.
    def active_path=(path)
      @active_path = (path.dup if path&.any?)
      store(:edit_transform, @active_path&.map(&:transformation)&.reduce(:*)&.to_a)
      Host.report_edit_transform(edit_transform)
    end

    def start_operation(_name, *) = history.start
    def commit_operation = history.commit
    def abort_operation = history.abort
  end
end
