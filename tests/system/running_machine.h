// A simulated machine with the processes of its controller link, on a private tree. The test itself
// is the measuring program. With QT7_TEST_OWN set, the controller is that of the own protocol.
#pragma once
#include <fstream>

#include "qt7/foundation/log.h"
#include "qt7/ipc/segments/hit_buffer.h"
#include "qt7/ipc/segments/ring_buffer.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/ipc/serial_ports.h"
#include "qt7/link/server/attach.h"
#include "qt7/ownlink/own_controller.h"
#include "tests/support/fakes.h"
#include "tests/support/vocabulary.h"
#include "tests/system/running_system.h"

namespace qt7::test {

class RunningMachine : public RunningSystem {
 protected:
  explicit RunningMachine(bool with_own = std::getenv("QT7_TEST_OWN")) : own(with_own) {
    copy_settings(tree);
    copy_vocabulary(tree);
    for (const std::string name : {"vrxportpump", "vrxctllink", "portpump", "ctllink"})
      install(name.c_str(), "/u/qt7/xeq/" + name + ".exe");
    std::filesystem::remove(tree("/u/qt7/xeq/QT7.exe"));
    install("QT7", "/u/qt7/xeq/QT7.exe");
    name_controller(own ? "T&K" : "VAREL");
    fakes().controller = own ? &own_controller() : nullptr;
  }
  ~RunningMachine() override {
    for (const int pid : {cv()->port_process, cv()->link_process})
      if (pid > 1) kill(pid, SIGKILL);
    CloseDalvo();
  }

  void name_controller(const char* driver) {
    PortEntry ports[kPortEntries];
    ports[0].name = "SERVO";
    ports[0].connection = 'S';
    ports[0].line = 0xcbd;  // 9600 baud, 8 bits
    ports[0].device = "/dev/M_SERVO";
    ports[0].driver = driver;
    tree.write("/u/qt7/sys_data/files/uart.bin", {reinterpret_cast<char*>(ports), sizeof ports});
  }

  // part: its surfaces; script: what happens during the run.
  void start_machine(const std::string& part, const std::string& script = "",
                     std::vector<std::string> options = {}) {
    tree.write("/part", part);
    tree.write("/script", script);
    std::filesystem::create_directories(tree("/dev"));
    const std::string device = tree("/dev/M_SERVO");
    options.insert(options.end(), {"--part", tree("/part"), "--script", tree("/script"), "--log",
                                   tree("/traffic"), device});
    start(own ? "own_machine" : "brand_machine", options);
    ASSERT_TRUE(wait_for([&] { return std::filesystem::exists(device); }));
  }
  void open_instance() {
    start_server();
    start("thermcomp", {""});
    XdvName = 0;
    ASSERT_EQ(InitSys(0), 0);
  }
  int start_link() { return start("vrxportpump", {"0"}); }

  void control(int32_t code) {
    CtlMsg message = attachment().controller;
    message.type = kLinkProcess;
    message.sender = kMeasuringProgram;
    message.code = code;
    ASSERT_EQ(PutMsg(message), 0);
  }
  void command(int32_t tag, std::string_view text, int32_t line = 1) {
    RingSlot slot;
    slot.line = line;
    slot.tag = tag;
    slot.text = text;
    slot.ijk[2] = -1;
    ASSERT_TRUE(wait_for([&] { return !cv()->link_busy && PutNext(slot) == 0; }));
  }
  // The next message of the link process with this code; others are dropped.
  CtlMsg answer(int32_t code) {
    CtlMsg message = attachment().controller;
    EXPECT_TRUE(wait_for([&] {
      return GetMsg(message, kMeasuringProgram, IPC_NOWAIT) >= 0 && message.code == code;
    })) << "no answer "
        << code << "; the line:\n"
        << tree.read("/traffic");
    return message;
  }

  const bool own;
  const std::string runner_option = own ? " --own " : " ";
};

}  // namespace qt7::test
