require "json"
require "host/lights"

# Plays the extension's scripts, and the host's main loop.
module Host
  METRES_PER_INCH = 0.0254

  autoload :Agent, "host/agent"

  class << self
    def sdk = Native::SDK
    def running? = @running ? true : false

    # Nil until the first start.
    def manager = RAZE_Lumentide.get_su_model_manager

    def start
      model = Sketchup.active_model
      model.active_path = nil if model&.active_path
      RAZE_Lumentide.init_api("SketchUp", Sketchup.version, true, File.dirname(Native::BUNDLE)) unless manager
      manager.start_plugin
      @running = true
      load_model if model
    end

    def stop
      @running = false
      manager&.stop_plugin
    end

    def save
      document = manager&.serialize
      Sketchup.active_model.document = document.force_encoding(Encoding::UTF_8) unless document.nil? || document.empty?
    end

    def new_model = open_model(Sketchup::Model.new)

    # One that was open before, as it was left; or nil, for none.
    def open_model(model)
      Sketchup.active_model.active_path = nil if Sketchup.active_model&.active_path
      Sketchup.active_model = model
      load_model if model && running?
      model
    end

    def pump(seconds)
      deadline = now + seconds
      pump_once
      pump_once while now < deadline
    end

    # Gives what the block gives once that is true.
    def pump_until(timeout: 240)
      deadline = now + timeout
      until (result = yield)
        raise "Gave up waiting after #{timeout} seconds." if now > deadline

        pump_once
      end
      result
    end

    # Runs the block in a thread, for work that waits for frames.
    def pump_during(timeout: 240, &block)
      thread = Thread.new(&block)
      thread.report_on_exception = false
      pump_until(timeout:) { !thread.alive? }
      thread.value
    end

    # Calls a tool of the agent server, and gives its JSON answer.
    def call_tool(name, **arguments) = pump_during { Agent.open { |agent| agent.call_json(name, **arguments) } }.first

    def picture(path, samples: 16)
      raise "There is no picture while the renderer doesn't run." unless manager&.is_render_window_visible

      manager.serialize # answered behind all that was sent
      _, note = pump_during(timeout: 700) do
        Agent.open do |agent|
          agent.call_json("save_render", path: File.expand_path(path), wait_for_samples: samples, timeout_seconds: 600)
        end
      end
      raise "The render didn't get its samples: #{note}" if note

      path
    end

    # Makes a call of the C API misbehave while the block runs. Results are numbers; 6 is SU_ERROR_GENERIC.
    def with_fault(call, result: 0, withheld: 0, null_reference: false)
      Native.set_fault(call, result, withheld, null_reference)
      yield
    ensure
      Native.set_fault(call, 0, 0, false)
    end

    # For the model's classes: what an observer would call.
    def forward(method, *arguments) = (manager&.public_send(method, *arguments) if running?)

    def report_edit_transform(transformation)
      rows = transformation.to_a.each_slice(4).to_a.transpose.first(3)
      manager&.on_active_path_changed(RAZE_Lumentide::Affine3d.new(*rows.flatten))
    end

    private

    def now = Process.clock_gettime(Process::CLOCK_MONOTONIC)

    def load_model
      model = Sketchup.active_model
      if model.document
        manager.load_new_model_with_serialized_data(model.path, model.document)
      else
        manager.load_new_model(model.path)
      end
      # What the loader leaves out, or the stored camera has replaced.
      [model.active_view, model.shadow_info, model.options, model.pages, model.environments].each(&:report)
    end

    def pump_once
      Native.run_due_timers
      serve_requests if running? && manager
      sleep 0.002 # Ruby's other threads run meanwhile
    end

    def serve_requests
      JSON.parse(manager.take_light_requests).each do |request|
        manager.on_light_request_done(request["id"], Lights.carry_out(request).persistent_id, "")
      rescue StandardError => e
        manager.on_light_request_done(request["id"], -1, e.message)
      end

      JSON.parse(manager.take_camera_requests).each do |request|
        move_camera(request["eye"], request["target"])
        manager.on_camera_request_done(request["id"], "")
      rescue StandardError => e
        manager.on_camera_request_done(request["id"], e.message)
      end
    end

    def move_camera(eye, target)
      view = Sketchup.active_model.active_view
      is_vertical = Geom.normalize(Geom.subtract(target, eye))[2].abs > 0.999_999
      camera = Sketchup::Camera.new(eye, target, is_vertical ? [0, 1, 0] : [0, 0, 1], view.camera.perspective?,
                                    view.camera.fov)
      camera.height = view.camera.height
      view.camera = camera
    end
  end
end
