module Sketchup
  class Selection
    include Enumerable

    def initialize = @elements = []
    def each(&) = @elements.each(&)
    def add(*elements) = replace(@elements | elements.flatten)
    def remove(*elements) = replace(@elements - elements.flatten)
    def clear = replace([])

    private

    def replace(elements)
      return if elements == @elements

      @elements = elements
      Host.forward(:on_selection_changed, elements)
      lights = elements.select { |element| Host::Lights.light?(element) }
      lights.empty? ? Host.forward(:clear_light_selection) : Host.forward(:select_lights, lights)
    end
  end
end
