#!/usr/bin/env python3
"""Makes the small sales database of the examples:  make_sales.py out/sales.db"""
import math
import pathlib
import random
import sqlite3
import struct
import sys

REGIONS = {
    "North": ["Aurora Trading", "Birch & Sons", "Fjord Supplies"],
    "South": ["Casa Verde", "Olive Grove", "Solara"],
    "West": ["Harbour Goods", "Pacific Tools"],
}
PRODUCTS = [("Desk lamp", 39.9), ("Office chair", 249.0), ("Standing desk", 689.0), ("Notebook", 4.5), ("Monitor", 319.0)]


def rows():
    dice = random.Random(7)
    number = 1000
    for region, customers in REGIONS.items():
        for customer in customers:
            for _ in range(dice.randint(9, 16)):
                product, price = dice.choice(PRODUCTS)
                quantity = dice.randint(1, 12)
                number += 1
                day = f"2026-{dice.randint(1, 11):02}-{dice.randint(1, 28):02}"
                yield number, region, customer, product, day, quantity, round(price * quantity, 2)


def add_orders(database):
    """For the order form."""
    dice = random.Random(3)
    customers = [(name, region) for region, names in REGIONS.items() for name in names]
    database.execute("CREATE TABLE customers (id INTEGER PRIMARY KEY, name VARCHAR(40), region VARCHAR(20))")
    database.executemany("INSERT INTO customers (name, region) VALUES (?, ?)", customers)
    database.execute(
        "CREATE TABLE orders (id INTEGER PRIMARY KEY, customer INTEGER REFERENCES customers, product VARCHAR(40),"
        " ordered DATE, quantity INTEGER, price DECIMAL(12, 2), shipping CHAR(1), paid CHAR(1))"
    )
    for number in range(501, 513):
        product, price = dice.choice(PRODUCTS)
        order = (number, dice.randint(1, len(customers)), product, f"2026-11-{2 * (number - 500):02}",
                 dice.randint(1, 12), price, dice.choice("PPE"), dice.choice("YYN"))
        database.execute("INSERT INTO orders VALUES (?, ?, ?, ?, ?, ?, ?, ?)", order)


def signature(seed):
    """A scrawl as ink: see docs/formats.md."""
    points = [(int(500 + 26 * t + 330 * math.cos(t / 2.9 + seed)),
               int(1400 + (750 - 2.6 * t) * math.sin(t / 2.9 + seed) * math.cos(t / (11 + seed))),
               int(520 + 260 * math.sin(t / 2.9))) for t in (step / 2 for step in range(400))]
    return (b"RFIK" + struct.pack("<HIHHBBBI", 1, 0x8A2800, 45, 45, 0, 0, 1, len(points)) +
            b"".join(struct.pack("<iiH", *point) for point in points))


def add_deliveries(database):
    database.execute("CREATE TABLE deliveries (id INTEGER PRIMARY KEY, receiver VARCHAR(40), remarks TEXT, signature BLOB)")
    database.executemany("INSERT INTO deliveries VALUES (?, ?, ?, ?)", [
        (1, "Aurora Trading", r"{\rtf1 Three boxes, left {\b at the side door}.\par}", signature(1)),
        (2, "Casa Verde", r"{\rtf1{\colortbl;\red180\green0\blue0;}One corner is {\cf1\i dented}.\par}", signature(4)),
        (3, "Harbour Goods", None, None)])


def main(path):
    path = pathlib.Path(path)
    path.parent.mkdir(parents=True, exist_ok=True)
    path.unlink(missing_ok=True)
    with sqlite3.connect(path) as database:
        database.execute(
            "CREATE TABLE sales (id INTEGER PRIMARY KEY, region VARCHAR(20), customer VARCHAR(40),"
            " product VARCHAR(40), sold DATE, quantity INTEGER, amount DECIMAL(12, 2))"
        )
        database.executemany("INSERT INTO sales VALUES (?, ?, ?, ?, ?, ?, ?)", rows())
        add_orders(database)
        add_deliveries(database)


main(sys.argv[1])
