require "host_test"
require "zlib"

# For tests that look at the render of the host's model.
module RenderedModel
  SIDE = 100 # pixels; the camera's editor allows no fewer

  def start_square = start_small(SIDE, SIDE)
  def square(x, y = 0, z = 0, side = 10) = [[x, y, z], [x + side, y, z], [x + side, y + side, z], [x, y + side, z]]
  def at(x, y = 0, z = 0) = Geom::Transformation.translation([x, y, z])
  def paint(name, color) = model.materials.add(name).tap { |material| material.color = color }

  # Without perspective, `height` inches from the bottom of the picture to its top.
  def look_down(x, y, height)
    camera = Sketchup::Camera.new([x, y, 1000], [x, y, 0], [0, 1, 0], false)
    camera.height = height
    model.active_view.camera = camera
  end

  def show(method)
    Host.call_tool("set_render_settings", method:, samples: 16)
    Host.call_tool("set_post_processing", auto_exposure: false, denoise: false)
  end

  # The rows of the render from the top, each pixel as bytes of red, green and blue.
  def pixels = read_png(File.binread(Host.picture(File.join(Dir.home, "render.png"))))

  private

  def read_png(file)
    chunks = Hash.new { |hash, type| hash[type] = "".b }
    position = 8
    while position < file.size
      length, type = file.unpack("Na4", offset: position)
      chunks[type] << file[position + 8, length]
      position += length + 12
    end
    width, _height, _depth, color_type = chunks["IHDR"].unpack("NNCC")
    channels = color_type == 6 ? 4 : 3

    above = [0] * (width * channels)
    Zlib.inflate(chunks["IDAT"]).bytes.each_slice(width * channels + 1).map do |filter, *row|
      row.each_index do |i|
        left, corner = i < channels ? [0, 0] : [row[i - channels], above[i - channels]]
        paeth = [left, above[i], corner].min_by { |value| (left + above[i] - corner - value).abs }
        row[i] = (row[i] + [0, left, above[i], (left + above[i]) / 2, paeth][filter]) % 256
      end
      (above = row).each_slice(channels).map { |pixel| pixel.first(3) }
    end
  end
end
