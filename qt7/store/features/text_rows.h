// The texts that a record has by name, as CIR1.NAME: rows of the table of text extensions. A row's
// number is also the index of its value.
#pragma once
#include <cstdint>

namespace qt7::text_value {

// clang-format off
enum Row : uint8_t {
  name, time, reference_plane, command, variable,
  // Of the CAD model
  measured, line_table, text_table, dimension_table, frame_table, layer, block, view, colour,
  reference, polyline_file, polyline_path, text,
  picked, marked,              // of a pick on the screen
  line_type, line_symbol, line_scale, font, layer_line, layer_text, layer_colour,
  exception,                   // the statistics variable
  line_direction,
  old_name, new_name, min, max, sorted,  // of sorted features
  error, input,                // of a parsed text
  kRows
};
// clang-format on

}  // namespace qt7::text_value
