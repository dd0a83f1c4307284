"""Drives the library as a host in another language would: by its exported names alone."""
import ctypes
import sys


def text(value):
    return ctypes.create_string_buffer((value + "\0").encode("utf-16-le"))


library = ctypes.CDLL(sys.argv[1])
library.rfCompile.restype = ctypes.c_void_p
library.rfFree.argtypes = [ctypes.c_void_p]
library.rfCreateWindow.argtypes = [ctypes.c_void_p] * 2 + [ctypes.c_uint32] + [ctypes.c_int32] * 4 + [ctypes.c_uint32] + [
    ctypes.c_void_p
] * 3
library.rfGetColumnNumber.restype = ctypes.c_int16

error = ctypes.create_string_buffer(512)
report = library.rfCompile(text(open(sys.argv[2]).read()), error, None)
assert report, error.raw.decode("utf-16-le")
window = library.rfCreateWindow(None, None, 0x400, 0, 0, 0, 0, 0, None, None, report)
assert library.rfSetDBvendor(window, text("SQLite")) == 0
assert library.rfSetDBdatabase(window, text(sys.argv[3])) == 0
rows = library.rfRetrieve(window, None, 0)
assert rows > 50, rows
column = library.rfGetColumnNumber(window, text("region"))
item = ctypes.create_string_buffer(200)
assert library.rfGetItemString(window, 1, column, item, 100, 0, 0) == 0
assert item.raw.decode("utf-16-le").rstrip("\0") == "North"
assert library.rfFree(report) == 1
assert library.rfFree(report) == 0
assert library.rfRetrieve(window, None, 0) == -5
