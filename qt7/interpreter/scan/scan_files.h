// The files of a scan: the scan program that was learned (the nominal), and the one that receives
// the points measured when it runs (the actual). Their names, their backups, and which are open.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "qt7/geometry/alignment/coordinates.h"
#include "qt7/store/records.h"

namespace qt7 {

enum ScanAction : int32_t {
  kNothingDone = 0,
  kNominalDeleted = 1,
  kActualDeleted = 2,
  kNominalReplaced = 4,
  kNominalAppended = 16,
  kActualAppended = 32
};

struct ScanInfoRecord {
  FixedText<28> nominal_name;
  int32_t nominal_level = 0;     // program level of the open nominal
  int64_t nominal_position = 0;  // its read position while another level is used
  int32_t learned_action = kNothingDone;
  FixedText<28> actual_name;
  int32_t actual_level = 0;       // 0: none is written
  bool must_synchronise = false;  // hits wait that belong into the actual before anything else
  int32_t actual_action = kNothingDone;
  int64_t actual_position = -1;  // of the command written last; -1: none yet
  struct Copy {
    int64_t original, copy;  // positions in the nominal and in the actual
  };
  std::vector<Copy> copied;  // the commands behind the last point of the actual
  bool forced_manual = false;
  FixedText<28> last_output;               // file that CreateDummyActual made
  std::optional<double> nominal_diameter;  // of the ball whose centres the nominal's points are
  PartCoordinates coordinates_outside;     // of the calling program, when the scan was called
  bool has_own_unit = false;               // until it ends
};
extern ScanInfoRecord ScanInfo;

// Parameters of the open profile.
struct ScanProfile {
  int32_t type = 0;  // 0 profile, 1 surface, ...
  int32_t value1 = 0, value2 = 0;
  int32_t code = 0;  // of the profile command
  int32_t kind = 0;
  FeatureRec feature;  // position and direction used when the profile is learned
};
extern ScanProfile ScanFile;

bool IsSCANNominalActive();  // the current program level is a scan program
bool IsSCANActualActive();
int CheckScanNomLogic();  // 0, or -316: the open nominal isn't the current program
// While a tool is changed, no scan file counts as active.
void AllowCommandsDuringScan(std::string_view caller, bool allow);
void scan_actual_opened(int level);  // 0: none is written

std::string GetProfType();
// plane: null, or with value2 -1, none.
void SaveScanPROF(const Co& co, int type, int value1, int value2, int kind,
                  const FeatureRec* plane);

// How a scan file's name gets an extension when it has none.
enum ScanNameRule : int {
  kNewestActual = -1,
  kNominalName = 0,
  kNextActual = 1  // other negative values: the switch word of that number
};
// 1 the file exists, 0 a new name, or an error.
int ExpandScanName(int rule, std::string_view name, std::string& full_name, std::string& path);
// The scan's latest actual, else its nominal. 0, kErrFileMissing or the error of the name.
int find_scan(std::string_view name, std::string& full_name);
int LastScanActual(std::string_view name, std::string& full_name, std::string& path);
int CreateDummyActual(std::string_view name, std::string_view default_extension);

enum ScanBackup : int { kNominalBackup = 0, kActualBackup = 1 };
int BackupScan(int entry, std::string_view name);
int RestoreScan(int entry);
void forget_scan_backups();  // what they were made for has ended
int DeleteActual();
// Removes a scan file with the stored program made of it.
int delete_scan_program(std::string_view name);
int DoCopy(std::string_view caller, std::string_view from, std::string_view to);

int CloseScanFile();  // forgets all about scans; an open nominal becomes what it was

}  // namespace qt7
