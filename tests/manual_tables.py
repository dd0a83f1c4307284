"""The tables of somebody who reads the manual: other names than the sample's, and values that it does not have.

NAMES is the only place that knows both; told() says a recipe, an example or a file in the reader's names.
"""
import datetime
import random
import re
import sqlite3

NAMES = {
    "sales": "verkäufe", "region": "gebiet", "customer": "kunde", "customers": "kunden", "product": "ware", "sold": "gebucht",
    "quantity": "menge", "amount": "betrag", "id": "nr", "orders": "aufträge", "ordered": "bestellt", "price": "preis",
    "shipping": "versand", "paid": "bezahlt", "members": "mitglieder", "born": "geboren", "class": "klasse", "mail": "post",
    "shifts": "schichten", "visits": "besuche", "begun": "kam", "ended": "ging", "moves": "lager", "article": "artikel",
    "pieces": "anzahl", "payments": "zahlungen", "payer": "zahler", "who": "wer", "hours": "stunden",
    "North": "Łódź", "South": "Αθήνα", "West": "山口", "Aurora Trading": "Łukasz Żółć", "Solara": "山田商店", "Olive Grove": "Ελένη Παππά"}
WORD = re.compile(rf"(?<![^\W_])({'|'.join(sorted(NAMES, key=len, reverse=True))})(?![^\W_])(?!=)")


def told(text):
    return WORD.sub(lambda name: NAMES[name[1]], text)


TODAY = datetime.datetime.utcnow().replace(hour=0, minute=0, second=0, microsecond=0)
LONG = "Büromöbel und Zubehör für Schulen, Kindergärten und Vereine, auch in Sonderfarben " * 3
TEXTS = ["Łukasz Żółć", "Ελένη Παππά", "山田商店", "Jörg", "", None, LONG.strip(), "O'Neill & Söhne", "Ann", "Zoë", "Кофе", "\"Zur Post\""]
REGIONS = ["Łódź", "Αθήνα", "山口", None]


def make(path):
    """In the place of examples/make_sales.py: whole amounts, days with times, several years, and what is not known."""
    dice = random.Random(5)
    moment = lambda days: str(TODAY - datetime.timedelta(dice.randrange(days), dice.randrange(1, 86400)))[:19]
    fill = lambda table, rows: database.executemany(f"INSERT INTO {table} VALUES ({', '.join('?' * len(rows[0]))})", rows)
    with sqlite3.connect(path) as database:
        database.executescript("DROP TABLE sales; DROP TABLE orders; DROP TABLE customers" + told(""";
            CREATE TABLE sales (id INTEGER PRIMARY KEY, region VARCHAR(20), customer VARCHAR(300), product TEXT, sold DATETIME,
                quantity INTEGER, amount INTEGER);
            CREATE TABLE customers (id INTEGER PRIMARY KEY, name VARCHAR(300), region VARCHAR(20));
            CREATE TABLE orders (id INTEGER PRIMARY KEY, customer INTEGER REFERENCES customers, product TEXT, ordered DATETIME,
                quantity INTEGER, price INTEGER, shipping CHAR(1), paid CHAR(1))"""))
        fill(told("sales"), [(
            number * 2, dice.choice(REGIONS), dice.choice(TEXTS), dice.choice(TEXTS),
            dice.choice([moment(1500), None, "2026-11-30 17:45:00", "2026-03-15 00:00:01"]),
            dice.choice([None, dice.randrange(-9, 99)]), dice.choice([None, dice.randrange(-99, 999999)])) for number in range(1, 1500)])
        fill(told("customers"), [(number, name, dice.choice(REGIONS)) for number, name in enumerate(TEXTS, 1) if name])
        fill(told("orders"), [(number + number // 7, dice.choice([None, 1, 2, 3]), dice.choice(TEXTS), moment(60), dice.randrange(1, 9),
                               dice.randrange(1, 9999), dice.choice("PE"), dice.choice(["Y", "N", None])) for number in range(501, 1700)])


def more(database, statement):
    """Behind the few rows that the manual adds to a table come a thousand others."""
    table = {own: name for name, own in NAMES.items()}.get("".join(re.findall(r"^INSERT INTO (\w+)", statement)))
    dice = random.Random(table)
    day = lambda: str(TODAY - datetime.timedelta(dice.randrange(30000)))[:10]
    moment = lambda hours: f"2026-11-0{dice.randrange(3, 9)} {dice.randrange(*hours):02}:{dice.randrange(60):02}"
    make_row = {
        "members": lambda: (None, dice.choice(TEXTS) or "Ann Reed", dice.choice([day(), "2014-11-02", None]), dice.choice(["3b", "2a", None]),
                            dice.choice(["", None, "łukasz@example.com"]), dice.choice([None, "+48 22 555 01 99"])),
        "shifts": lambda: (moment((0, 9))[:10], dice.choice(["early", "late"]), dice.choice(TEXTS) or "Ann"),
        "visits": lambda: (dice.choice(TEXTS), moment((7, 12)), dice.choice([None, moment((12, 20))])),
        "moves": lambda: (None, day(), dice.choice(TEXTS), dice.randrange(-20, 20))}.get(table)
    if make_row:
        made = [make_row() for _ in range(1100)]
        database.executemany(f"INSERT INTO {told(table)} VALUES ({', '.join('?' * len(made[0]))})", made)
        database.commit()
