// Converts one IGES file into a CAD model or a scan program, or back, as its option file says.
// The last line of the reply is a number; a failure ends it with "-1" and a message.
#include <cstdio>

#include "iges/conversions.h"
#include "qt7/foundation/error_codes.h"
#include "qt7/foundation/errors.h"
#include "xeq/tool_driver.h"
#include "xeq/translate/reply.h"

namespace qt7::iges {
namespace {

int convert(const Options& options) {
  // Reading an IGES file needs the databases only for the wording of errors.
  const int not_ready = InitToolGen("IGESXLATE");
  switch (options.conversion) {
    case Conversion::IGESTOLLF:
      return iges_to_model(options);
    case Conversion::POINTSTOSCAN:
    case Conversion::CURVESTOSCAN:
      return iges_to_scan(options);
    default:
      if (not_ready) return not_ready;
      if (const int bad = ResetLibGT()) return bad;
      return LLFToIGES(options);
  }
}

int run(int argc, char** argv) {
  if (argc != 2) return failure("Incorrect number of arguments: " + std::to_string(argc));
  Options options;
  if (const int bad = read_options(argv[1], options)) return bad;
  return convert(options);
}

void reply(int result) {
  if (result >= 0) {
    std::printf("%d\n", result);
    return;
  }
  std::string message = result == kErrWithOwnText ? error_details().error_text : GetError(result);
  // A line of the option file is quoted with its own line end.
  const bool quotes_line = message.ends_with('\n');
  if (quotes_line) message.pop_back();
  print_failure(-1, message);
  if (quotes_line) std::putchar('\n');
}

}  // namespace
}  // namespace qt7::iges

int main(int argc, char** argv) {
  const int result = qt7::iges::run(argc, argv);
  qt7::iges::reply(result);
  qt7::CloseToolGen();
  return result < 0 ? -1 : 0;
}
