# What Ruby sees of the module: its classes, conversions and errors.
require "host_test"
require "weakref"

class BindingsTest < Host::Test
  include RAZE_Lumentide

  RAZE_Lumentide.init_api("SketchUp", "26.0", 1, Dir.home)

  # For each kind of parameter: a right argument, the type as errors name it, and wrong arguments with their errors.
  KINDS = {
    object: [nil],
    int: [5, "int", { "5" => :TypeError, 1.0 => :TypeError, 2**40 => :RangeError, 2**70 => :TypeError }],
    long: [2**62, "long long", { nil => :TypeError, 2**64 => :TypeError }],
    double: [2, "double", { "2" => :TypeError }],
    float: [Float::INFINITY, "float", { nil => :TypeError, 1e39 => :RangeError }],
    bool: [1, "bool", { nil => :TypeError, 1.0 => :TypeError, 2**40 => :TypeError }],
    text: ["a\0b", "std::string const &", { nil => :NullReferenceError, 5 => :TypeError }],
    point: [Point3d.new, "api::Point3d const &", { nil => :NullReferenceError, Vector3d.new => :TypeError }],
    vector: [Vector3d.new, "api::Vector3d const &", { nil => :NullReferenceError, [0, 0, 1] => :TypeError }],
    affine: [Affine3d.new, "api::Affine3d", { nil => :NullReferenceError, 5 => :TypeError }]
  }.freeze

  METHODS = {
    %i[] => %i[stop_plugin serialize match_viewport are_shadows_enabled on_shadow_info_changed clear_light_selection
               on_model_options_changed is_render_window_visible get_camera_config get_scatter_preview_version
               get_scatter_preview take_light_requests take_camera_requests start_plugin],
    %i[text] => %i[load_new_model],
    %i[text text] => %i[load_new_model_with_serialized_data],
    %i[affine] => %i[on_active_path_changed],
    %i[point point vector float bool float float bool bool float float] => %i[update_view],
    %i[object] => %i[on_material_add on_material_change select_material on_component_definition_added
                     on_component_definition_properties_changed entities_on_element_added on_parent_folder_changed
                     on_remove_all_layers select_lights on_selection_changed scatter_on_entities add_scatter_objects
                     on_environment_added on_environment_changed on_environment_set_current],
    %i[int] => %i[on_material_ref_changed on_material_remove on_component_definition_removed on_environment_removed
                  on_page_removed],
    %i[bool] => %i[set_shadows_enabled set_environment_tracking set_nishita_sun_tracking],
    %i[object int] => %i[entities_on_element_modified entities_on_element_removed on_layer_removed
                         on_layer_folder_removed],
    %i[object object] => %i[on_current_layer_changed on_layer_added on_layer_changed on_layer_folder_added
                            on_layer_folder_changed],
    %i[text object object object] => %i[on_skatter_composition_updated],
    %i[object double double] => %i[on_page_added on_page_changed],
    %i[object object double double double] => %i[on_frame_changed],
    %i[long long text] => %i[on_light_request_done],
    %i[long text] => %i[on_camera_request_done]
  }.flat_map { |kinds, names| names.map { |name| [name, kinds] } }.to_h.freeze

  RESULTS_WITHOUT_RENDERER = {
    serialize: "", are_shadows_enabled: false, is_render_window_visible: false, get_scatter_preview_version: 0,
    get_scatter_preview: "", take_light_requests: "[]", take_camera_requests: "[]"
  }.freeze

  def right_arguments(kinds) = kinds.map { |kind| KINDS[kind].first }

  def assert_error(type, message = nil, &)
    error = assert_raises(StandardError, &)
    assert_equal type, error.class.name.to_sym
    assert_equal message, error.message if message
    error.message
  end

  def test_each_method_takes_right_arguments
    assert_equal METHODS.keys.sort, SuModelManager.instance_methods(false).sort
    METHODS.except(:start_plugin, :get_camera_config).each do |name, kinds|
      assert_equal [name, RESULTS_WITHOUT_RENDERER[name]], [name, manager.send(name, *right_arguments(kinds))]
    end
    assert_empty Host::Log.take_sent
    assert_equal Encoding::BINARY, manager.take_light_requests.encoding
  end

  def test_each_method_counts_its_arguments
    METHODS.each do |name, kinds|
      [kinds.size - 1, kinds.size + 1].reject(&:negative?).each do |count|
        assert_error(:ArgumentError, "wrong # of arguments(#{count} for #{kinds.size})") do
          manager.send(name, *[nil] * count)
        end
      end
    end
  end

  def test_each_method_names_a_wrong_argument
    METHODS.each do |name, kinds|
      kinds.each_with_index do |kind, index|
        _, type, errors = KINDS[kind]
        errors&.each do |value, error|
          shown = value.inspect.size > 30 ? "#{value.inspect[0, 30]}..." : value.inspect
          message = "Expected argument #{index + 1} of type #{type}, but got #{value.class} #{shown}\n" \
                    "\tin SWIG method '#{name.to_s.split('_').map(&:capitalize).join}'"
          message.prepend("invalid null reference ") if error == :NullReferenceError
          assert_error(error, message) { manager.send(name, *right_arguments(kinds).tap { |all| all[index] = value }) }
        end
      end
    end
    assert_operator NullReferenceError, :<, RuntimeError
  end

  def test_an_argument_that_cannot_be_inspected_is_still_a_type_error
    assert_error(:TypeError) { manager.on_light_request_done(1, 2, BasicObject.new) }
  end

  def test_the_module_functions_check_their_arguments
    assert_error(:TypeError,
                 "Expected argument 0 of type std::string, but got NilClass nil\n\tin SWIG method 'api::InitAPI'") do
      RAZE_Lumentide.init_api(nil, "", true, "")
    end
    assert_error(:ArgumentError, "wrong # of arguments(1 for 0)") { RAZE_Lumentide.shutdown_api(1) }
    assert_match(/argument 1 of type std::vector< std::string,std::allocator< std::string > > const &, but got Array/,
                 assert_error(:TypeError) { RAZE_Lumentide.create_zip_archive("a.zip", ["a", 1], []) })
    assert_error(:NullReferenceError) { RAZE_Lumentide.create_zip_archive("a.zip", [], nil) }
    assert_error(:TypeError) { SuModelManager.new }
    refute_same manager, manager
  end

  def test_an_archive_holds_the_files_that_exist
    archive = File.join(Dir.home, "logs.zip")
    refute RAZE_Lumentide.create_zip_archive(archive, [__FILE__, __FILE__], ["a"])
    assert_equal ["error: Can't create the zip archive '#{archive}': 2 files for 1 names."], Host::Log.take.map(&:to_s)
    refute_path_exists archive

    assert RAZE_Lumentide.create_zip_archive(archive, [__FILE__, "missing"],
                                             StringVector.new(['in\\here.rb', "gone.rb"]))
    assert_equal ["in/here.rb"], File.binread(archive).scan(%r{in/here\.rb|gone\.rb}).uniq
    refute RAZE_Lumentide.create_zip_archive("/dev/full", [], []), "a full disk"
  end

  def test_values_have_defaults_fields_and_constructors
    assert_equal [0, 0, 0], Point3d.new.then { |p| [p.x, p.y, p.z] }
    assert_equal [1, 7, 3.5], Vector3d.new(1, 2, 3.5).tap { |v| v.y = 7 }.then { |v| [v.x, v.y, v.z] }
    assert_equal [0, 1, 2], [CameraConfig::ORTHOGRAPHIC, CameraConfig::PANORAMIC, CameraConfig::PERSPECTIVE]
    fields = %i[type hfov_degrees vfov_degrees autofocus ortho_height resolution_x resolution_y]
    [CameraConfig.new, manager.get_camera_config].each do |config|
      assert_equal [2, 0, 0, false, 0, 0, 0], fields.map { |field| config.send(field) }
    end
    assert_match(/argument 1 of type float.*'hfov_degrees'/m,
                 assert_error(:TypeError) { CameraConfig.new.hfov_degrees = "wide" })

    prototypes = "for overloaded method 'Point3d.new'.\nPossible C/C++ prototypes are:\n    Point3d.new()\n    " \
                 "Point3d.new(double x, double y, double z)\n"
    assert_error(:ArgumentError, "Wrong arguments #{prototypes}") { Point3d.new(1, 2) }
    assert_error(:ArgumentError, "Wrong arguments #{prototypes}") { Point3d.new(1, 2, "3") }
    assert_error(:ArgumentError, "Wrong # of arguments #{prototypes}") { Point3d.new(1, 2, 3, 4) }
    assert_error(:NullReferenceError, "invalid null reference in variable 'm' of type 'double [12]'") do
      Affine3d.new.m = nil
    end
  end

  def test_a_matrix_lives_as_long_as_a_pointer_to_its_numbers
    pairs = Array.new(100) { Affine3d.new(*1..12).then { |matrix| [matrix.m, WeakRef.new(matrix)] } }
    pointers, matrices = pairs.transpose
    GC.start

    assert matrices.all?(&:weakref_alive?)
    Affine3d.new.m = pointers.first
  end

  def test_a_string_vector_is_a_sequence_whose_blocks_may_leave
    names = StringVector.new(%w[a b]).tap { |vector| vector << "c" }

    assert_equal [%w[a b c], "c", %w[b]], [names.to_a, names[-1], names.select { |name| name == "b" }.to_a]
    assert_equal "a", names.each { |name| break name }
    assert_error(:KeyError) { names.map! { raise KeyError } }
    assert_raises(TypeError, ArgumentError) { names.push(1) }
    assert_raises(TypeError, ArgumentError) { StringVector.new(["a", 1]) }
    assert_equal %w[a b c], names.to_a
    assert_equal %w[a b c x y], names.insert(3, "x", "y").to_a
    assert_nil names.each { names.clear }.front
  end
end
