#!/usr/bin/env bash
# Runs the examples of a document:  run_examples.sh BUILD DOCUMENT
# An example is a block marked "program", perhaps with blocks "subroutine" before it; the block
# "output" behind it is what it must print, error messages included. A block "typed" between them has
# the operator's answers.
set -euo pipefail
build=$1 document=$2
work=$(mktemp -d /tmp/qt7-examples-XXXXXX)
trap 'rm -rf "$work"' EXIT

awk -v work="$work" '
  /^```$/ { if (kind == "output") example++; kind = ""; next }
  /^```/  { kind = substr($0, 4); file = ""; next }
  kind {
    folder = sprintf("%s/%02d", work, example)
    if (!file) {
      system("mkdir -p " folder)
      file = folder "/" (kind == "subroutine" ? $1 ".sub" : kind ".txt")
    }
    print > file
  }' "$document"

status=0
for example in "$work"/*; do
  cd "$example"
  export QT7_ROOT=$example/tree
  mkdir "$QT7_ROOT"
  cp -r "$build"/vocabulary/. "$build"/settings/. "$QT7_ROOT"
  touch typed.txt
  subroutines=$(find . -maxdepth 1 -name '*.sub')
  "$build/bin/run_program" program.txt $subroutines > printed.txt 2>&1 < typed.txt || true
  diff -u --ignore-trailing-space --ignore-blank-lines output.txt printed.txt || { cat program.txt; status=1; }
done
exit $status
