"""keys.py KEY...: presses keys by their codes, or with gN switches to layout N as a user would. Unlike xdotool it leaves
the layout alone. The word "layout" prints the active one."""
import ctypes
import sys

x11, xtest = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXtst.so.6")
x11.XOpenDisplay.restype = ctypes.c_void_p
display = ctypes.c_void_p(x11.XOpenDisplay(None))
CORE_KEYBOARD = 0x100

for key in sys.argv[1:]:
    if key == "layout":
        state = (ctypes.c_ubyte * 32)()
        x11.XkbGetState(display, CORE_KEYBOARD, state)
        print(state[0])
    elif key.startswith("g"):
        x11.XkbLockGroup(display, CORE_KEYBOARD, int(key[1:]))
    else:
        for is_down in (1, 0):
            xtest.XTestFakeKeyEvent(display, int(key), is_down, 0)
    x11.XSync(display, 0)
