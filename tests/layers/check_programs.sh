#!/usr/bin/env bash
# Tools and plain programs with windows hold neither the interpreter's entry nor a controller.
set -euo pipefail
cd "$1"
holds() { nm -C --defined-only "$1" | grep -cE ' qt7::(GuiInter|fpxvaltalk)\(' || true; }

[ "$(holds VRXQT7)" -ge 2 ]  # or these names prove nothing
for program in sublibmake progdump scancompile dxfxlate vdaxlate igesxlate prtalert test_toolkit \
  partfilelist blockmover sysconfed ctlparmed pwadmin nomalign; do
  [ -x "$program" ] && [ "$(holds "$program")" = 0 ] || { echo "$program holds too much"; exit 1; }
done
