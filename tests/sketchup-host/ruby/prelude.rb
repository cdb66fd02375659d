# What a script finds when it begins: the bundle, the host's classes and an empty model.
require Native::BUNDLE
require "geom"
require "sketchup"
require "host"

Host.new_model
