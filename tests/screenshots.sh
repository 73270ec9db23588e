#!/usr/bin/env bash
# Puts a picture of every screen, at 800 x 600 and at 1920 x 1080, into a folder:
#   tests/screenshots.sh [FOLDER [TESTS]]     after ./test; the folder is build/screenshots
# A screen joins with a call of test::picture (tests/support/pictures.h) in a test that has
# "Screenshot" in its name. TESTS is a pattern that chooses other tests.
set -euo pipefail
top=$(cd "$(dirname "$0")/.." && pwd)
mkdir -p "${1:-$top/build/screenshots}"
QT7_PICTURES=$(cd "${1:-$top/build/screenshots}" && pwd)
export QT7_PICTURES ASAN_OPTIONS=${ASAN_OPTIONS:-detect_leaks=0}
result=0
for screen in 800x600 1920x1080; do
  QT7_SCREEN=${screen}x24 ctest --test-dir "$top/build/test" -R "${2:-Screenshot}" -j 4 \
    --output-on-failure --no-tests=error | tail -n 40 || result=1
done
echo "The pictures are in $QT7_PICTURES"
exit $result
