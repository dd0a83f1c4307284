"""reader.py PROGRAM EXAMPLES FOLDER: does what a screen reader does, with the library that screen readers use."""
import contextlib
import datetime
import os
import pathlib
import sqlite3
import subprocess
import sys
import time

import pyatspi
from gi.repository import GLib

program, examples, work = sys.argv[1:4]
heard = []


def hear(event):
    with contextlib.suppress(GLib.Error):  # it may be gone
        heard.append((str(event.type), event.source.name, event.detail1, str(event.any_data)))


def until(what, find):
    for _ in range(800):
        while GLib.MainContext.default().iteration(False):
            pass
        with contextlib.suppress(GLib.Error):
            if found := find():
                return found
        time.sleep(0.05)
    sys.exit(f"never: {what}\n{heard}")


def hears(kind, name, detail=None):
    until(f"{kind} of {name}", lambda: any(e[0].startswith(kind) and e[1] == name and detail in (None, e[2]) for e in heard))


def keys(*words):
    subprocess.run(["xdotool", *words], check=True)


def asks():
    return subprocess.run(["xdotool", "getactivewindow", "getwindowname"], capture_output=True, text=True).stdout == "Rowframe\n"


def text(element):
    return element.queryText().getText(0, -1)


@contextlib.contextmanager
def shown(definition, title, options=("--db", f"{work}/sales.db", "--update")):
    running = subprocess.Popen([program, definition, "--show", *options])
    try:
        window = until(title, lambda: next((window for application in pyatspi.Registry.getDesktop(0) if application
                                            for window in application if window and window.name == title
                                            and window.getState().contains(pyatspi.STATE_ACTIVE)), None))
        # Readers go through all children of a window at each step: one row more must not be one child more.
        assert window.childCount == 1
        yield window[0]
        keys("key", "alt+F4")
        if until("it ends or asks whether to save", lambda: running.poll() is not None or asks()) and running.poll() is None:
            keys("key", "Return")
        until("it ends", lambda: running.poll() is not None)
        assert running.returncode == 0
    finally:
        running.kill()


def saved(select):
    return sqlite3.connect(f"{work}/sales.db").execute(select).fetchone()


pyatspi.Registry.registerEventListener(hear, "object:state-changed", "object:text-changed", "object:children-changed",
                                       "object:text-caret-moved")
order, was_paid = saved("SELECT id, paid FROM orders ORDER BY id LIMIT 1 OFFSET 1")
with shown(f"{examples}/orders.srf", "Orders") as form:
    def cells(name):
        return [child for child in form if child.name == name and child.getRoleName() != "label"]

    assert text(cells("No.")[1]) == str(order)
    assert [entry.name for entry in cells("Customer")[0]].count(text(cells("Customer")[0])) == 1
    price, paid = cells("Price")[1], cells("Paid")[1]
    assert (price.getRoleName(), paid.getRoleName()) == ("text", "check box")
    place = price.queryComponent().getExtents(pyatspi.DESKTOP_COORDS)
    assert form.queryComponent().getAccessibleAtPoint(place.x + 5, place.y + 5, pyatspi.DESKTOP_COORDS) == price

    keys("key", "Tab")
    hears("object:state-changed:focused", "Product", 1)
    products = [entry.name for entry in cells("Product")[0]]
    shown_product = products.index(text(cells("Product")[0]))
    keys("key", "F4")
    hears("object:state-changed:focused", products[shown_product], 1)
    keys("key", "Down")
    hears("object:state-changed:focused", products[shown_product + 1], 1)
    keys("key", "Escape", "Tab")
    hears("object:state-changed:focused", "Ordered", 1)
    ordered = datetime.date.fromisoformat(text(cells("Ordered")[0]))
    keys("key", "F4", "Down")
    hears("object:state-changed:focused", f"{ordered + datetime.timedelta(weeks=1):%A, %-d %B %Y}", 1)
    heard.clear()
    keys("key", "Escape")
    hears("object:state-changed:focused", "Ordered", 1)  # the calendar has closed
    keys("key", "Right")
    hears("object:text-caret-moved", "Ordered")
    price.queryEditableText().setTextContents("77.25")
    until("the price is typed", lambda: text(price) == "77.25")
    colleague = sqlite3.connect(f"{work}/sales.db", isolation_level=None)
    colleague.execute("BEGIN IMMEDIATE")
    keys("key", "ctrl+s")
    time.sleep(1.5)  # the window goes on
    assert "notification" not in [window.getRoleName() for window in form.getApplication()]
    colleague.execute("ROLLBACK")
    hears("object:state-changed:focused", "Saved", 1)
    paid.queryAction().doAction(0)
    hears("object:state-changed:checked", "Paid", int(was_paid != "Y"))
    colleague.execute("BEGIN IMMEDIATE")
    keys("key", "ctrl+s")
    cells("New")[0].queryAction().doAction(0)
    hears("object:children-changed:add", "Orders")
    cells("Delete")[0].queryAction().doAction(0)
    hears("object:children-changed:remove", "Orders")
    keys("key", "alt+F4")  # it waits for the database
    hears("object:state-changed:showing", "Saving changes", 1)
    assert "notification" in [window.getRoleName() for window in form.getApplication()]
    colleague.execute("ROLLBACK")
