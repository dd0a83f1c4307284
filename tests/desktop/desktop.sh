# For scripts that get BIN and SOURCES: a real X server with a window manager, and ways to work at it.
set -euo pipefail
bin=$1 sources=$2
# Scripts that begin at the same moment would find the same free number.
[ -n "${ON_OWN_SERVER:-}" ] ||
  ON_OWN_SERVER=1 exec xvfb-run -a -n $(($$ % 30000 + 100)) -s '-screen 0 1024x768x24 -noreset -r' "$0" "$@"

work=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; rm -rf "$work"' EXIT
export LANG=C.UTF-8 QT_QPA_PLATFORM=xcb XDG_RUNTIME_DIR=$work ROWFRAME_SETTINGS=/dev/null
openbox >/dev/null 2>&1 &

# until_true WHAT COMMAND...
until_true() {
  for _ in $(seq 400); do "${@:2}" >/dev/null 2>&1 && return; sleep 0.1; done
  echo "never: $1"; cat "$work/said" 2>/dev/null; exit 1
}
is_active() { [[ "$(xdotool getactivewindow getwindowname)" =~ ^$1$ ]]; }
is_gone() { ! kill -0 "$1"; }
said() { until_true "$1" grep -qxF "$1" "$work/said"; }
keys() { /usr/bin/python3 "$sources/tests/desktop/keys.py" "$@"; }
has_layout() { [ "$(keys layout)" = "$1" ]; }
click() { xdotool mousemove --window "$(xdotool getactivewindow)" "$1" "$2" click 1; }
# A click is lost as long as a host has not put its report into the window.
clicked() { grep -qxF "$3" "$work/said" || { click "$1" "$2"; sleep 2; grep -qxF "$3" "$work/said"; }; }
# The file dialog's list of completions takes an Enter that comes while it opens or closes.
answered() { ! is_active "$1" || { xdotool key Return; sleep 3; return 1; }; }
start() { "${@:2}" >"$work/said" 2>&1 & pid=$!; until_true "$1 opens" is_active "$1"; sleep 0.5; }
close_saving() { xdotool key alt+F4; until_true "it asks" is_active Rowframe; xdotool key Return; }
end() { until_true "it ends" is_gone $pid; wait $pid || { cat "$work/said"; exit 1; }; }
until_true "the window manager runs" xdotool get_num_desktops
