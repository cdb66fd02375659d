require "sketchup/entity"
require "sketchup/history"
require "sketchup/drawing_elements"
require "sketchup/entities"
require "sketchup/definitions"
require "sketchup/materials"
require "sketchup/layers"
require "sketchup/view"
require "sketchup/settings"
require "sketchup/pages"
require "sketchup/environments"
require "sketchup/selection"
require "sketchup/model"

# A small part of the host's Ruby API. The model lies in the objects that the C API reads, and each edit tells the
# extension of itself, as the observers of the extension's scripts would.
module Sketchup
  class << self
    attr_reader :active_model

    def active_model=(model)
      Native.active_model = @active_model = model
    end

    def version = "#{Native::SDK - 2000}.0.0"
    def undo = active_model.history.undo
    def redo = active_model.history.redo
  end
end
