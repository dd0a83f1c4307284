#!/usr/bin/env bash
# input_method.sh BIN SOURCES: each column gets back the input method that the user switched to there.
[ -n "${HAS_BUS:-}" ] || HAS_BUS=1 exec dbus-run-session -- "$0" "$@"
source "$(dirname "$0")/desktop.sh"

export HOME=$work XDG_CONFIG_HOME=$work/config XDG_CACHE_HOME=$work/cache GSETTINGS_BACKEND=memory QT_IM_MODULE=ibus
ibus-daemon --panel disable --emoji-extension disable >/dev/null 2>&1 &
daemon=$!
has_engine() { [ "$(ibus engine)" = "$1" ]; }
until_true "IBus runs" ibus engine xkb:us::eng

start "Qt host" "$bin/qt_host"
click 60 30
ibus engine xkb:fr::fra
click 300 30
until_true "the second column begins with what is on" has_engine xkb:fr::fra
ibus engine xkb:de::deu
click 100 30
until_true "the first column is French again" has_engine xkb:fr::fra
click 260 30
until_true "the second column is German again" has_engine xkb:de::deu

SECONDS=0
kill -STOP $daemon
{ sleep 20; kill -CONT $daemon; } >/dev/null 2>&1 &
click 100 30
click 260 30
xdotool key alt+F4
end
kill -CONT $daemon
[ $SECONDS -lt 15 ] || { echo "an input method that hangs holds the window up"; exit 1; }
