// NAME.EXT of the model's records. index is the row of the interpreter's tables of extensions;
// a subscript counts from 1, and is 0 where none was written. Numbers are displayed ones.
#pragma once
#include "qt7/cad/model/records.h"

namespace qt7::cad {

[[nodiscard]] int CadGetFeatAxisValue(int index, const CadFeatureRec& record, int subscript,
                                      double& value);
[[nodiscard]] int CadGetTableAxisValue(int index, const CadTableRec& entry, double& value);
[[nodiscard]] int StrCadGetFeatAxisValue(int index, const CadFeatureRec& record, int subscript,
                                         std::string& text);
[[nodiscard]] int StrCadGetTableAxisValue(int index, const CadTableRec& entry, std::string& text);

// The caller draws and stores the record. A value of a feature's table is stored here.
[[nodiscard]] int CadPutFeatAxisValue(int index, CadFeatureRec& record, int subscript,
                                      double value);
[[nodiscard]] int CadPutTableAxisValue(int index, CadTableRec& entry, double value);
[[nodiscard]] int StrCadPutFeatAxisValue(int index, CadFeatureRec& record, int subscript,
                                         std::string_view text);
[[nodiscard]] int StrCadPutTableAxisValue(int index, CadTableRec& entry, std::string_view text);

// The feature's own table, else the line or text table of its layer; or the layer itself.
// kErrExtension when it has neither.
[[nodiscard]] int table_of(const CadFeatureRec& record, int32_t kind, CadTableRec& entry);
[[nodiscard]] int UpdateCadTable(CadTableRec& entry);  // stores it and redraws

}  // namespace qt7::cad
