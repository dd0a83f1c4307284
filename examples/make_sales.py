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


main(sys.argv[1])
