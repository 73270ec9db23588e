// A driver without its process, on the shipped printer files. What it prints lands in a file.
#pragma once
#include <gmock/gmock.h>

#include <optional>
#include <string>

#include "printplot/source/jobs.h"
#include "qt7/foundation/settings/config.h"
#include "tests/support/vocabulary.h"

namespace qt7::test {

inline constexpr int kUpright = 6, kTurned = 7;  // output devices

class DriverAtWork : public testing::Test {
 protected:
  static constexpr const char* kPaper = "/temp/paper";

  DriverAtWork() {
    copy_vocabulary(tree);
    copy_settings(tree);
    EXPECT_EQ(InitConfigure(), 0);
    tree.write(kPaper, "");
  }

  void start(const char* description, const std::string& path = kPaper,
             std::optional<int32_t> line_word = {}) {
    ASSERT_TRUE(device.emplace(path, line_word).open_first());
    jobs.emplace(printer.emplace(0, description, *device));
    seen_ = 0;
  }
  // With these fields in CONFIG, whose code file is called CODES.
  void define(const std::string& fields, const std::string& codes) {
    tree.write("/u/qt7/usr_data/printers/CONFIG", "\"Model\" " + fields);
    tree.write("/u/qt7/usr_data/printers/CODES", codes);
  }
  void start_with(const std::string& fields, const std::string& codes) {
    define(fields, codes);
    start("Model");
  }

  // These give the job's status.
  int line(std::string_view text) {
    ServerMessage job;
    job.code = kPrintLine;
    text.copy(job.data.data(), job.data.size());
    return jobs->run(job).status;
  }
  int print(const std::string& text) { return file_job(spool::kPrint, text, 0); }
  int plot(const std::string& commands, int output_device = kUpright) {
    return file_job(spool::kPlotOnDevice, commands, output_device);
  }
  int set_up(const spool::PrinterSetup& setup) {
    ServerMessage job;
    job.code = spool::kSetupPrinter;
    job.set(setup);
    const ServerMessage answer = jobs->run(job);
    EXPECT_EQ(answer.code, 61);
    return answer.status;
  }
  int page_control(bool program_ends, bool feed) {
    spool::PrinterSetup setup;
    setup.program_ends = program_ends;
    setup.page_feed = feed;
    return set_up(setup);
  }

  std::string printed() {  // since the last call
    const std::string all = tree.read(kPaper);
    return all.substr(std::exchange(seen_, all.size()));
  }
  static std::string log_of(auto work) {
    testing::internal::CaptureStdout();
    work();
    return testing::internal::GetCapturedStdout();
  }

  PrivateTree tree;
  std::string job_file = "/temp/job";
  std::optional<driver::Device> device;
  std::optional<driver::Printer> printer;
  std::optional<driver::Jobs> jobs;

 private:
  int file_job(int32_t code, const std::string& content, int output_device) {
    tree.write(job_file, content);
    PrintData data;
    data.file = job_file;
    data.device = output_device;
    ServerMessage job;
    job.code = code;
    job.set(data);
    return jobs->run(job).status;
  }

  std::size_t seen_ = 0;
};

}  // namespace qt7::test
