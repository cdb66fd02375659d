# For tests that are played in the host: Minitest, and a way to read the log.
require "minitest"
require "tempfile"

module Host
  # The log goes to the standard output, which a file takes over here; Ruby's own output goes where it went.
  module Log
    Line = Struct.new(:level, :text, :main_thread) do
      def to_s = "#{level}: #{text}"
    end

    class << self
      def capture
        $stdout = STDOUT.dup
        $stdout.sync = true
        Tempfile.create do |file|
          STDOUT.reopen(file.path, "a")
          @file = File.open(file.path, encoding: Encoding::UTF_8)
        end
      end

      # The lines since the last call.
      def take
        lines = read_all_written.scrub.scan(/^\[[-\d :.]+\] \[(\w+)\] \[(\d+)\] (.*)/)
        lines.map { |level, thread, text| Line.new(level, text, thread.to_i == Process.pid) }
      end

      # The types of the messages that were sent since the last call, without "Message".
      def take_sent = take.filter_map { |line| line.text[/\] Sending (\w+)Message/, 1] }

      private

      # A thread of its own writes the log, so this logs a line and waits for it.
      def read_all_written
        text = @file.read
        return text unless Host.manager

        RAZE_Lumentide.create_zip_archive("end of the log", [""], [])
        text << @file.read until text.sub!(/^.*'end of the log'.*\n/, "") || !sleep(0.001)
        text
      end
    end
  end

  # Each test begins with an empty model and no renderer, and fails with the last lines of the log.
  class Test < Minitest::Test
    def model = Sketchup.active_model
    def manager = Host.manager

    # Starts with a render of that size, which takes less time than a whole one.
    def start_small(width = 64, height = 36)
      model.active_view.resize(width, height)
      Host.start
      manager.match_viewport
    end

    def before_setup
      Host.new_model
      Log.take
    end

    def after_teardown
      Host.stop
      puts "", "The log of #{name} ends:", Log.take.last(30) unless passed? || skipped?
    end
  end
end

Host::Log.capture
Minitest.autorun
