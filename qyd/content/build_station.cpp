// Makes the operator shell's files from the readable tables of data/station:
//   build_station FOLDER TREE
#include <termios.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/foundation/settings/access_table.h"
#include "qt7/foundation/settings/controller_parameters.h"
#include "qt7/ipc/serial_ports.h"
#include "qyd/files/media.h"

namespace qt7 {
namespace {

const std::string kDatabase = "/u/qt7/database/", kFiles = "/u/qt7/sys_data/files/";
constexpr int kInstructionLines = 40, kParameters = 160;
constexpr std::size_t kLongestLabel = 157, kInstructionWidth = 80;

void need(bool holds, const std::string& otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

void write(const std::string& path, std::string_view bytes) {
  need(replace_file(path, bytes) == 0, "can't write " + real_path(path));
}

template <typename Record>
std::string_view bytes_of(const std::vector<Record>& records) {
  return {reinterpret_cast<const char*>(records.data()), records.size() * sizeof(Record)};
}

// Without comments.
std::vector<std::string> rows_of(const std::string& path) {
  std::ifstream file(path);
  need(file.is_open(), "can't read " + path);
  std::vector<std::string> rows;
  for (std::string line; std::getline(file, line);)
    if (!line.empty() && line[0] != '#') rows.push_back(line);
  return rows;
}

std::map<int, std::string> numbered_texts(const std::string& path, std::size_t longest) {
  std::map<int, std::string> texts;
  for (const std::string& row : rows_of(path)) {
    const std::string text = row.substr(row.find(' ') + 1);
    need(text.size() <= longest && texts.emplace(std::stoi(row), text).second,
         path + ": too long, or its number stands twice: " + row);
  }
  return texts;
}

void write_labels(const std::string& folder) {
  auto texts = numbered_texts(folder + "/labels.txt", kLongestLabel);
  std::string lines;
  for (int n = 1; n <= texts.rbegin()->first; ++n) lines += texts[n] + "\n";
  write(kDatabase + "eqyd.data", lines);
}

void write_instructions(const std::string& folder) {
  auto texts = numbered_texts(folder + "/servo_test.txt", kInstructionWidth - 1);
  std::string lines;
  for (int n = 0; n < kInstructionLines; ++n) {
    texts[n].resize(kInstructionWidth - 1, ' ');
    lines += texts[n] + "\n";
  }
  write(kDatabase + "estest.data", lines);
}

void write_parameter_definitions(const std::string& folder) {
  auto texts = numbered_texts(folder + "/parameters.txt", kLongestLabel);
  std::vector<CtlParamDef> definitions(kParameters);
  std::string labels;
  for (int n = 0; n < kParameters; ++n) {
    definitions[n].slot = definitions[n].label = n;
    labels += (texts.contains(n) ? texts[n] : "Not used (" + std::to_string(n) + ")") + "\n";
  }
  write(kParameterDefinitions, bytes_of(definitions));
  write(kDatabase + "ectlparmed.data", labels);
}

void write_ports(const std::string& folder) {
  const std::map<int, int32_t> kRates = {{600, B600},    {1200, B1200}, {2400, B2400},
                                         {4800, B4800},  {9600, B9600}, {19200, B19200},
                                         {38400, B38400}};
  std::vector<PortEntry> ports;
  for (const std::string& row : rows_of(folder + "/ports.txt")) {
    std::istringstream words(row);
    std::string role, device, driver, text;
    char connection = 'S';
    int baud = 9600;
    words >> role >> connection >> baud >> device >> driver;
    std::getline(words >> std::ws, text);
    need(kRates.contains(baud) && ports.size() < kPortEntries, "ports.txt: not understood: " + row);
    ports.push_back({.name = {role},
                     .connection = connection,
                     .line = kRates.at(baud) | CS8 | CREAD | CLOCAL,
                     .device = {device},
                     .driver = {driver},
                     .text = {text}});
  }
  ports.resize(kPortEntries);
  write(kFiles + "uart.bin", bytes_of(ports));
}

void write_passwords(const std::string& folder) {
  std::ostringstream settings;
  settings << std::ifstream(folder + "/passwords.txt").rdbuf();
  write(kFiles + "passwords.txt", settings.str());
  need(remove_file(kFiles + "password.bin") == 0, "can't remove password.bin");
  PWbin table;
  ReadPWfile(table);  // without a file: the passwords of the settings, and every function free
  need(WritePWfile(table) == 0, "can't write password.bin");
}

}  // namespace
}  // namespace qt7

int main(int argc, char** argv) try {
  using namespace qt7;
  need(argc == 3, "usage: build_station FOLDER TREE");
  setenv("QT7_ROOT", argv[2], 1);
  need(make_directories(kDatabase) == 0 && make_directories(kFiles) == 0, "can't make the tree");
  for (const auto step : {write_labels, write_instructions, write_parameter_definitions,
                          write_ports, write_passwords})
    step(argv[1]);
  need(qyd::write_media(qyd::shipped_media()) == 0, "can't write media.bin");
} catch (const std::exception& failure) {
  std::fprintf(stderr, "build_station: %s\n", failure.what());
  return 1;
}
