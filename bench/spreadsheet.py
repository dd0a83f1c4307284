#!/usr/bin/python3
"""spreadsheet.py LINES: copies so many lines of eight cells in LibreOffice, pastes them into another sheet, and prints
the seconds of a processor that the pasting took."""
import os
import pathlib
import subprocess
import sys
import tempfile

LIBRARY = """<?xml version="1.0" encoding="UTF-8"?>
<library:library xmlns:library="http://openoffice.org/2000/library" library:name="Standard">
<library:element library:name="Module1"/></library:library>"""
MODULE = """<?xml version="1.0" encoding="UTF-8"?>
<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Module1" script:language="StarBasic">
Function Ticks()
    file = FreeFile
    Open "/proc/self/stat" For Input As #file
    Line Input #file, stat
    Close #file
    words = Split(Mid(stat, InStr(stat, ") ") + 2), " ")
    Ticks = CLng(words(11)) + CLng(words(12))
End Function
Sub Main
    Dim hidden(0) As New com.sun.star.beans.PropertyValue, text(2) As New com.sun.star.beans.PropertyValue
    hidden(0).Name = "Hidden" : hidden(0).Value = True
    text(0).Name = "Hidden" : text(0).Value = True
    text(1).Name = "FilterName" : text(1).Value = "Text - txt - csv (StarCalc)"
    text(2).Name = "FilterOptions" : text(2).Value = "44,34,76,1"
    sheet = StarDesktop.loadComponentFromURL("private:factory/scalc", "_blank", 0, hidden())
    cells = StarDesktop.loadComponentFromURL("file://FOLDER/cells.csv", "_blank", 0, text())
    cells.CurrentController.select(cells.Sheets(0).getCellRangeByPosition(0, 0, 7, LAST))
    copied = cells.CurrentController.getTransferable()
    begin = Ticks()
    sheet.CurrentController.insertTransferable(copied)
    taken = Ticks() - begin
    file = FreeFile
    Open "FOLDER/taken" For Output As #file
    Print #file, taken
    Print #file, sheet.Sheets(0).getCellByPosition(7, LAST).String
    Close #file
    StarDesktop.terminate()
End Sub
</script:module>"""

lines = int(sys.argv[1])
with tempfile.TemporaryDirectory() as name:
    folder = pathlib.Path(name)
    office = ["soffice", f"-env:UserInstallation=file://{name}", "--headless"]
    quiet = {"stdout": subprocess.DEVNULL, "stderr": subprocess.DEVNULL}
    subprocess.run([*office, "--terminate_after_init"], **quiet)  # which makes the folders for macros
    macros = folder / "user/basic/Standard"
    (macros / "script.xlb").write_text(LIBRARY)
    (macros / "Module1.xba").write_text(MODULE.replace("FOLDER", name).replace("LAST", str(lines - 1)))
    with open(folder / "cells.csv", "w") as file:
        for line in range(lines):
            print(*(f"cell {line * column}" for column in range(1, 9)), sep=",", file=file)
    subprocess.run([*office, "macro:///Standard.Module1.Main"], **quiet)  # it may fail while it ends
    ticks, last = (folder / "taken").read_text().splitlines()
    if last != f"cell {(lines - 1) * 8}":
        sys.exit("nothing was pasted")
    print(int(ticks) / os.sysconf("SC_CLK_TCK"))
