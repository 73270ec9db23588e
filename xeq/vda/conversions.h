// What vdaxlate can do. Each answers the number of points or a negative status.
#pragma once
#include <string_view>

#include "xeq/translate/translator.h"

namespace qt7::vda {

// A scan carries the rest of its file in remarks, and the file's layout in these comments, so that
// the file comes back with only the values of its points changed.
inline constexpr std::string_view kElementComment = "!! ";  // its number, label and count
inline constexpr std::string_view kLineCountComment = "!!SEQCNT ";
inline constexpr std::string_view kFirstNumberComment = "!!SEQSTA ";
inline constexpr std::string_view kIncrementComment = "!!SEQINC ";
inline constexpr int kLinesInRemark = 20;  // then the next begins

int VDAPointsToScan(const TranslatorOptions& options, const ConversionPaths& paths);
int ScanToVDA(const TranslatorOptions& options, const ConversionPaths& paths);
int VDAToPlot(const TranslatorOptions& options, const ConversionPaths& paths);
// No element gives a statement of a model: a file that can be read ends with kErrDrawingEmpty.
int VDAToLLF(const TranslatorOptions& options, const ConversionPaths& paths);

}  // namespace qt7::vda
