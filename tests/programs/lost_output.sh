#!/usr/bin/env bash
# Programs whose output gets lost don't end with status 0, and an interrupted one loses nothing:
#   lost_output.sh BUILD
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

printf '%s\n' 'FILE/OPEN; OUT, WRITE, "out"' 'FILE/WRITE; OUT, "result\n"' \
  'A = TEXT/PROMPT;{' 'Go on?' '}' > endless.txt
for signal in INT TERM; do
  mkfifo answers
  env --default-signal=INT "$1"/bin/run_program endless.txt < answers > shown & program=$!
  exec {typist}> answers
  until grep -q 'Go on' shown; do kill -0 $program; sleep 0.1; done
  kill -$signal $program
  if wait $program; then exit 1; fi
  exec {typist}>&-
  grep -q result u/qt7/part/ENDLESS/info/out
  rm answers u/qt7/part/ENDLESS/info/out
done
