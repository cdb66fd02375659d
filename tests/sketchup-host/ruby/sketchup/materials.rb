module Sketchup
  # Pixels in memory: R, G, B, A, the top row first.
  class ImageRep
    attr_reader :width, :height, :bits_per_pixel, :row_padding, :data

    def set_data(width, height, bits_per_pixel, row_padding, data)
      @width, @height, @bits_per_pixel, @row_padding, @data = width, height, bits_per_pixel, row_padding, data
      self
    end
  end

  class Texture < Record
    reader :filename

    # One repetition covers `width` by `height` inches.
    def initialize(filename, image, width = 10, height = width)
      super()
      store_all(filename:, scale: [1.0 / width, 1.0 / height], pixel_size: [image.width, image.height],
                bits_per_pixel: image.bits_per_pixel, row_padding: image.row_padding, data: image.data)
    end
  end

  class Material < Entity
    MATERIAL_SOLID = WORKFLOW_CLASSIC = NORMAL_STYLE_OPENGL = 0
    MATERIAL_TEXTURED = WORKFLOW_PBR_METALLIC_ROUGHNESS = NORMAL_STYLE_DIRECTX = 1

    reader :texture, :alpha, :workflow
    property :name, :normal_style
    property :metallic_factor, :roughness_factor, :normal_scale, convert: :to_f

    def initialize(model, name)
      super(model, Native::Kind::MATERIAL, name:, type: MATERIAL_SOLID, color: [255, 255, 255], alpha: 1.0,
                                           use_alpha: false, colorize_deltas: [0, 0, 0], workflow: WORKFLOW_CLASSIC)
    end

    def color = fetch(:color).map(&:to_i)

    def color=(color)
      edit(color: color.to_a.first(3).map { |byte| byte.clamp(0, 255) })
    end

    def alpha=(alpha)
      edit(alpha: alpha.to_f, use_alpha: alpha < 1)
    end

    # An ImageRep, [ImageRep, width, height] or nil.
    def texture=(source)
      edit(texture: make_texture(source, name), type: source ? MATERIAL_TEXTURED : MATERIAL_SOLID)
    end

    # Each of these makes it a physically based material.
    { metalness: :metallic, roughness: :roughness, normal: :normal }.each do |channel, map|
      define_method("#{channel}_enabled=") do |enabled|
        edit("#{channel}_enabled": enabled, workflow: WORKFLOW_PBR_METALLIC_ROUGHNESS)
      end
      define_method("#{map}_texture=") { |source| edit("#{map}_texture": make_texture(source, "#{name} #{map}")) }
    end

    private

    def make_texture(source, stem) = source && Texture.new("#{stem}.png", *source)
    def added = Host.forward(:on_material_add, self)
    def changed = Host.forward(:on_material_change, self)
    def removed = Host.forward(:on_material_remove, entityID)
  end

  class Materials < Collection
    attr_reader :current

    def initialize(model) = super(model, :materials)
    def add(name = "Material") = Material.new(@model, name).enter(@model, @list)

    def current=(material)
      Host.forward(:select_material, @current = material)
    end

    def remove(material)
      @model.history.as_one do
        @model.elements.each { |element| element.material = nil if element.material.equal?(material) }
        material.leave
      end
    end
  end
end
