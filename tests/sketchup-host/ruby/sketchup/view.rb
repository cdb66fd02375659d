module Sketchup
  class Camera < Record
    reader :eye, :target, :up, :fov, :height

    # The field of view is vertical. Without perspective, the height is what it covers at the target.
    def initialize(eye = [300, -400, 200], target = [0, 0, 0], up = [0, 0, 1], perspective = true, fov = 30)
      super()
      height = 2 * Geom.length(Geom.subtract(target, eye)) * Math.tan(fov * Math::PI / 360)
      store_all(eye:, target:, up:, perspective:, fov: fov.to_f, height:, fov_is_height: true, is_2d: false)
    end

    def perspective? = fetch(:perspective)
    def copy = Camera.new(eye, target, up, perspective?, fov).tap { |camera| camera.height = height }

    def height=(inches)
      store(:height, inches.to_f)
    end
  end

  class View
    attr_reader :vpwidth, :vpheight

    def initialize(model)
      @model = model
      @vpwidth = 1280
      @vpheight = 720
      model.store(:camera, Camera.new)
    end

    def camera = @model.fetch(:camera)

    def camera=(camera)
      @model.store(:camera, camera.copy)
      report
    end

    # What dragging the corner of the host's window does.
    def resize(width, height)
      @vpwidth = width
      @vpheight = height
      report
    end

    def report
      eye, target = [camera.eye, camera.target].map do |point|
        RAZE_Lumentide::Point3d.new(*Geom.scale(point, Host::METRES_PER_INCH))
      end
      Host.forward(:update_view, eye, target, RAZE_Lumentide::Vector3d.new(*camera.up), camera.fov, true,
                   vpwidth, vpheight, camera.perspective?, false, camera.height, 1)
    end
  end
end
