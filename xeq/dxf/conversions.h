// What dxfxlate can do. Each answers a count or a negative status.
#pragma once
#include <string>
#include <vector>

#include "xeq/translate/translator.h"

namespace qt7::dxf {

int DXFPointsToScan(const TranslatorOptions& options, const ConversionPaths& paths);
int DXFCurvesToScan(const TranslatorOptions& options, const ConversionPaths& paths);
int ScanToDXF(const TranslatorOptions& options, const ConversionPaths& paths);
int DXFToLLF(const TranslatorOptions& options, const ConversionPaths& paths);   // 0
int LLFToDXF(const TranslatorOptions& options, const ConversionPaths& paths);   // outside blocks
int DXFToPlot(const TranslatorOptions& options, const ConversionPaths& paths);  // 0

// The lines with which a model, or a drawing made here, says where it comes from. Ask for them
// before reading the source.
std::vector<std::string> origin_comments(const std::string& drawing, const std::string& source);

}  // namespace qt7::dxf
