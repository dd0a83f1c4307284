"""A table to edit in a window of PyQt6:  pyqt_window.py DATABASE

The PyQt6 of your system (Debian's python3-pyqt6) shares its Qt with rowframe. That of pip has its own, and does not do.
"""
import sys

from PyQt6 import sip
from PyQt6.QtWidgets import QApplication, QMainWindow, QWidget
import rowframe

application = QApplication(sys.argv)  # before the library
rf = rowframe.Library()


class Table(QWidget):
    """The rows of a select."""

    def __init__(self, select, database):
        super().__init__()
        place = rf.rfAdoptWindow(rf.RF_QT_WIDGET, sip.unwrapinstance(self), None)
        self.report = rf.select(select, database, style="grid", inside=place)
        self.grid = self.report.GetWindow()

    def save(self):
        """False when something was refused, of which people have been told."""
        return rf.rfUpdate(self.grid) == 0 and rf.rfWinProc(self.grid, rf.RFM_MODIFIEDCOUNT, 0, 0) == 0

    def resizeEvent(self, _):
        rf.rfSendMessage(self.grid, rf.RF_WM_SIZE, 0, self.height() << 16 | self.width())

    def focusInEvent(self, _):
        rf.rfSendMessage(self.grid, rf.RF_WM_SETFOCUS, 0, 0)


class Window(QMainWindow):
    def __init__(self):
        super().__init__()
        self.setWindowTitle("Sales")
        self.resize(500, 400)
        self.table = Table("select id, customer, quantity from sales", sys.argv[1])
        self.table.report.listen(self.hear)
        self.setCentralWidget(self.table)

    def hear(self, event, arguments):
        if event == rf.RF_ITEM_CHANGING:
            self.statusBar().showMessage(f"Row {arguments[0]} becomes {rowframe.read_text(arguments[2])}")
        if event == rf.RF_DOUBLE_CLICKED:
            self.statusBar().showMessage(f"A double click on row {arguments[2]}")

    def closeEvent(self, event):
        event.setAccepted(self.table.save())


window = Window()
window.show()
application.exec()
