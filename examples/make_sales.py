#!/usr/bin/env python3
"""Makes the small sales database of the examples:  make_sales.py out/sales.db"""
import pathlib
import random
import sqlite3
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


main(sys.argv[1])
