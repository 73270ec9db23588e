// The toolkit's handles, for headers that only pass them on. Including <Xm/Xm.h> here would bring
// macros such as None and Bool into every file.
#pragma once
#include <cstdint>

typedef struct _WidgetRec* Widget;
typedef union _XEvent XEvent;
typedef union __XmStringRec* XmString;
typedef struct __XmRenderTableRec** XmFontList;
typedef struct _XDisplay Display;
typedef struct _XtAppStruct* XtAppContext;

namespace qt7 {

using Pixel = unsigned long;
using Pixmap = unsigned long;
using KeySym = unsigned long;
// Of all callbacks: the widget, what was given when the callback was added, the toolkit's reason.
using WidgetCallback = void (*)(Widget, void* data, void* reason);

// What the whole program shares of the toolkit. Filled by mrm_init; all null before.
struct Toolkit {
  XtAppContext context = nullptr;
  Display* display = nullptr;
  Widget toplevel = nullptr;
  Widget mainwin = nullptr;
  unsigned long colormap = 0;
  int language = 0;  // as configured; 6 writes two bytes a character
};
Toolkit& toolkit();

inline constexpr int kJapaneseInterface = 6;

}  // namespace qt7
