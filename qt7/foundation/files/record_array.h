// Databases that are plain arrays of records.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/raw_records.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/log.h"
#include "qt7/foundation/safe_file.h"

namespace qt7 {

// Reads a file of "/u/qt7/database/". An incomplete last record is dropped, and the log says so.
template <typename Record>
int read_record_array(std::string_view file, std::vector<Record>& records) {
  const std::string path = GetLangDb(file);
  std::string bytes;
  records.clear();
  if (read_file(path, bytes) != kOk) {
    BuildErrorStr(kErrFileMissing, path);
    return kErrFileMissing;
  }
  if (bytes.size() % sizeof(Record) != 0)
    lprintf(0, "%s: damaged, its last record is incomplete\n", path.c_str());
  records = whole_records<Record>(bytes);
  return kOk;
}

}  // namespace qt7
