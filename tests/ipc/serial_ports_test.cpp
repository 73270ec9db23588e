#include "qt7/ipc/serial_ports.h"

#include <gtest/gtest.h>

#include "tests/support/private_tree.h"

namespace qt7::test {
namespace {

TEST(SerialPorts, TableOfRoles) {
  const PrivateTree tree;
  PortEntry entries[kPortEntries], read;
  entries[2].name = "SERVO";
  entries[2].device = "/dev/M_SERVO";
  entries[2].driver = "VAREL";
  entries[2].line = 0xd;
  entries[3].name = "PRINTER";
  entries[3].driver = "T&K";
  EXPECT_EQ(PORTgettype("SERVO"), -1);
  EXPECT_EQ(PORTwritecodes(entries), 0);  // a new station has no table yet
  EXPECT_EQ(PORTgettype("SERVO"), kVarel);

  const std::string table = "/u/qt7/sys_data/files/uart.bin";
  tree.write(table, "old");
  EXPECT_EQ(PORTgetcodes("SERVO", read), -1);
  ASSERT_EQ(PORTwritecodes(entries), 0);
  EXPECT_EQ(tree.read(table).size(), 1680u);
  EXPECT_EQ(PORTgetcodes("SERVO", read), 2);
  EXPECT_EQ(read.device, "/dev/M_SERVO");
  EXPECT_EQ(read.line, 0xd);
  EXPECT_EQ(PORTgetcodes("", read), -1);
  EXPECT_EQ(PORTgettype("SERVO"), kVarel);
  EXPECT_EQ(PORTgettype("PRINTER"), -1);
  EXPECT_EQ(PORTgettype("OIT"), -1);
}

}  // namespace
}  // namespace qt7::test
