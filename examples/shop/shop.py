#!/usr/bin/env python3
"""Customers, and the orders of the one that you find. docs/hosts.md builds this program step by step.

    python3 shop.py [LIBRARY INCLUDE] FOLDER DATABASE
"""
import pathlib
import sys

sys.path.insert(0, str(pathlib.Path(__file__).parent.parent))
import rowframe

*place, folder, database = sys.argv[1:]
rf = rowframe.Library(*place)
# A connection string leads to a server.
transaction = rf.rfCreateTransaction(["ODBC"] + [None] * 6 + [database] if "=" in database else ["SQLite", database])


def open_report(name):
    report = rf.open(pathlib.Path(folder, name + ".srf").read_text("utf-8"))
    report.SetTransaction(transaction)
    return report


def retrieve(report, *arguments):
    rows = report.Retrieve(0, arguments)
    # A server that was started again has forgotten us.
    if rows < 0 and rf.rfTransactionConnect(transaction) == 0:
        rows = report.Retrieve(0, arguments)
    if rows < 0:
        print(rf.rfGetFailure())
    return rows


def show_order(row):
    print(f"  {orders.pieces[row]} x {orders.product[row]}")


def show_orders(customer):
    if retrieve(orders, customers.id[customer]) >= 0:
        print(customers.name[customer])
        for row in range(1, orders.RowCount() + 1):
            show_order(row)


def hear(event, arguments):
    if event == rf.RF_ROW_FOCUS_CHANGING and orders.ModifiedCount() > 0:
        print("These orders are not saved yet.")
        return 1
    if event == rf.RF_ROW_FOCUS_CHANGED:
        orders.Reset()  # these were another customer's
        if arguments[0] > 0:  # the last one may have gone
            show_orders(arguments[0])


def quoted(text):
    """In an expression a text stands between quotes, and ~ before each quote or ~ in it."""
    return "'" + text.replace("~", "~~").replace("'", "~'") + "'"


def find(name):
    row = customers.Find(f"pos(lower(name), lower({quoted(name)})) > 0", 1, customers.RowCount())
    if row > 0:
        customers.Scroll(rf.RFM_SCROLLTOROW, row)
    else:
        print("There is no such customer." if row == 0 else rf.rfGetFailure())


def change_pieces(text):
    orders.SetColumn(orders.GetColumnNumber("pieces"))
    if orders.SetCurrentText(text) == 0 and orders.AcceptText() == 1:
        show_order(orders.GetRow())
    else:
        print(rf.rfGetFailure())
        orders.SendMessage(rf.RFM_RESETEDITTEXT, 0, 0)


def add(product):
    row = orders.InsertRow(0)
    orders.customer[row] = customers.id[customers.GetRow()]
    orders.product[row] = product
    orders.SetRow(row)
    show_order(row)


def save(_):
    reports = customers, orders
    if all(report.Update(0, 1) == 0 for report in reports) and rf.rfTransactionCommit(transaction) == 0:
        for report in reports:
            report.ResetUpdate()
        print("Saved.")
    else:
        print(rf.rfGetFailure())
        rf.rfTransactionRollback(transaction)


def ask():
    try:
        return input("> ")
    except EOFError:
        return None


def reload(_):
    show_orders(customers.GetRow())


def explain(_):
    print("find NAME, add PRODUCT, pieces NUMBER, save, reload")


commands = {"find": find, "pieces": change_pieces, "add": add, "save": save, "reload": reload}
with open_report("customers") as customers, open_report("orders") as orders:
    customers.listen(hear)
    if rf.rfTransactionConnect(transaction) != 0:
        print(rf.rfGetFailure())
    retrieve(customers)
    while (line := ask()) is not None:
        command, _, rest = line.partition(" ")
        commands.get(command, explain)(rest)
    print()
rf.rfFreeTransaction(transaction)
