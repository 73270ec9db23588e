// The state of the contour editor, and the parts of its window.
#pragma once
#include <string>

#include "cedit/source/contour.h"
#include "cedit/source/picture.h"
#include "qt7/gui/toolkit/motif/toolkit.h"

namespace qt7::cedit {

struct Editor {
  Contour contour;
  bool read_only = false;
  std::string curr_cont_path, curr_cont_file;  // on this machine's disk
  int64_t file_time_ns = -1;                   // of that file, as it was read or saved
  Rows rows;
  Representation representation;
};
Editor& editor();

// Table and picture anew. The table begins as near to that point as it can.
void show_from(int first_point);
void show_contour();

// Type from the installation's font list.
XmFontList large_font();
XmFontList medium_font();
XmFontList small_font();
XmFontList number_font();

// main_window.cpp
void create_main_window(Widget form);
void SetState(bool loaded);  // with the window's title

// drawing_area.cpp
void create_da(Widget pane);
void update_graphic();
void refplnCallback(std::string_view plane);
void set_zoom_picking(bool on);  // off: the whole contour again

// point_table.cpp
void create_numeric(Widget pane);
void update_numeric();

// file_menu.cpp
bool OpenScanFile(const std::string& path, int loading_line);  // a failure is shown
void fileNew();
void fileOpen();
void fileSave();
void SaveAsCallback();

// edit_dialogs.cpp
void pointPbCb(int row);
void deleteCallback();
void insertCallback();
void configDisplayCallback();
void configContourCallback();

}  // namespace qt7::cedit
