module Sketchup
  # Undo and redo. An edit is a step of its own, unless an operation is open.
  class History
    Change = Struct.new(:after, :before, :apply)

    def initialize
      @done = []
      @undone = []
    end

    # Calls the block with `after` now and for redo, and with `before` for undo.
    def perform(after, before, &apply)
      apply.call(after)
      change = Change.new(after, before, apply)
      @open ? @open << change : @done << [change]
      @undone.clear
    end

    def start
      commit
      @open = []
    end

    def commit
      @done << @open if @open&.any?
      @open = nil
    end

    def abort
      revert(@open) if @open
      @open = nil
    end

    # Makes the edits of the block one step.
    def as_one
      return yield if @open

      begin
        start
        yield
      ensure
        commit
      end
    end

    def undo
      commit
      step = @done.pop or return
      revert(step)
      @undone << step
      nil
    end

    def redo
      step = @undone.pop or return
      step.each { |change| change.apply.call(change.after) }
      @done << step
      nil
    end

    private

    def revert(step) = step.reverse_each { |change| change.apply.call(change.before) }
  end
end