assert saved(f"SELECT price, paid FROM orders WHERE id = {order}") == (77.25, "N" if was_paid == "Y" else "Y")

# What a nested report has for a customer stands under its object.
with shown(f"{examples}/nested/customers.srf", "Customers and their sales", ("--db", f"{work}/sales.db")) as form:
    sales = next(child for child in form if child.name == "Sales")
    customer = text(next(child for child in form if child.name == "Name"))
    products = saved(f"SELECT group_concat(product, ' ') FROM (SELECT product FROM sales WHERE customer = '{customer}' "
                     "ORDER BY sold)")[0]
    assert " ".join(text(child) for child in sales if child.name == "Product") == f"Product {products}"  # with its heading
    place = sales[5].queryComponent().getExtents(pyatspi.DESKTOP_COORDS)
    assert form.queryComponent().getAccessibleAtPoint(place.x + 5, place.y + 5, pyatspi.DESKTOP_COORDS) == sales[5]

# A crosstab is heard line by line, and a chart by its title.
with shown(f"{examples}/crosstab.srf", "Sales by quarter", ("--db", f"{work}/sales.db")):
    heard.clear()
    keys("key", "Down")
    hears("object:state-changed:focused", "Region", 1)
    keys("key", "Up", "Up")  # as many names as a line has values
    hears("object:state-changed:focused", "Sales in 2026. Region, Product, First half Q1, First half Q2, First half, "
          "Second half Q3, Second half Q4, Second half, Year", 1)
subprocess.run([program, "--select", "select region, amount from sales", "--db", f"{work}/sales.db", "--style", "graph",
                "--title", "Takings", "-o", f"{work}/chart.srf"], check=True)
with shown(f"{work}/chart.srf", "Takings", ("--db", f"{work}/sales.db")) as form:
    assert [child.name for child in form if child.getRoleName() == "image"] == ["Takings"]

# Pages are for paper, and for its preview: the foot of a window tells how many rows there are.
subprocess.run([program, "--select", "select id, product from orders", "--db", f"{work}/sales.db", "--style", "form",
                "--title", "All orders", "-o", f"{work}/all.srf"], check=True)
for is_preview, options in (False, ()), (True, ("--modify", "rowframe.print.preview.zoom=40 rowframe.print.preview=yes")):
    with shown(f"{work}/all.srf", "All orders", ("--db", f"{work}/sales.db", *options)) as form:
        foot = [text(child) for child in form
                if child.getRoleName() in ("text", "label") and child.getState().contains(pyatspi.STATE_SHOWING)]
        assert (f"{saved('SELECT count(*) FROM orders')[0]} rows" in foot) != is_preview, foot
        assert any(word.startswith("Page ") for word in foot) == is_preview, foot

