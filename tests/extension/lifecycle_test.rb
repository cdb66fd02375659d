# From init_api to the end of the process. Most of it can happen only once, so it happens in children.
require "host_test"
require "open3"
require "tmpdir"
require_relative "screen"

class LifecycleTest < Host::Test
  RENDERING = <<~RUBY.freeze
    Sketchup.active_model.active_view.resize(64, 36)
    Sketchup.active_model.entities.add_face([0, 0, 0], [90, 0, 0], [0, 90, 0])
    Host.start
    Host.manager.match_viewport
    Host.save
    Host.pump(0.1)
  RUBY

  Child = Struct.new(:output, :status, :crash_reports)

  def play(script, environment = {})
    Dir.mktmpdir do |home|
      host = File.readlink("/proc/self/exe")
      output, status = Open3.capture2e({ "HOME" => home, **environment }, host, "-e", script, rlimit_core: 0)
      reports = Dir.glob("#{home}/**/.sentry-native/*.crash*").map { |path| File.read(path) }
      Child.new(output.scrub, status, reports)
    end
  end

  def test_the_api_starts_once_and_a_manager_does_not_outlive_it
    child = play(<<~RUBY, "DISPLAY" => nil)
      start = -> { RAZE_Lumentide.init_api("SketchUp", "26.1", false, Dir.home) }
      results = [Host.manager, start.call, start.call]
      kept = Host.manager
      RAZE_Lumentide.shutdown_api
      p [*results, start.call, Host.manager]
      kept.serialize
    RUBY

    assert_match(/Initialized the Lumentide SketchUp API \(SketchUp version 26.1\) .* log_debug=false/, child.output)
    assert_equal 1, child.output.scan("Initialized the Lumentide").size
    assert_includes child.output, "[nil, true, false, false, nil]"
    assert_includes child.output, "The Lumentide API has been shut down. (RuntimeError)"
    assert_equal 1, child.status.exitstatus
  end

  def test_the_api_starts_without_a_log_file
    child = play(<<~'RUBY')
      File.write("#{Dir.home}/Library", "in the way of the folder")
      p started: RAZE_Lumentide.init_api("SketchUp", "26.1", false, Dir.home)
    RUBY

    assert_includes child.output, "There will be no log file: "
    assert_includes child.output, "{:started=>true}"
    assert_predicate child.status, :success?
  end

  def test_a_missing_install_folder_ends_the_process
    child = play('RAZE_Lumentide.init_api("SketchUp", "26", true, "no\\\\where")')

    assert_match(/critical.*plugin_install_dir.ExistsAsDirectory\(\)/, child.output)
    assert_includes child.output, "The plugin install directory 'no/where' doesn't exist."
    assert_predicate child.status, :signaled?
  end

  def test_a_start_without_a_screen_leaves_the_host_alive
    child = play("Host.start; Host.pump_until { !Host.manager.is_render_window_visible }", "DISPLAY" => nil)

    assert_match(/error.*GLFW error/, child.output)
    assert_predicate child.status, :success?
  end

  def test_a_fault_that_ruby_survives_leaves_no_report_and_quitting_needs_no_shutdown
    child = play(<<~RUBY)
      #{RENDERING}
      nested = []
      1_000_000.times { nested = [nested] }
      begin
        Marshal.dump(nested)
      rescue SystemStackError
        p survived: Dir.glob("\#{Dir.home}/**/.sentry-native/*.crash").size
      end
      Host.pump(0.1)
    RUBY

    assert_includes child.output, "{:survived=>1}"
    assert_match(/Finished GUI loop.*Shutting down the application logger/m, child.output)
    assert_predicate child.status, :success?
    assert_empty child.crash_reports
  end

  def test_a_forked_child_that_ends_leaves_the_renderer_to_its_parent
    child = play(<<~RUBY)
      #{RENDERING}
      p forked: Process.wait2(fork { exit 3 }).last.exitstatus
      Host.call_tool("get_scene")
    RUBY

    assert_includes child.output, "{:forked=>3}"
    assert_predicate child.status, :success?
  end

  def test_a_crash_leaves_a_report
    child = play("#{RENDERING}Process.kill(:SEGV, Process.pid)\nsleep 60")

    assert_predicate child.status, :signaled?
    assert_match(/^SIGSEGV/, child.crash_reports.first)
  end

  def test_a_failing_call_of_the_host_ends_the_process_after_its_line
    child = play(<<~RUBY)
      #{RENDERING}
      Host.with_fault("SUModelGetShadowInfo", result: 12) { Host.manager.on_shadow_info_changed }
    RUBY

    assert_match(/critical.*SketchUp API failure: SU_ERROR_MODEL_INVALID/, child.output)
    assert_predicate child.status, :signaled?
  end

  def test_there_is_a_document_only_between_a_model_and_the_stop
    start_small
    manager.start_plugin
    assert manager.is_render_window_visible
    assert_equal "", manager.serialize

    model.materials.add("Grün")
    manager.load_new_model("house.skp")
    assert_kind_of Hash, JSON.parse(manager.serialize)

    Host.stop
    Host::Log.take
    assert_equal "", manager.serialize
    assert_equal ["error: No serialized scene data, the render window didn't store it."], Host::Log.take.map(&:to_s)
  end

  def test_the_document_outlasts_the_window
    start_small
    Host.save
    Screen.close_windows
    Host.pump_until { !manager.is_render_window_visible }

    2.times { assert_equal JSON.parse(model.document).keys, JSON.parse(manager.serialize).keys }
  end

  def test_a_save_does_not_wait_for_the_stored_scene
    start_small
    document = "#{manager.serialize}\n\n"
    manager.load_new_model_with_serialized_data("pavilion.skp", document)
    assert_equal document, manager.serialize
    Host.pump(0.5)
    refute_equal document, manager.serialize
  end

  def test_a_model_that_is_opened_without_a_renderer_keeps_its_own_document
    start_small
    Screen.close_windows
    Host.pump_until { !manager.is_render_window_visible }

    manager.load_new_model_with_serialized_data("pavilion.skp", "{ \"of\": \"the pavilion\" }\n")
    assert_equal "{ \"of\": \"the pavilion\" }\n", manager.serialize
    manager.load_new_model("shed.skp")
    assert_equal "", manager.serialize

    Host.start
    assert_kind_of Hash, JSON.parse(manager.serialize)
  end

  def test_the_scripts_read_the_render_camera_and_the_shadow_switch
    model.active_view.camera = Sketchup::Camera.new([0, -100, 0], [0, 0, 0], [0, 0, 1], true, 40)
    model.shadow_info["DisplayShadows"] = true
    start_small(200, 100)
    Host.save

    config = manager.get_camera_config
    assert_equal [2, 200, 100], [config.type, config.resolution_x, config.resolution_y]
    assert_in_delta 40, config.vfov_degrees, 0.01
    assert_in_delta 72.1, config.hfov_degrees, 0.1
    assert manager.are_shadows_enabled
    assert_operator manager.get_scatter_preview_version, :>=, 1

    parallel = Sketchup::Camera.new([0, -100, 0], [0, 0, 0], [0, 0, 1], false)
    parallel.height = 75
    model.active_view.camera = parallel
    Host.save
    assert_equal 0, manager.get_camera_config.type
    assert_in_delta 75, manager.get_camera_config.ortho_height, 0.01
  end
end
