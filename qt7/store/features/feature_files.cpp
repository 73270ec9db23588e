#include "qt7/store/features/feature_files.h"

#include <unistd.h>

#include <cmath>
#include <cstring>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "qt7/foundation/alloc.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/files/record_file.h"
#include "qt7/foundation/language/lang_texts.h"
#include "qt7/foundation/operator.h"
#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/features/feature_names.h"
#include "qt7/store/roles/cad_model.h"

namespace qt7 {

namespace {

constexpr const char* kOwner = "feature_files";
constexpr int kReplaceQuestion = 99;

// The file that WriteFeatureDataWA keeps open between its calls.
struct StepwiseFile {
  std::unique_ptr<SafeFile> replacing;  // a new file takes the old one's place when it is closed
  FILE* file = nullptr;                 // or one that is appended to
  std::string path;
  int close() {
    if (const auto complete = std::move(replacing)) return complete->commit();
    FILE* closing = std::exchange(file, nullptr);
    return closing && TKfclose(kOwner, closing) != 0 ? kErrWrite : kOk;
  }
};
StepwiseFile WFDWA;

int confirm_replacing(std::string_view name, bool confirm, std::string& path) {
  if (const int bad = f_MakeName(name, kFeatureFile, path)) return bad;
  if (!confirm || file_size(path) <= 0) return kOk;
  return the_operator().DoFileConfirm(kReplaceQuestion, "", name) == 0 ? kOk : kErrRefused;
}

int write_empty(const std::string& path) {
  FileHead head;
  f_SetFileHead(kFeatureFile, head);
  return replace_file(path, {reinterpret_cast<const char*>(&head), sizeof head});
}

int open_for_replacing(std::string_view name, bool confirm) {
  std::string path;
  if (const int bad = confirm_replacing(name, confirm, path)) return bad;
  auto file = std::make_unique<SafeFile>();
  if (const int bad = file->open(path)) return bad;
  FileHead head;
  f_SetFileHead(kFeatureFile, head);
  if (file->write(&head, sizeof head) != 0) return kErrWriteHead;
  WFDWA.replacing = std::move(file);
  return kOk;
}

// A program that was killed while it appended has left half a record, which would shift all others.
int cut_to_whole_records(const std::string& path) {
  const int64_t size = file_size(path);
  const int64_t rest = (size - int64_t{sizeof(FileHead)}) % int64_t{sizeof(FeatureRec)};
  return rest == 0 || truncate(real_path(path).c_str(), size - rest) == 0 ? kOk : kErrWrite;
}

int open_for_appending(const std::string& path) {
  WFDWA.file = TKfopen(kOwner, path.c_str(), "a+");
  WFDWA.path = path;
  return WFDWA.file ? kOk : kErrOpen;
}

// Makes the file ready for further records of the current version.
int prepare_appending(std::string_view name, std::string& path) {
  if (const int bad = f_MakeName(name, kFeatureFile, path)) return bad;
  FileHead head;
  const int state = f_ReadOpen(name, kFeatureFile, head);
  if (state == kOk) {
    f_ReadClose();
    return cut_to_whole_records(path);
  }
  if (state == kErrFileMissing || state == kErrHeadUnreadable || state == kErrOnlyHead)
    return write_empty(path);
  if (state != kErrFileVersion) return state;
  const int copied = f_CopyBlind(path, "/u/tmp/QT7_OLDFEAT");
  return copied == kOk ? kErrFileVersion : copied;
}

// After a failure the file ends where it ended before: half a record would shift all that follow.
template <typename Write>
int append_whole(Write write) {
  if (WFDWA.replacing) {
    const int result = write(WFDWA.replacing->stream());
    if (result != kOk && result != kErrNoFeature) WFDWA.replacing.reset();
    return result;
  }
  if (!WFDWA.file) return kErrOpen;
  const int file = fileno(WFDWA.file);
  const off_t size = lseek(file, 0, SEEK_END);
  const int result = write(WFDWA.file);
  if (result != kErrWrite) return result;
  (void)WFDWA.close();
  return truncate(real_path(WFDWA.path).c_str(), size) == 0 ? result : kErrSeek;
}

int append_all() {
  const int result = append_whole(DumpFeaturesToFile);
  const int closed = WFDWA.close();
  return result == kOk ? closed : result;
}

// Reads the records of a feature file of any version.
class FeatureReader {
 public:
  ~FeatureReader() {
    if (file_) TKfclose(kOwner, file_);
  }
  int open(std::string_view name) {
    int result = kOk;
    for (const int kind : kFeatureFileVersions) {
      FileHead head;
      result = f_ReadOpen(name, kind, head);
      if (result == kErrFileVersion) continue;
      if (result != kOk) return result;
      // Storing a feature may run commands that read other files, so this one is kept apart.
      f_ReadClose();
      std::string path;
      if (const int bad = f_MakeName(name, kind, path)) return bad;
      file_ = TKfopen(kOwner, path.c_str(), "r");
      if (!file_ || std::fseek(file_, sizeof head, SEEK_SET) != 0) return kErrFileMissing;
      version_ = head.version;
      record_.resize(file_kind(kind)->record_size);
      return kOk;
    }
    return result;
  }
  // kErrEndOfFile after the last one, kErrRead when the file ends within a record.
  int next(FeatureRec& feature) {
    const std::size_t size = std::fread(record_.data(), 1, record_.size(), file_);
    if (size < record_.size()) return size > 0 || std::ferror(file_) ? kErrRead : kErrEndOfFile;
    MapFeatureToCurrentVersion(version_, record_.data(), feature);
    return kOk;
  }

