// Which lines have made each plane. An edit, a jump or another line of the same name may make the
// program's text tell of another one.
#pragma once
#include <cstdint>
#include <map>
#include <string>

namespace qt7 {

struct Co;

class PlaneLines {
 public:
  [[nodiscard]] int follow(const Co& co);

  struct Lines {
    int64_t position = 0;  // of the first
    std::string text;      // with all in front of them where they take values from there
    bool take_values = false;
  };
  std::map<std::string, Lines> last;  // by the plane's name

 private:
  std::string all_;        // that may make values
  Lines* open_ = nullptr;  // awaits its hits
};

void follow_made_planes(const Co& co);  // which has been carried out
void planes_were_learned(const PlaneLines& planes);
// True also for a plane that comes from elsewhere.
bool is_made_by(const std::string& name, const std::string& lines);

}  // namespace qt7
