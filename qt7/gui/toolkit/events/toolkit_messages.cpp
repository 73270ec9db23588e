#include "qt7/gui/toolkit/events/toolkit_messages.h"

#include <X11/Intrinsic.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "qt7/foundation/log.h"
#include "qt7/gui/toolkit/motif/toolkit.h"
#include "qt7/gui/toolkit/toolkit_host.h"

namespace qt7 {
namespace {

std::string message_text(String name, String type, String message_class, String default_text,
                         String* values, Cardinal* count) {
  char text[1000] = "";
  XtAppGetErrorDatabaseText(toolkit().context, name, type, message_class, default_text, text,
                            sizeof text, nullptr);
  return fill_in(text, values, count ? *count : 0);
}

void main_xtwarning(String name, String type, String message_class, String default_text,
                    String* values, Cardinal* count) {
  const std::string text = message_text(name, type, message_class, default_text, values, count);
  lprintf(0, "main_xtwarning: %s\n", text.c_str());  // it says nothing to an operator
  XtAppWarning(toolkit().context, text.c_str());
}

void main_xterror(String name, String type, String message_class, String default_text,
                  String* values, Cardinal* count) {
  const std::string text = message_text(name, type, message_class, default_text, values, count);
  std::fprintf(stderr, "main_xterror: %s\n", text.c_str());
  lprintf(0, "main_xterror: %s\n", text.c_str());
  the_toolkit_host().end_after_toolkit_error();
}

// Such as a picture that was freed while a widget still shows it: no reason to end a measurement.
int log_display_error(Display* display, XErrorEvent* error) {
  char text[200] = "";
  XGetErrorText(display, error->error_code, text, sizeof text);
  lprintf(0, "X error: %s, request %d.%d, resource %lx\n", text, error->request_code,
          error->minor_code, error->resourceid);
  return 0;
}

// The display has gone, so no window can be touched any more.
int leave_without_display(Display*) {
  toolkit().display = nullptr;
  std::fprintf(stderr, "QT7: the display has gone\n");
  lprintf(0, "QT7: the display has gone\n");
  the_toolkit_host().end_without_display();
  return 0;
}

}  // namespace

std::string fill_in(std::string_view text, const char* const* values, unsigned count) {
  constexpr unsigned kMostValues = 10;
  count = values ? std::min(count, kMostValues) : 0;
  std::string result;
  for (unsigned next = 0; !text.empty();) {
    const std::size_t place = text.find("%s");
    result += text.substr(0, place);
    if (place == text.npos) break;
    result += next < count ? values[next++] : "%s";
    text.remove_prefix(place + 2);
  }
  return result;
}

void take_toolkit_messages() {
  XtAppSetWarningMsgHandler(toolkit().context, main_xtwarning);
  XtAppSetErrorMsgHandler(toolkit().context, main_xterror);
  XSetErrorHandler(log_display_error);
  XSetIOErrorHandler(leave_without_display);
}

}  // namespace qt7
