// The message server with the shipped printer files, and real drivers on the ports that are named.
#pragma once
#include "printplot/source/start_printers.h"
#include "qt7/ipc/messages/print_messages.h"
#include "qt7/ipc/serial_ports.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {

class RunningPrinters : public RunningSystem {
 protected:
  RunningPrinters() {
    copy_vocabulary(tree);
    copy_settings(tree);
    for (const char* name : {"dotprint", "dotprint.exe", "vecplot", "vecplot.exe"})
      install("dotprint", std::string("/u/qt7/xeq/") + name);
    server = start_server();
  }
  ~RunningPrinters() override {
    for (const int child : children) kill(child, SIGKILL), waitpid(child, nullptr, 0);
  }

  void connect(int printer, const char* device, const char* driver = "dotprint",
               const char* description = "Dot-matrix black") {
    PortEntry& port = ports_[printer];
    port.name = spool::kRoles[printer].name;
    port.connection = 'P';
    port.device = device;
    port.driver = driver;
    port.text = description;
    tree.write("/u/qt7/sys_data/files/uart.bin", {reinterpret_cast<char*>(ports_), sizeof ports_});
  }
  void queue_line(int printer, std::string_view text) {
    ServerMessage job = request(spool::kLineTo + printer);
    text.copy(job.data.data(), job.data.size());
    EXPECT_EQ(ask(job).status, kDone);
  }
  void queue_file(int32_t code, int device, const std::string& content) {
    tree.write("/u/tmp/job", content);
    PrintData data;
    data.file = "/u/tmp/job";
    data.device = device;
    ServerMessage job = request(code);
    job.set(data);
    EXPECT_EQ(ask(job).status, kDone);
  }
  spool::SpoolerState spooler() { return ask(request(kCountPrinters)).get<spool::SpoolerState>(); }
  bool comes_to_rest() {
    return wait_for([&] { return spooler().queues_at_work == 0; });
  }
  void start_drivers() {
    for (const int driver : StartPrinters(shell)) children.push_back(driver);
  }

  int server;
  std::vector<int> children;

 private:
  PortEntry ports_[kPortEntries];
};

}  // namespace qt7::test
