module Sketchup
  # Values by key, each of the type of its default. Nil takes a key away.
  class Settings < Record
    def initialize(defaults, &notify)
      super()
      @defaults = defaults
      @notify = notify
      store_all(**defaults)
    end

    def [](key) = fetch(key)
    def to_h = @defaults.to_h { |key, _| [key, self[key]] }

    def []=(key, value)
      value = value.to_f if value && @defaults[key].is_a?(Float)
      value = value.to_i if value && @defaults[key].is_a?(Integer)
      value = Time.at(value) if value && @defaults[key].is_a?(Time)
      store(key, value)
      @notify&.call(key)
    end
  end

  # The direction of the sun is a key like the others here: it doesn't follow time and place.
  class ShadowInfo < Settings
    DEFAULTS = {
      "DisplayShadows" => false, "UseSunForAllShading" => false, "SunDirection" => [-0.48, -0.64, 0.6],
      "Latitude" => 40.0, "Longitude" => -105.0, "TZOffset" => -7.0, "DaylightSavings" => false,
      "DayOfYear" => 264, "ShadowTime" => Time.utc(2026, 9, 21, 13, 30)
    }.freeze

    def initialize
      super(DEFAULTS) { |key| key == "DisplayShadows" ? report : Host.forward(:on_shadow_info_changed) }
    end

    def report = Host.forward(:set_shadows_enabled, self["DisplayShadows"] ? true : false)
  end

  class OptionsManager < Record
    DEFAULTS = {
      "PageOptions" => { "ShowTransition" => true, "TransitionTime" => 2.0 },
      "SlideshowOptions" => { "SlideTime" => 1.0 }
    }.freeze

    def initialize
      super
      DEFAULTS.each { |name, values| store(name, Settings.new(values) { report }) }
    end

    def [](name) = fetch(name)
    def report = Host.forward(:on_model_options_changed)
  end
end
