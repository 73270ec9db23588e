#include "qt7/screens/run/run_record.h"

#include "qt7/foundation/settings/config.h"

namespace qt7 {
namespace {

constexpr int kAsk = 2;
using LevelFlags = std::array<int, kProgramLevels>;
LevelFlags need_preprocess, in_preprocess, in_execute;

int set(LevelFlags& flags, int value) {
  int& flag = flags[SubLevel];
  if (value != kAsk) flag = value;
  return flag;
}

}  // namespace

ExecuteRun xq;
ExecuteOptions XQ;

int XQ_session(int rc) {
  XQ = {IntConf(setting::kMoreHitsInRun) != 0, IntConf(setting::kWaitAfterHits) != 0,
        IntConf(setting::kAutoExecute) != 0};
  return rc;
}

int SetNeedPreprocess(int value) { return set(need_preprocess, value); }
int SetInPreprocess(int value) { return set(in_preprocess, value); }
int SetInExecute(int value) { return set(in_execute, value); }

void reset_run_record() {
  xq = {};
  XQ = {};
  need_preprocess = in_preprocess = in_execute = {};
}

}  // namespace qt7
