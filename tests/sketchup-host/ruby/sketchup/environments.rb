module Sketchup
  class Environment < Entity
    property :name, :description, :path, :linked_sun_position
    property :rotation, :skydome_exposure, :reflection_exposure, convert: :to_f
    switch :linked_sun, :use_as_skydome, :use_for_reflections

    def initialize(model, name, path)
      super(model, Native::Kind::ENVIRONMENT,
            name:, path:, description: "", rotation: 0.0, linked_sun: false, linked_sun_position: [0, 0],
            use_as_skydome: true, skydome_exposure: 1.0, use_for_reflections: true, reflection_exposure: 1.0)
    end

    def added = Host.forward(:on_environment_added, self)

    private

    def changed = Host.forward(:on_environment_changed, self)
    def removed = Host.forward(:on_environment_removed, entityID)
  end

  # The host of 2024 has them too, so that a script can see what that bundle makes of them.
  class Environments < Collection
    def initialize(model) = super(model, :environments)
    def add(name, path) = Environment.new(@model, name, path).enter(@model, @list)
    def current = (@current if @current&.valid?)

    def current=(environment)
      Host.forward(:on_environment_set_current, @current = environment)
    end

    def remove(environment)
      self.current = nil if environment.equal?(current)
      environment.leave
    end

    def report
      each(&:added)
      self.current = current if current
    end
  end
end
