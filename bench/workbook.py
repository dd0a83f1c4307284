#!/usr/bin/python3
"""workbook.py DATABASE COUNT FILE: so many sales as a workbook, row by row, with as little memory as that takes."""
import sqlite3
import sys

import xlsxwriter

database, count, file = sys.argv[1:]
with xlsxwriter.Workbook(file, {"constant_memory": True}) as book:
    sheet, money = book.add_worksheet(), book.add_format({"num_format": "#,##0.00"})
    rows = sqlite3.connect(database).execute(f"select * from sales limit {count}")
    sheet.write_row(0, 0, [column[0] for column in rows.description])
    for number, row in enumerate(rows, 1):
        for column, value in enumerate(row):
            sheet.write(number, column, value, money if column in (3, 4) else None)
