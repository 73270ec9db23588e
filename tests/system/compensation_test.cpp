// The compensation server and its client.
#include <linux/sched.h>
#include <sys/syscall.h>

#include <cmath>

#include <gmock/gmock.h>

#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/geometry/alignment/alignment.h"
#include "qt7/geometry/vector_matrix.h"
#include "qt7/interpreter/run/dispatch_table.h"
#include "qt7/ipc/messages/thermcomp_message.h"
#include "qt7/ipc/segments/coordinate_frames.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/link/server/comp_client.h"
#include "qt7/measure/align_commands.h"
#include "qt7/measure/temperature.h"
#include "tests/support/fakes.h"
#include "tests/system/running_system.h"

namespace qt7 {
namespace {

class Compensation : public test::RunningSystem {
 protected:
  Compensation() { use_status_segment(nullptr); }
  int start_compensation() {
    const int pid = start("thermcomp", {""});
    EXPECT_EQ(GetAttachedCompData(30000), 0);
    EXPECT_EQ(InitCompData(), 0);
    return pid;
  }
  static double corrected_x(double x, int direction) {
    const double in[3] = {x, 0, 0}, probe[3] = {};
    double out[3] = {}, angle = 0;
    EXPECT_EQ(dovolcomp(in, 0, probe, direction, out, angle), 0);
    return out[0];
  }
};

TEST_F(Compensation, TemperatureOfThePart) {
  start_compensation();
  EXPECT_EQ(cv()->volcomp_switch, 0) << "there is no error table";
  EXPECT_EQ(corrected_x(1000, 0), 1000) << "so nobody is asked";
  const double temperatures[4] = {22, 20, 20, 20};
  EXPECT_EQ(TCTemps(temperatures), 0);
  EXPECT_EQ(corrected_x(1000, 0), 1000) << "not switched on";
  EXPECT_EQ(TCOnOff(1), 0);
  EXPECT_DOUBLE_EQ(corrected_x(1000, 0), 999.977);
  EXPECT_DOUBLE_EQ(corrected_x(1000, 1), 1000.023);
  EXPECT_EQ(TCCoeff(2e-5), 0);
  TemperatureReport report;
  EXPECT_EQ(TCReport(report), 0);
  EXPECT_EQ(report.temperatures[0][0], 2e-5);
  report.kind = 1;
  EXPECT_EQ(TCReport(report), 0);
  EXPECT_EQ(report.temperatures[0][0], 22);
  EXPECT_EQ(report.word2, 999) << "the manual model";

  const double nowhere[3] = {NAN, 0, 0}, probe[3] = {};
  double out[3], angle;
  EXPECT_EQ(dovolcomp(nowhere, 0, probe, 0, out, angle), -83);
}

// One program after another in one sitting.
class TemperatureCommands : public Compensation {
 protected:
  TemperatureCommands() {
    register_temperature_handlers();
    fakes().UpdateText = [this](std::string_view text) { remarks += text; };
    start_compensation();
  }
  ~TemperatureCommands() override { fakes() = {}; }
  static void command(int32_t code, double value) {
    Co co;
    co.comm_opt_num = code;
    co.num_args_act = 1;
    for (CoArg& other : co.ar) other.ArgError = kErrArgumentEmpty;
    co.ar[0].ArgError = kOk;
    co.ar[0].u.d = value;
    if (code == op::kCompensateTemperature) co.ar[0].u.i = static_cast<int32_t>(value);
    EXPECT_EQ(FindFunc(co)(co, 0), 0);
  }
  std::string remarks;
};

TEST_F(TemperatureCommands, EachProgramSaysWhetherItsPartIsWarm) {
  command(op::kCompensateCoefficient, 23);
  command(op::kCompensateDegrees, 30);
  command(op::kCompensateTemperature, 1);
  EXPECT_NEAR(corrected_x(1000, 0), 1000 + 10 * (0.0115 - 0.023), 1e-9);
  ResetTempComp();
  EXPECT_EQ(corrected_x(1000, 0), 1000);
  cv()->volcomp_switch = 1;
  EXPECT_EQ(corrected_x(1000, 0), 1000) << "also when the server is asked for the machine's errors";
  EXPECT_EQ(remarks, "");

  command(op::kCompensateTemperature, 1);
  EXPECT_NEAR(corrected_x(1000, 0), 1000 + 10 * (0.0115 - 0.023), 1e-9);
  EXPECT_THAT(remarks, testing::HasSubstr(" 23\n         30\n"))
      << "the part's expansion, and its warmth";
  ResetTempComp();
  command(op::kCompensateDegrees, 40);
  remarks.clear();
  command(op::kCompensateTemperature, 1);
  EXPECT_NEAR(corrected_x(1000, 0), 1000, 1e-9) << "steel again, as warm as the machine";
  EXPECT_EQ(remarks, "");
}

// Between two tips that point away from each other, and on a table that turns.
TEST_F(Compensation, AWarmPartShrinksWhereTheBallIs) {
  start_compensation();
  const double temperatures[4] = {40, 20, 20, 20};
  EXPECT_EQ(TCTemps(temperatures), 0);
  EXPECT_EQ(TCOnOff(1), 0);
  const auto ball = [](double at, double offset, int direction = 0) {
    const double in[3] = {at - offset, 0, 0}, probe[3] = {offset, 0, 0};
    double out[3] = {}, angle = 0;
    EXPECT_EQ(dovolcomp(in, 0, probe, direction, out, angle), 0);
    return out[0] + offset;
  };
  constexpr double kGrowth = 20 * 1.15e-5;
  EXPECT_NEAR(ball(580, 60) - ball(500, -60), 80 * (1 - kGrowth), 1e-9);
  EXPECT_NEAR(ball(580, 60, 1) - ball(500, -60, 1), 80 * (1 + kGrowth), 1e-9);
  cv()->table_alignment.state = 1;
  cv()->table_alignment.origin[0] = 500;
  EXPECT_NEAR(ball(500, 60), 500, 1e-9);
  EXPECT_NEAR(ball(600, 60), 600 - 100 * kGrowth, 1e-9);
}

// The scales are warm too, and the part's alignment was found before the correction was switched
// on.
TEST_F(TemperatureCommands, AnAlignedPartIsCorrectedHoweverItsTableStands) {
  constexpr double kScales = 4 * 1.15e-5, kPart = 20 * 2.3e-5;
  const Vec3 table = {500, 400, 0}, origin = {620, 330, 50}, place = {150, -80, 30};
  StatusSegment& status = *cv();
  for (int i = 0; i < 3; ++i)
    status.table_alignment.matrix[i][i] = status.part_alignment.matrix[i][i] = 1;
  table.copy_to(status.table_alignment.origin);
  origin.copy_to(status.part_alignment.origin);
  status.table_alignment.state = status.part_alignment.state = 1;
  const double temperatures[4] = {40, 24, 24, 24};
  EXPECT_EQ(TCTemps(temperatures), 0);
  EXPECT_EQ(TCCoeff(2.3e-5), 0);
  command(op::kCompensateTemperature, 1);
  for (const double angle : {0., 90., 217.}) {
    double rotation[3][3];
    m_getrotmat(angle, 2, rotation);
    Vec3 read = origin + (1 + kPart) / (1 + kScales) * place, found, target = origin + place, sent;
    a_trans2raw(true, status.table_alignment, rotation, read.v);
    a_trans2raw(true, status.table_alignment, rotation, target.v);
    const Vec3 tip = {0, 60, -100}, scales = read - tip, wanted = target - tip;
    double same_angle;
    EXPECT_EQ(dovolcomp(scales.v, angle, tip.v, 0, found.v, same_angle), 0);
    EXPECT_EQ(dovolcomp(wanted.v, angle, tip.v, 1, sent.v, same_angle), 0);
    EXPECT_LT(length(found - wanted), 1e-4) << angle;
    EXPECT_LT(length(sent - scales), 1e-4) << angle;
  }
}

// Nobody knows whether the correction was on when it was stored.
TEST_F(TemperatureCommands, AnAlignmentOfAnEarlierVersionIsRemarkedOnWhenItIsRecalled) {
  register_alignment_handlers();
  AlignRec part{.state = 1};
  for (int i = 0; i < 3; ++i) part.matrix[i][i] = 1;
  ASSERT_EQ(align_write("FIXTURE", "A", 0, kPartAlignmentFile, part), 0);
  Co recall;
  recall.comm_opt_num = op::kAlignRecall;
  recall.num_args_act = 2;
  recall.ar[0].arg = "FIXTURE";
  recall.ar[1].arg = "A";
  for (const bool on : {false, true}) {
    command(op::kCompensateTemperature, on);
    remarks.clear();
    EXPECT_EQ(FindFunc(recall)(recall, 0), 0);
    EXPECT_EQ(!remarks.empty(), on);
  }
}

TEST_F(Compensation, LateAnswerIsNotTakenForTheNextPoint) {
  const int server = start_compensation();
  cv()->volcomp_switch = 1;
  kill(server, SIGSTOP);
  const double in[3] = {1, 0, 0}, probe[3] = {};
  double out[3], angle;
  EXPECT_EQ(dovolcomp(in, 0, probe, 0, out, angle), -83);
  // The first answer now comes after the second request.
  std::thread later([server] {
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    kill(server, SIGCONT);
  });
  EXPECT_EQ(corrected_x(2, 0), 2);
  later.join();
  EXPECT_EQ(corrected_x(3, 0), 3);
}

// Requests have that number as their type, and the server would take its answer for one of them.
TEST_F(Compensation, AProcessWithTheNumberOfTheRequestsGetsItsAnswers) {
  start_compensation();
  pid_t id = kThermcompType;
  clone_args as_numbered = {};
  as_numbered.exit_signal = SIGCHLD;
  as_numbered.set_tid = reinterpret_cast<uintptr_t>(&id);
  as_numbered.set_tid_size = 1;
  long child = -1;
  test::wait_for([&] {
    child = syscall(SYS_clone3, &as_numbered, sizeof as_numbered);
    return child >= 0 || errno != EEXIST;  // another program may just have it
  });
  if (child == 0) {
    const double temperatures[4] = {22, 20, 20, 20};
    for (int i = 0; i < 100; ++i)
      if (TCTemps(temperatures)) _exit(1);
    TemperatureReport report;
    _exit(TCReport(report) || report.temperatures[0][0] != 1.15e-5);
  }
  if (child < 0) GTEST_SKIP() << "only root may choose a number, and it must be free";
  int status = -1;
  EXPECT_EQ(waitpid(id, &status, 0), id);
  EXPECT_EQ(status, 0);
}

TEST_F(Compensation, ANewServerTakesTheQueueOver) {
  const int first = start_compensation();
  EXPECT_EQ(TCOnOff(1), 0);
  const int second = start("thermcomp", {""});
  EXPECT_TRUE(test::wait_for([&] { return ended(first); }));
  EXPECT_EQ(GetAttachedCompData(30000), 0);
  EXPECT_EQ(InitCompData(), 0);
  kill(second, SIGKILL);
  EXPECT_TRUE(test::wait_for([&] { return ended(second); }));
  EXPECT_EQ(TCOnOff(0), -83);
  const int third = start_compensation();
  EXPECT_EQ(KillComp(), 0);
  EXPECT_TRUE(test::wait_for([&] { return ended(third); }));
  expect_nothing_left();
  EXPECT_EQ(GetAttachedCompData(0), -83);
}

}  // namespace
}  // namespace qt7
