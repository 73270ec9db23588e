// Errors that the machine controller reports by number.
#include "qt7/foundation/language/servo_db.h"

#include <cstdio>
#include <vector>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "qt7/foundation/files/record_array.h"
#include "qt7/foundation/language/database_records.h"
#include "qt7/foundation/language/text_db.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7 {
namespace {

struct ServoDb {
  bool loaded = false;
  std::vector<ServoErrRec> records;
  TextDb texts;
  int current = 0;
};
ServoDb servo;

std::string text_of(const ServoErrRec& record) {
  if (record.text_number <= 0)
    return format_text("TF%02d B%d", record.tf_number, record.bit_number);
  constexpr const char* axes[] = {"", "X ", "Y ", "Z ", "W "};
  std::string text = GetRamDb(servo.texts, record.text_number);
  if (record.axis > 0 && record.axis <= 4) text = axes[record.axis] + text;
  if (record.axis < 0) text += format_text(" %d", -record.axis);
  return text;
}

}  // namespace

int InitServoErrorDb() {
  if (servo.loaded) return kOk;
  int result = OpenRamDb(servo.texts, "_servo.data");
  if (result == kOk) result = read_record_array("DBservo.data", servo.records);
  if (result != kOk) {
    FreeServoErrorDb();
    return result;
  }
  servo.loaded = true;
  return kOk;
}

void FreeServoErrorDb() { servo = {}; }

int GetServoError(int n, bool manual, int& process_code, int& display_code, std::string& text) {
  if (n < 0 || n >= static_cast<int>(servo.records.size())) return -1;
  const ServoErrRec& record = servo.records[n];
  process_code = manual ? record.process_manual : record.process_automatic;
  display_code = manual ? record.display_manual : record.display_automatic;
  text = text_of(record);
  error_details().servo_error = text;
  servo.current = n;
  return kOk;
}

int SetServoError(int n, std::string_view text) {
  servo.current = n;
  error_details().servo_error = text.empty() ? "??" : text;
  return kOk;
}

int current_servo_error() { return servo.current; }

void GetServoErrorText(int n, std::string& text) { text = GetRamDb(servo.texts, n); }

void DumpServoError() {
  std::printf("\nDUMPING SERVO DATA\n");
  std::printf("NUM:   DISP(m/a)   PROC(m/a)   TEXT\n");
  for (std::size_t n = 0; n < servo.records.size(); ++n) {
    const ServoErrRec& record = servo.records[n];
    std::printf("%3d:   %2d %2d     %2d %2d     %s\n", static_cast<int>(n), record.display_manual,
                record.display_automatic, record.process_manual, record.process_automatic,
                text_of(record).c_str());
  }
  std::printf("\n\n");
}

}  // namespace qt7
