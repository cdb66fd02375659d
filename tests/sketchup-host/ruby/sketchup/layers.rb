module Sketchup
  # What tags and their folders have alike: both stand in a list of the model, and in the same list of their folder.
  class LayerItem < Entity
    reader :folder
    property :name
    switch :visible

    def initialize(model, name) = super(model, self.class::KIND, name:, visible: true)

    # Nil is the top level.
    def folder=(target)
      check_valid
      model.history.perform(target, folder) do |parent|
        folder&.set_listed(self.class::LIST, self, false)
        store(:folder, parent)
        parent&.set_listed(self.class::LIST, self, true)
        moved
      end
    end
  end

  class Layer < LayerItem
    KIND = Native::Kind::LAYER
    LIST = :layers

    private

    def added = Host.forward(:on_layer_added, model.layers, self)
    def changed = Host.forward(:on_layer_changed, model.layers, self)
    def moved = Host.forward(:on_parent_folder_changed, self)

    def removed
      model.active_layer = model.layers[0] if model.active_layer.equal?(self)
      Host.forward(:on_layer_removed, model.layers, entityID)
    end
  end

  class LayerFolder < LayerItem
    KIND = Native::Kind::LAYER_FOLDER
    LIST = :folders

    def layers = list(:layers)
    def folders = list(:folders)
    def add_layer(layer) = layer.tap { layer.folder = self }
    def remove_layer(layer) = layer.folder = nil

    # A new one of that name, or one that is there.
    def add_folder(child)
      model.history.as_one do
        child = model.layers.add_folder(child) if child.is_a?(String)
        child.tap { child.folder = self }
      end
    end

    private

    def added = Host.forward(:on_layer_folder_added, model.layers, self)
    def changed = Host.forward(:on_layer_folder_changed, model.layers, self)
    alias moved changed
    def removed = Host.forward(:on_layer_folder_removed, model.layers, entityID)
  end

  class Layers < Collection
    def initialize(model) = super(model, Layer::LIST)
    def add(name) = Layer.new(@model, name).enter(@model, Layer::LIST)
    def add_folder(name) = LayerFolder.new(@model, name).enter(@model, LayerFolder::LIST)
    def folders = @model.list(LayerFolder::LIST).reject(&:folder)

    # What was on it goes to the first tag.
    def remove(layer)
      raise ArgumentError, "the first tag can't be removed" if layer.equal?(self[0])

      @model.history.as_one do
        @model.elements.each { |element| element.layer = nil if element.layer.equal?(layer) }
        layer.folder = nil if layer.folder
        layer.leave
      end
    end

    # What was in it moves up.
    def remove_folder(folder)
      @model.history.as_one do
        (folder.layers + folder.folders).each { |child| child.folder = folder.folder }
        folder.folder = nil if folder.folder
        folder.leave
      end
    end
  end
end