 private:
  FILE* file_ = nullptr;
  int version_ = 0;
  std::vector<char> record_;
};

struct CadQuiet {
  CadQuiet() { the_cad_model().QT7FeatToCadIgnore(true); }
  ~CadQuiet() {
    the_cad_model().QT7FeatToCadIgnore(false);
    the_cad_model().CadRedraw(false);
  }
};

// In the order of the file. Of several records of a name, as in a file that was appended to, the
// last one counts.
template <typename Use>
int for_each_record(std::string_view file, Use use) {
  FeatureReader reader;
  int result = reader.open(file);
  FeatureRec feature;
  while (result == kOk) {
    result = reader.next(feature);
    if (result == kOk) result = use(feature);
  }
  return result == kErrEndOfFile ? kOk : result;
}

int find_in_file(std::string_view file, std::string_view feature, FeatureRec& record) {
  bool found = false;
  const int error = for_each_record(file, [&](const FeatureRec& read) {
    if (read.name != feature) return kOk;
    record = read;
    found = true;
    return kOk;
  });
  return error || found ? error : kErrNoFeature;
}

// Names with lower-case letters belong to the CAD model and the system.
bool has_lower_case(std::string_view name) {
  const bool japanese = language_letter() == 'k';
  for (std::size_t i = 0; i < name.size(); ++i) {
    if (japanese && static_cast<unsigned char>(name[i]) >= 0x7f)
      ++i;  // two bytes make one character
    else if (name[i] >= 'a' && name[i] <= 'z')
      return true;
  }
  return false;
}

// The record that is stored last is the current feature afterwards.
template <typename Wanted>
int store_from_file(std::string_view file, Wanted wanted) {
  const CadQuiet quiet;
  return for_each_record(file, [&wanted](const FeatureRec& feature) {
    return wanted(feature) ? UpdateFeatureFile(CurFeat = feature) : kOk;
  });
}

template <typename T>
void take(const void* old, std::size_t offset, T& field) {
  std::memcpy(&field, static_cast<const char*>(old) + offset, sizeof field);
}

template <std::size_t N>
void take(const void* old, std::size_t offset, FixedText<N>& field) {
  const char* text = static_cast<const char*>(old) + offset;
  field = std::string_view(text, strnlen(text, N));
}

}  // namespace

bool is_merged(std::string_view name, int32_t id, int32_t kind) {
  return !(id & (kCadTable | kCadFeature)) && (kind == 0 || ElementMatches(id, kind)) &&
         !has_lower_case(name);
}

int WriteFeatureData(std::string_view name, bool confirm) {
  (void)WFDWA.close();
  const int result = open_for_replacing(name, confirm);
  return result == kOk ? append_all() : result;
}

int add_all_to_feature_file() { return append_whole(DumpFeaturesToFile); }
void abandon_feature_file() { WFDWA.replacing.reset(); }

int WriteFeatureDataWA(std::string_view name, int mode, const char* text) {
  if (mode == kWriteOneFeature)
    return append_whole([&](FILE* file) { return DumpOneFeatureToFile(file, text ? text : ""); });

  const int closed = WFDWA.close();
  std::string path;
  int result = kOk;
  switch (mode) {
    case kWriteAllFeatures:
      return WriteFeatureData(name, text != nullptr);
    case kAppendAllFeatures:
      result = prepare_appending(name, path);
      if (result == kOk) result = open_for_appending(path);
      return result == kOk ? append_all() : result;
    case kOpenFeatureFile:
      return open_for_replacing(name, text != nullptr);
    case kOpenFeatureFileForAppending:
      result = prepare_appending(name, path);
      return result == kOk ? open_for_appending(path) : result;
    case kCloseFeatureFile:
      return closed;
    default:
      return kErrBadRequest;
  }
}

int ReadFeatureData(std::string_view file) {
  return store_from_file(file, [](const FeatureRec&) { return true; });
}

int read_features_by_name(std::string_view file, int32_t kind,
                          const std::function<bool(std::string_view)>& wanted) {
  std::map<std::string, int> last;
  int number = 0;
  const int error = for_each_record(file, [&](const FeatureRec& feature) {
    last[feature.name.str()] = ++number;
    return kOk;
  });
  if (error) return error;
  number = 0;
  return store_from_file(file, [&](const FeatureRec& feature) {
    return ++number == last[feature.name.str()] && is_merged(feature.name, feature.id, kind) &&
           wanted(feature.name);
  });
}

int ReadFeatureDataOne(std::string_view file, std::string_view name) {
  const CadQuiet quiet;
  if (const int bad = find_in_file(file, name, CurFeat)) return bad;
  return UpdateFeatureFile(CurFeat);
}

int ReadFeatureDataOnePeek(std::string_view file, std::string_view feature, FeatureRec& record) {
  return find_in_file(file, feature, record);
}

int ReadFeatureDataList(std::string_view file, std::string_view list_path, int32_t kind) {
  FeatureReader reader;
  int result = reader.open(file);
  if (result != kOk) return result;
  FILE* list = open_scratch(list_path, "w+");
  if (!list) return kErrCreate;
  int count = 0;
  FeatureRec feature;
  while ((result = reader.next(feature)) == kOk) {
    if (!is_merged(feature.name, feature.id, kind)) continue;
    std::fprintf(list, "%4d %s\n", feature.time, feature.name.c_str());
    ++count;
  }
  const bool written = !std::ferror(list);
  if (TKfclose(kOwner, list) != 0 || !written) return kErrWrite;
  return result == kErrEndOfFile ? count : result;
}

void MapFeatureToCurrentVersion(int version, const void* old, FeatureRec& feature) {
  if (version == 6) {
    std::memcpy(&feature, old, sizeof feature);
    feature.name = feature.name.view();  // a damaged one may lack its end
    return;
  }
  feature = {};
  if (version > 4) return;

  // Alike in all older versions. A text variable's text covers the numbers from xyz on, which keep
  // their distances, so it moves with them.
  take(old, 0, feature.name);
  take(old, 28, feature.id);
  take(old, 32, feature.xyz);
  take(old, 56, feature.ijk);
  take(old, 80, feature.scn);
  take(old, 104, feature.sdev);
  take(old, 112, feature.dmin);
  take(old, 120, feature.dmax);
  take(old, 128, feature.dmean);
  take(old, 136, feature.time);
  feature.CommAddr = -1;
  feature.FeatOffset = -1;

  if (version > 2) {
    take(old, 148, feature.refplane);
    take(old, 176, feature.pts);
    take(old, 180, feature.minpt);
    take(old, 184, feature.maxpt);
    take(old, 188, feature.comm_opt_num);
    take(old, 192, feature.form);
    take(old, 200, feature.system);
    take(old, 202, feature.probecomp);
    take(old, 208, feature.word208);
    take(old, 212, feature.word212);
    return;
  }
  const bool is_text = feature.id & kCadTable;
  if (is_text) feature.id = kTextVariable;
  feature.refplane = GetTextPtr(kText20, 63);
  feature.form = is_text ? 0 : std::abs(feature.dmax - feature.dmin);
  feature.system = static_cast<int16_t>(Misc.msystem);
  const bool point_or_line =
      feature.id == kPoint || feature.id == kLine || feature.id == (kLine | kTouchedAlong);
  feature.probecomp = point_or_line && feature.scn[0] != -1.0 ? 0 : 1;
}

}  // namespace qt7
