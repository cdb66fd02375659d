/*
 * Runs an Xvfb server as a child process, points DISPLAY at it, and acts on the window of a
 * program shown there. The constructor waits until the server accepts connections, so a program
 * started afterwards inherits a working display. Input is sent to the window as synthetic events,
 * and results are read back from its pixels. Coordinates count from the upper left corner of the
 * window that FindWindow returns. The other methods use the connection directly, so IsValid has to
 * be true and, for input and pixels, a window has to be visible.
 */
#pragma once

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <optional>
#include <string>
#include <utility>
#include <vector>

// A screen of its own for a test, and the hands of a user at it.
class VirtualScreen {
 public:
  VirtualScreen() {
    int ready[2];
    if (pipe(ready) != 0) return;
    // The server must inherit the writing end, whose number it gets as an argument, but not the
    // reading end.
    fcntl(ready[0], F_SETFD, FD_CLOEXEC);
    std::string number = std::to_string(ready[1]);
    const char* arguments[] = {"Xvfb", "-displayfd", number.c_str(), "-screen", "0", "2600x1900x24", nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    const bool started =
        posix_spawnp(&server_, arguments[0], &actions, nullptr, const_cast<char**>(arguments), environ) == 0;
    posix_spawn_file_actions_destroy(&actions);
    // Our copy of the writing end has to go before the read. As long as it is open, the read would
    // wait forever for a server that ended early.
    close(ready[1]);

    // The server writes its number once it serves, or closes the pipe when it ends.
    char text[16] = {};
    // One byte stays zero as the end of the text. The number comes with a line break, where atoi
    // stops: "99\n" becomes ":99".
    if (started && read(ready[0], text, sizeof(text) - 1) > 0) {
      setenv("DISPLAY", (":" + std::to_string(std::atoi(text))).c_str(), 1);
      display_ = XOpenDisplay(nullptr);
    }
    close(ready[0]);
  }
  ~VirtualScreen() {
    // The connection is closed before its server goes away, because Xlib ends the process when it
    // finds a connection broken.
    if (display_) XCloseDisplay(display_);
    // Without a server there is nothing to stop, and kill with 0 would signal our own process
    // group.
    if (server_ <= 0) return;
    kill(server_, SIGTERM);
    // Waiting collects the ended child, which would otherwise stay behind as a zombie.
    waitpid(server_, nullptr, 0);
  }

  bool IsValid() const { return display_ != nullptr; }

  // What the user set in the desktop for a screen of fine pixels.
  void SetContentScale(int scale) {
    // 96 dots per inch are scale 1, so scale 2 writes 192. Xlib reads this property when a program
    // connects, so it has to be set before the program starts.
    const std::string resources = "Xft.dpi:\t" + std::to_string(96 * scale) + "\n";
    XChangeProperty(display_, DefaultRootWindow(display_), XA_RESOURCE_MANAGER, XA_STRING, 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(resources.data()), static_cast<int>(resources.size()));
    XSync(display_, False);
  }

  // The newest window of a program.
  ::Window FindWindow() {
    ::Window root, parent, *children = nullptr;
    unsigned int count = 0;
    XQueryTree(display_, DefaultRootWindow(display_), &root, &parent, &children, &count);
    const std::vector<::Window> windows(children, children + count);
    XFree(children);
    // The server lists windows from the bottom of the stack to the top, so the search runs
    // backwards. Windows that are not visible are passed over, and 0 means that none is left.
    for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
      XWindowAttributes attributes;
      XGetWindowAttributes(display_, *window, &attributes);
      if (attributes.map_state == IsViewable) return *window;
    }
    return 0;
  }

  void MovePointer(int x, int y) {
    XEvent event{};
    // This only tells the window about a motion. The server's own pointer stays where it is.
    event.xmotion = {.type = MotionNotify, .window = FindWindow(), .x = x, .y = y, .same_screen = True};
    Send(event, PointerMotionMask);
  }

  void Click(int x, int y) {
    MovePointer(x, y);
    XEvent event{};
    event.xbutton = {.type = ButtonPress, .window = FindWindow(), .x = x, .y = y, .button = 1, .same_screen = True};
    Send(event, ButtonPressMask);
    // The same event serves as the release, with the window and position already filled in.
    event.type = ButtonRelease;
    Send(event, ButtonReleaseMask);
  }

  void Resize(unsigned int width, unsigned int height) {
    XResizeWindow(display_, FindWindow(), width, height);
    XSync(display_, False);
  }

  // What the button of a window's frame does.
  void Close() {
    XEvent event{};
    event.xclient = {.type = ClientMessage,
                     .window = FindWindow(),
                     .message_type = XInternAtom(display_, "WM_PROTOCOLS", False),
                     .format = 32};
    // This asks the program to close, as a window manager would, and the program decides what to
    // do. With an empty mask the event goes to the client that created the window.
    event.xclient.data.l[0] = static_cast<long>(XInternAtom(display_, "WM_DELETE_WINDOW", False));
    Send(event, NoEventMask);
  }

  // The colour of a pixel of the window as 0xRRGGBB.
  unsigned long GetPixel(int x, int y) {
    XImage* image = XGetImage(display_, FindWindow(), x, y, 1, 1, AllPlanes, ZPixmap);
    const unsigned long color = XGetPixel(image, 0, 0) & 0xFFFFFF;
    XDestroyImage(image);
    return color;
  }

  // The first pixel of this colour in a part of the window, row by row.
  std::optional<std::pair<int, int>> FindPixel(unsigned long color, int x, int y, int width, int height) {
    // The whole part is fetched at once instead of pixel by pixel. It has to lie within the
    // window, or the server refuses the request.
    XImage* image = XGetImage(display_, FindWindow(), x, y, static_cast<unsigned>(width), static_cast<unsigned>(height),
                              AllPlanes, ZPixmap);
    std::optional<std::pair<int, int>> found;
    for (int i = 0; i < width * height && !found; ++i) {
      // At width 10, i = 23 is column 3 of row 2. The result is counted from the window's corner
      // again, not from the part's.
      if ((XGetPixel(image, i % width, i / width) & 0xFFFFFF) == color) found = {x + i % width, y + i / width};
    }
    XDestroyImage(image);
    return found;
  }

 private:
  void Send(XEvent& event, long mask) {
    XSendEvent(display_, event.xany.window, False, mask, &event);
    // Without this the event could stay in Xlib's buffer. It waits for the server, not for the
    // program to react.
    XSync(display_, False);
  }

  pid_t server_ = 0;
  Display* display_ = nullptr;
};
