module Sketchup
  class ComponentDefinition < Entity
    reader :entities
    property :name, :description

    def initialize(model, name, group: false)
      super(model, Native::Kind::DEFINITION, name:, description: "", group:)
      store(:entities, Entities.new(model, self))
    end

    def group? = fetch(:group)
    def instances = model.elements.grep(Placement).select { |placed| placed.definition.equal?(self) }

    private

    def added = Host.forward(:on_component_definition_added, self)
    def changed = Host.forward(:on_component_definition_properties_changed, self)
    def removed = Host.forward(:on_component_definition_removed, entityID)
  end

  # Those of groups too.
  class DefinitionList < Collection
    def initialize(model)
      super(model, :definitions)
      @copies = 0
    end

    def add(name) = ComponentDefinition.new(@model, name).enter(@model, @list)
    def add_for_group = ComponentDefinition.new(@model, numbered("Group"), group: true).enter(@model, @list)

    # The copy is complete before the extension hears of it.
    def add_copy(original)
      copy = ComponentDefinition.new(@model, numbered(original.name), group: original.group?)
      copy.store(:description, original.description)
      original.entities.each { |element| element.copy_into(copy.entities).lie_in(copy.entities, :elements) }
      copy.enter(@model, @list)
    end

    def remove(definition)
      @model.history.as_one do
        definition.instances.each(&:erase!)
        definition.leave
      end
    end

    private

    def numbered(name) = "#{name}##{@copies += 1}"
  end
end
