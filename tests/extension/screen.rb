require "fiddle/import"

# The window manager that a test's screen doesn't have.
module Screen
  extend Fiddle::Importer
  dlload "libX11.so.6"
  extern "void* XOpenDisplay(char*)"
  extern "int XCloseDisplay(void*)"
  extern "long XDefaultRootWindow(void*)"
  extern "long XInternAtom(void*, char*, int)"
  extern "int XQueryTree(void*, long, void*, void*, void*, void*)"
  extern "int XSendEvent(void*, long, int, long, void*)"

  CLIENT_MESSAGE = 33
  EVENT_SIZE = 192

  def self.close_windows
    display = XOpenDisplay(nil)
    root, parent, children, count = Array.new(4) { "\0" * 8 }
    XQueryTree(display, XDefaultRootWindow(display), root, parent, children, count)
    protocols, delete = %w[WM_PROTOCOLS WM_DELETE_WINDOW].map { |name| XInternAtom(display, name, 0) }
    Fiddle::Pointer.new(children.unpack1("Q"))[0, 8 * count.unpack1("L")].unpack("Q*").each do |window|
      event = [CLIENT_MESSAGE, 0, 0, 0, window, protocols, 32, delete].pack("Q*").ljust(EVENT_SIZE, "\0")
      XSendEvent(display, window, 0, 0, event)
    end
    XCloseDisplay(display)
  end
end
