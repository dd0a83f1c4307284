#!/usr/bin/python3
"""canvas.py DATABASE COUNT FILE: so many sales as a PDF, each text drawn at its place, as somebody without a report engine would write it."""
import sqlite3
import sys

from reportlab.lib.pagesizes import A4
from reportlab.pdfgen.canvas import Canvas

database, count, file = sys.argv[1:]
WIDTH, HEIGHT = A4
LINE, MARGIN = 13, 40
columns = [(90, True, str), (150, True, str), (160, False, str), (350, True, "{:,.2f}".format), (430, True, "{:,.2f}".format), (450, False, str)]

page = Canvas(file, pagesize=A4, pageCompression=1)
y = 0
for row in sqlite3.connect(database).execute(f"select id, customer, name, amount, price, day from sales limit {count}"):
    if y < MARGIN:
        if y:
            page.showPage()
        page.setFont("Helvetica", 9)
        y = HEIGHT - MARGIN
    for value, (x, is_right, text) in zip(row, columns):
        (page.drawRightString if is_right else page.drawString)(x, y, text(value))
    y -= LINE
page.save()
