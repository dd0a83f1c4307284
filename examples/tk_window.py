"""A table to edit in a window of Tk:  tk_window.py DATABASE"""
import sys
import tkinter

import rowframe

rf = rowframe.Library()
window = tkinter.Tk()
window.title("Sales")
frame = tkinter.Frame(window, width=500, height=400)
frame.pack(fill="both", expand=True)
window.update()  # the frame is on the screen from now on
place = rf.rfAdoptWindow(rf.RF_X11_WINDOW, frame.winfo_id(), None)
sales = rf.select("select id, customer, quantity from sales", sys.argv[1], style="grid", inside=place)
table = sales.GetWindow()


def fit(_=None):
    rf.rfSendMessage(table, rf.RF_WM_SIZE, 0, frame.winfo_height() << 16 | frame.winfo_width())


def save():
    """False when something was refused, of which people have been told."""
    return rf.rfUpdate(table) == 0 and rf.rfWinProc(table, rf.RFM_MODIFIEDCOUNT, 0, 0) == 0


def work():
    rf.rfProcessMessages()
    window.after(20, work)


tkinter.Button(window, text="Save", command=save).pack()
window.protocol("WM_DELETE_WINDOW", lambda: save() and window.destroy())
frame.bind("<Configure>", fit)
fit()
work()
window.mainloop()
