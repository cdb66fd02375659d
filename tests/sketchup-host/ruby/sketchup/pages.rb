module Sketchup
  # A scene: the camera and the shadows as they were when it was added or updated.
  class Page < Entity
    USES = %i[use_camera use_shadow_info use_rendering_options use_axes use_hidden use_hidden_geometry
              use_hidden_objects use_hidden_layers use_section_planes include_in_animation].freeze

    reader :camera, :shadow_info
    property :name, :description
    property :delay_time, :transition_time, convert: :to_f
    switch(*USES)

    def initialize(model, name)
      super(model, Native::Kind::SCENE, name:, flags: 0xfff, delay_time: -1.0, transition_time: -1.0,
                                        **USES.to_h { |use| [use, true] })
      store_all(**snapshot)
    end

    def update = edit(snapshot)
    def added = Host.forward(:on_page_added, self, delay_time, transition_time)

    private

    def snapshot = { camera: model.active_view.camera.copy, shadow_info: Settings.new(model.shadow_info.to_h) }
    def changed = Host.forward(:on_page_changed, self, delay_time, transition_time)
    def removed = Host.forward(:on_page_removed, entityID)
  end

  class Pages < Collection
    def initialize(model) = super(model, :pages)
    def add(name = "Scene #{size + 1}") = Page.new(@model, name).enter(@model, @list)
    def erase(page) = page.leave
    def selected_page = (@selected if @selected&.valid?)

    def selected_page=(page)
      previous = selected_page
      @selected = page
      @model.active_view.camera = page.camera if page&.use_camera?
      report_selected(previous)
    end

    def report
      each(&:added)
      report_selected(nil) if selected_page
    end

    private

    def report_selected(previous)
      Host.forward(:on_frame_changed, previous, @selected, 1, @selected&.delay_time || -1,
                   @selected&.transition_time || -1)
    end
  end
end
