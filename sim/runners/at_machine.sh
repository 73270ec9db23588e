#!/usr/bin/env bash
# Runs a part program on a simulated machine, with all processes that belong to it:
#   at_machine.sh PROGRAMS [--own] PROGRAM.txt [SUBROUTINE...]
# PROGRAMS is where the build left them, PROGRAM.part the surfaces of the part on the machine, and
# perhaps PROGRAM.events what happens during the run. QT7_ROOT names the tree, whose u/tmp keeps the
# traffic of the controller's line and what the processes say.
set -euo pipefail
programs=$1 controller=brand kind=()
shift
if [ "$1" = --own ]; then
  controller=own kind=(--own)
  shift
fi
beside=${1%.*}
logs=$QT7_ROOT/u/tmp
options=(--ends-with-input --log "$logs/traffic")
if [ -f "$beside.part" ]; then options+=(--part "$beside.part"); fi
if [ -f "$beside.events" ]; then options+=(--script "$beside.events"); fi

: > "$logs/machine.log"
# In a session of its own: after a Ctrl-C it must still hear the hold.
exec {events}> >(exec setsid "$programs/${controller}_machine" "${options[@]}" > "$logs/machine.log")
machine=$!
until grep -q ready "$logs/machine.log"; do
  kill -0 $machine 2> /dev/null
  sleep 0.02
done
# Or the line of a machine that died could become another's, whom the last words would then stop.
exec {line}<> "$QT7_ROOT/dev/M_SERVO"

# What a person does at the machine goes there; other typed lines are the program's.
sort_typed_lines() {
  trap '' TTIN
  while IFS= read -r line; do
    case $line in
      touch\ * | jog\ * | done | print | estop | release) printf '%s\n' "$line" >&"$events" ;;
      *) printf '%s\n' "$line" ;;
    esac
  done 2> /dev/null
}
typist=
if [ -t 0 ]; then
  exec < <(sort_typed_lines)
  typist=$!
else
  unset DISPLAY  # nobody would answer the pop-up of a missed touch
fi

"$programs/msgserver" $$ > "$logs/msgserver.log" 2>&1 &
server=$!
"$programs/thermcomp" "" > "$logs/thermcomp.log" 2>&1 &
compensation=$!

# What the link processes say is not the program's output, and a simulated machine is exact without
# a table of its errors.
exec {output}> >(trap '' INT TERM HUP QUIT; exec grep --line-buffered -Ev \
  '^(VRX[A-Z]*: |CTLLINK: |PORTPUMP: |Warning: No comp file found| *No volumetric comp|Could not open the display|Be sure your DISPLAY|It should be set to <)')
filter=$!
# In the background, or a signal would wait for its end.
env --default-signal=INT,QUIT "$programs/run_program" "${kind[@]}" --machine "$@" \
  <&0 >&"$output" {output}>&- {events}>&- &
program=$!
exec {output}>&-

clear_up() {
  trap '' INT TERM HUP QUIT
  kill $program 2> /dev/null
  wait $filter  # it ends with the link processes, which hold the machine
  kill $server $compensation $machine $typist 2> /dev/null
  wait $server $compensation $machine
} 2> /dev/null
set +e
trap clear_up EXIT
trap 'echo "$1: The run was interrupted" >&2; exit 1' INT TERM HUP QUIT
wait $program 2> /dev/null
status=$?
if [ $status != 0 ] && [ $controller = own ] && [ ! -f "$beside.part" ]; then
  echo "  This controller isn't told where a touch is expected: for touches, describe the part in $beside.part" >&2
fi
[ $status -gt 128 ] || exit $status
echo "$1: The measuring program was ended by signal $(kill -l $status)" >&2
exit 1
