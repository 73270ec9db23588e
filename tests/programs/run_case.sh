#!/usr/bin/env bash
# Runs one part program on a tree of its own and compares what it prints and leaves behind:
#   run_case.sh BUILD CASE
# CASE has program.txt (without one: the example of its name), texts of subroutines (NAME.sub),
# perhaps a library.script that sublibmake runs first,
# expected.txt with the output and the status, and below files/ what the tree must hold afterwards.
# input.txt: what the operator types. before/: what the tree holds when the program starts.
# With UPDATE=1 expected.txt is written anew.
set -euo pipefail
build=$1 case=$2
cd "$case"
program=program.txt
[ -f "$program" ] || program=../../../examples/$(basename "$case").txt
QT7_ROOT=$(mktemp -d /tmp/qt7-program-XXXXXX)
export QT7_ROOT
trap 'rm -rf "$QT7_ROOT"' EXIT
cp -r "$build"/vocabulary/. "$build"/settings/. "$QT7_ROOT"

mkdir -p "$QT7_ROOT/u/tmp" "$QT7_ROOT/u/qt7/usr_data/sub"
ln -s "$build/bin/contourconv" "$QT7_ROOT/u/qt7/xeq"
unset DISPLAY  # no terminal windows for external programs
if [ -d before ]; then cp -r before/. "$QT7_ROOT"; fi
if [ -f library.script ]; then "$build/bin/sublibmake" library.script; fi
shopt -s nullglob
input=/dev/null
if [ -f input.txt ]; then input=input.txt; fi
status=0
output=$("$build/bin/run_program" "$program" *.sub 2>&1 < "$input") || status=$?
# Of an error its line and code count, not the wording.
output=$(sed -E 's/^(.*:[0-9]+): .* \((-[0-9]+)\)$/\1: error \2/' <<< "$output")
output+=$'\n'"status $status"
if [ "${UPDATE:-}" = 1 ]; then printf '%s\n' "$output" > expected.txt; fi
printf '%s\n' "$output" | diff -u expected.txt -
if [ -d files ]; then
  (cd files && find . -type f -print0) | while IFS= read -r -d '' file; do
    diff -u "files/$file" "$QT7_ROOT/$file"
  done
fi
