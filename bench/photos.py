#!/usr/bin/python3
"""photos.py DATABASE [FILE]: articles with their photos as a PDF, as somebody without a report engine would write it. Without a file it makes the articles, and the photos beside the database."""
import pathlib
import sqlite3
import sys

from PIL import Image
from reportlab.lib.pagesizes import A4
from reportlab.pdfgen.canvas import Canvas

ARTICLES, PHOTOS = 20_000, 200
WIDTH, HEIGHT = A4
LINE, MARGIN = 40, 40


def make(database):
    folder = pathlib.Path(database).parent
    photos = [str(folder / f"{photo}.jpg") for photo in range(PHOTOS)]
    for number, photo in enumerate(photos):
        picture = Image.effect_noise((40, 30), 80).resize((800, 600), Image.BICUBIC).convert("RGB")
        picture.paste((number, 255 - number, 128), (0, 0, 100, 100))
        picture.save(photo, quality=85)
    connection = sqlite3.connect(database)
    connection.execute("create table articles (id integer primary key, name varchar(40), photo varchar(250))")
    connection.executemany("insert into articles values (?, ?, ?)", ((i, f"Article {i}", photos[i % PHOTOS]) for i in range(1, ARTICLES + 1)))
    connection.commit()


def draw(database, file):
    page = Canvas(file, pagesize=A4, pageCompression=1)
    y = 0
    for number, name, photo in sqlite3.connect(database).execute("select id, name, photo from articles"):
        if y < MARGIN:
            if y:
                page.showPage()
            page.setFont("Helvetica", 9)
            y = HEIGHT - MARGIN - LINE
        page.drawRightString(90, y, str(number))
        page.drawString(100, y, name)
        page.drawImage(photo, 300, y, 48, 36)
        y -= LINE
    page.save()


draw(*sys.argv[1:]) if len(sys.argv) > 2 else make(sys.argv[1])
