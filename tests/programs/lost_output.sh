#!/usr/bin/env bash
# Programs whose output gets lost don't end with status 0:  lost_output.sh BUILD
set -euo pipefail
QT7_ROOT=$(mktemp -d /tmp/qt7-program-XXXXXX)
export QT7_ROOT
trap 'rm -rf "$QT7_ROOT"' EXIT
cp -r "$1"/vocabulary/. "$1"/settings/. "$QT7_ROOT"
cd "$QT7_ROOT"
echo 'FILE/WRITE; SCREEN, "result"' > program.txt
for command in "run_program program.txt" dbrefdoc; do
  "$1"/bin/$command > /dev/null
  if "$1"/bin/$command > /dev/full; then exit 1; fi
done