# A button of the report's own takes its letter, and no other, from the buttons below the rows.
cash = pathlib.Path(work, "cash.srf")
cash.write_text("""release 25; rowframe(units=1 processing=1 print.documentname="Cash") header(height=20) detail(height=20)
footer(height=30) table(column=(type=long name=id dbname="id" key=yes update=yes)
  column=(type=char(40) name=product dbname="product" update=yes)
  retrieve="SELECT id, product FROM orders WHERE id < 504" update="orders" updatewhere=0)
column(band=detail id=1 tabsequence=1 x="0" y="0" width="90" height="20")
column(band=detail id=2 tabsequence=2 x="99" y="0" width="90" height="20")
button(band=footer text="&Note" action="0" x="2" y="2" width="80" height="22")
button(band=footer text="&Order" action="8" x="90" y="2" width="80" height="22")""")
with shown(cash, "Cash") as form:
    def rows():
        return sum(child.name == "Id" for child in form)

    keys("key", "alt+e")  # New Row
    until("a new row", lambda: rows() == 4)
    keys("key", "alt+d")
    until("it is deleted", lambda: rows() == 3)
    heard.clear()
    keys("key", "alt+o")  # where one stands in the dialog comes after its window and the list
    until("a column to sort by", lambda: [e[1] for e in heard if e[0].startswith("object:state-changed:focused") and e[2]][-2:]
          == ["Columns", "entry"])
    keys("key", "Escape")

# The tools of a letter are buttons like others, and their shortcuts type nothing.
with shown(f"{examples}/letter.srf", "Reminders", ()) as form:
    def is_written_to(name):
        return any(text(field) == name for field in form
                   if field.name == "Name" and field.getState().contains(pyatspi.STATE_FOCUSED))

    next(tool for tool in form if tool.name == "Next").queryAction().doAction(0)
    until("the second letter", lambda: is_written_to("Tomáš Dvořák"))
    keys("key", "alt+n")
    until("the third letter", lambda: is_written_to("Ann Whitfield"))
    keys("key", "alt+x", "alt+f")
    until("the first letter", lambda: is_written_to("Zoë Okafor"))

# Neither the text of a password nor its keys reach the bus.
secret = pathlib.Path(work, "secret.srf")
secret.write_text("""release 25; rowframe(units=1 print.documentname="Secret") detail(height=30)
table(column=(type=long name=id dbname="id" key=yes update=yes) column=(type=char(40) name=word dbname="product" update=yes)
  column=(type=long name=quantity dbname="quantity" update=yes)
  retrieve="SELECT id, product, quantity FROM orders ORDER BY id" update="orders" updatewhere=0)
column(band=detail id=2 tabsequence=1 x="0" y="0" width="90" height="20" edit.password=yes edit.autoselect=yes)
column(band=detail id=3 tabsequence=2 x="99" y="0" width="90" height="20" edit.autoselect=yes)""")
pyatspi.Registry.registerKeystrokeListener(lambda key: heard.append(("key", key.event_string, 0, "")) or False,
                                           synchronous=False, preemptive=False)
with shown(secret, "Secret") as form:
    heard.clear()
    keys("type", "zq\t")
    hears("object:state-changed:focused", "Quantity", 1)
    keys("type", "8")
    hears("object:text-changed:insert", "Quantity")
    hears("key", "8")
    assert text(form[0]) == "" and form[0].getRoleName() == "password text"
    assert not [event for event in heard if event[1] in ("z", "q") or event[3] in ("z", "q", "zq")], heard
assert saved("SELECT product, quantity FROM orders ORDER BY id") == ("zq", 8)

# With the settings for slow readers, each item is led to by a label under its own name.
os.environ["ROWFRAME_SETTINGS"] = f"{work}/slow.ini"
pathlib.Path(os.environ["ROWFRAME_SETTINGS"]).write_text("[Application]\nACCESSIBILITY=1\nRFACCESSIBILITY=1\n")
with shown(f"{examples}/orders.srf", "Orders"):
    hears("object:state-changed:focused", "Next", 1)
    keys("key", "Tab")
    hears("object:state-changed:focused", "Next Product", 1)
