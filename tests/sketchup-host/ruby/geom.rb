# Points and vectors are arrays of three numbers.
module Geom
  module_function

  def add(a, b) = a.zip(b).map(&:sum)
  def subtract(a, b) = add(a, scale(b, -1))
  def scale(vector, factor) = vector.map { |value| value * factor }
  def dot(a, b) = a.zip(b).sum { |x, y| x * y }
  def cross(a, b) = [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
  def length(vector) = Math.sqrt(dot(vector, vector))

  def normalize(vector)
    raise ArgumentError, "a vector of length zero has no direction" if length(vector).zero?

    scale(vector, 1 / length(vector))
  end

  # Sixteen numbers, column by column.
  class Transformation
    IDENTITY = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1].freeze

    def self.axes(origin, x, y, z) = new([*x, 0, *y, 0, *z, 0, *origin, 1])
    def self.translation(vector) = axes(vector, [1, 0, 0], [0, 1, 0], [0, 0, 1])
    def self.scaling(x, y = x, z = x) = axes([0, 0, 0], [x, 0, 0], [0, y, 0], [0, 0, z])

    # Rodrigues' formula, for each axis.
    def self.rotation(point, axis, radians)
      axis = Geom.normalize(axis)
      cos = Math.cos(radians)
      turned = [[1, 0, 0], [0, 1, 0], [0, 0, 1]].map do |v|
        [Geom.scale(v, cos), Geom.scale(Geom.cross(axis, v), Math.sin(radians)),
         Geom.scale(axis, Geom.dot(axis, v) * (1 - cos))].transpose.map(&:sum)
      end
      axes(point, *turned) * translation(Geom.scale(point, -1))
    end

    # From sixteen numbers, a point to move to, or another transformation.
    def initialize(values = IDENTITY)
      values = values.to_a
      values = [*IDENTITY.first(12), *values, 1] if values.size == 3
      raise ArgumentError, "a transformation has 16 numbers, not #{values.size}" unless values.size == 16

      @values = values.map(&:to_f)
    end

    def to_a = @values.dup
    def ==(other) = other.is_a?(Transformation) && to_a == other.to_a
    def origin = @values[12, 3]
    def columns = [0, 4, 8].map { |first| @values[first, 3] }

    # With a transformation, which is applied first, or with a point.
    def *(other)
      return apply([*other, 1]).first(3) unless other.is_a?(Transformation)

      Transformation.new(other.to_a.each_slice(4).flat_map { |column| apply(column) })
    end

    def inverse
      x, y, z = columns
      determinant = Geom.dot(x, Geom.cross(y, z))
      rows = [Geom.cross(y, z), Geom.cross(z, x), Geom.cross(x, y)].map { |row| Geom.scale(row, 1 / determinant) }
      Transformation.axes(rows.map { |row| -Geom.dot(row, origin) }, *rows.transpose)
    end

    private

    def apply((x, y, z, w))
      Array.new(4) { |row| @values[row] * x + @values[4 + row] * y + @values[8 + row] * z + @values[12 + row] * w }
    end
  end
end
