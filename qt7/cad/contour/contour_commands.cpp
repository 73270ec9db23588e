#include "qt7/cad/contour/contour_commands.h"

#include "qt7/cad/contour/exchange.h"
#include "qt7/cad/contour/handlers.h"
#include "qt7/cad/contour/settings.h"
#include "qt7/foundation/option_codes.h"
#include "qt7/interpreter/run/dispatch_table.h"

namespace qt7::contour {

void register_contour_handlers() {
  static constexpr HandlerRow kConversions[] = {{op::kContourToascii, N_13421},
                                                {op::kContourRepeatascii, N_13422},
                                                {op::kContourAsciito, N_13423},
                                                {op::kContourAsciitosurf, N_13423}};
  register_setting_commands();
  register_request_commands();
  add_handlers(kConversions);
}

int ServedAnalysis::RunContourAnalysis(std::string_view scan) {
  return contour::RunContourAnalysis(scan);
}

void ServedAnalysis::Initialize_com_mat() { contour::Initialize_com_mat(); }

}  // namespace qt7::contour
