#!/usr/bin/env bash
# reader.sh BIN SOURCES: a client in another process works in the program over the desktop's accessibility bus.
source "$(dirname "$0")/desktop.sh"

/usr/bin/python3 "$sources/examples/make_sales.py" "$work/sales.db"
export QT_LINUX_ACCESSIBILITY_ALWAYS_ON=1 GSETTINGS_BACKEND=memory
dbus-run-session -- /usr/bin/python3 "$sources/tests/desktop/reader.py" "$bin/rowframe" "$sources/examples" "$work" \
  >"$work/said" 2>&1 || { cat "$work/said"; exit 1; }
! grep "invalid signature" "$work/said"
