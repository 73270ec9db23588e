#include "qyd/station/labels.h"

#include <cerrno>
#include <cstdio>
#include <vector>

#include "qt7/foundation/paths.h"
#include "qt7/foundation/text/format_text.h"

namespace qt7::qyd {
namespace {

constexpr int kLastLanguage = 8, kLongestPiece = 158;

std::vector<std::string> texts;

FILE* open_labels(int language) {
  const std::string path = format_text("/u/qt7/database/%cqyd.data", 'e' + language);
  FILE* file = std::fopen(real_path(path).c_str(), "re");
  if (!file && errno == ENOENT)
    std::printf("InitQyd: unable to stat %s - %d\n", path.c_str(), ENOENT);
  else if (!file)
    std::printf("InitQyd: unable to open %s\n", path.c_str());
  return file || language == 0 ? file : open_labels(0);
}

}  // namespace

void InitQyd(int language) {
  texts.clear();
  FILE* file = open_labels(language < 0 || language > kLastLanguage ? 0 : language);
  if (!file) return;
  for (char piece[kLongestPiece + 1]; std::fgets(piece, sizeof piece, file);) {
    const std::string_view text = piece;
    texts.emplace_back(text.substr(0, text.find_first_of("\r\n")));
  }
  std::fclose(file);
}

std::string GetLabText(int n) {
  const int count = static_cast<int>(texts.size());
  if (n > count) std::printf("GetLabText - n = %d  lablines = %d\n", n, count);
  return n >= 1 && n <= count ? texts[n - 1] : "";
}

std::string about(const std::string& name, int text) {
  return '"' + name + "\"\n\n" + GetLabText(text);
}

}  // namespace qt7::qyd
