"""What the selects of the manual must give, worked out in Python from the rows of the sample, or of a reader's own tables."""
import collections
import datetime
import itertools
import statistics
import types

import manual_tables


class Tables:
    """The rows of each table, in the sample's names."""

    def __init__(self, database):
        self.database = database

    def __getattr__(self, table):
        names = {own: name for name, own in manual_tables.NAMES.items()}
        isSample = self.database.execute("SELECT 1 FROM sqlite_schema WHERE name = ?", [table]).fetchone()
        found = self.database.execute(f"SELECT * FROM {table if isSample else manual_tables.NAMES[table]}")
        columns = [names.get(column[0], column[0]) for column in found.description]
        self.__dict__[table] = [types.SimpleNamespace(**dict(zip(columns, row))) for row in found]
        return self.__dict__[table]


def split(found, *names):
    """The rows of each group, behind what they have in common."""
    groups = collections.defaultdict(list)
    for row in found:
        groups[tuple(name(row) if callable(name) else getattr(row, name) for name in names)].append(row)
    return groups.items()


def known(found, name="amount"):
    return [value for row in found if (value := getattr(row, name)) is not None]


def total(found, name="amount"):
    values = known(found, name)
    return sum(values) if values else None


def mean(found):
    values = known(found)
    return sum(values) / len(values) if values else None


def part(text, *place):
    """Of a moment; of no moment nothing."""
    return text and text[slice(*place)]


def days_since(text):
    return (manual_tables.TODAY - datetime.datetime.fromisoformat(text[:10])).days


def year_of(row):
    return part(row.sold, 4)


def month_of(row):
    return int(part(row.sold, 5, 7) or 0)


def in_time(found, name="sold"):
    """As SQLite orders them, what is not known first."""
    return sorted(found, key=lambda row: (getattr(row, name) or "", row.id))


def so_far(found):
    return (found[:place] for place in range(1, len(found) + 1))


def ranked(found, *names):
    """Groups with the largest sum first."""
    return sorted(((*key, total(rows)) for key, rows in split(found, *names)), key=lambda group: -(group[-1] or 0))


def others(t):
    places = ranked(t.sales, "customer")
    return places[:3] + [("Others", sum(amount or 0 for _, amount in places[3:]))]


def age(born):
    today = str(manual_tables.TODAY)
    return int(today[:4]) - int(born[:4]) - (today[5:10] < born[5:10])


def between(rows, first, last):
    return [row for row in rows if row.sold and first <= row.sold[:10] <= last]


# What stands behind "--" in a page, the file that a command makes, or its filter; and the rows that people want then.
ANSWERS = {
    "date(sold) between 2026-03-01 and 2026-03-15": lambda t: [
        tuple(vars(row).values()) for row in between(t.sales, "2026-03-01", "2026-03-15")],
    "region = 'North'": lambda t: [
        tuple(vars(row).values()) for row in t.sales if row.region in ("North", manual_tables.NAMES["North"])],
    "asleep.pdf": lambda t: [(row.name,) for row in t.customers if row.id not in {
        order.customer for order in t.orders if order.ordered >= "2026-11-15"}],
    "months.pdf": lambda t: [(part(row.sold, 7), row.region, row.amount) for row in t.sales],
    "names.pdf": lambda t: [(row.sold and row.sold[:8] + "01", row.region, row.amount) for row in t.sales],
    "orders.pdf": lambda t: [(customer.name, row.ordered, row.product, row.quantity * row.price)
                             for row in t.orders for customer in t.customers if customer.id == row.customer],
    "november.pdf": lambda t, first, last, region: [
        (row.sold, row.product, row.amount) for row in between(t.sales, first, last) if row.region == region],
    "best.pdf": lambda t: [(*group, group[-1] / total(t.sales)) for group in ranked(t.sales, "customer")[:10]],
    "bank.txt": lambda t: [(f"{row.id:04}{(row.customer or '')[:20]:20}{round((row.amount or 0) * 100):010}",) for row in t.sales],
    "how many, how much, the mean, the smallest and the largest, for each region": lambda t: [
        (*key, len(rows), total(rows), mean(rows), min(known(rows)), max(known(rows))) for key, rows in split(t.sales, "region")],
    "the median": lambda t: [(statistics.median(known(t.sales)),)],
    "years.pdf": lambda t: [(row.region, year_of(row), row.amount) for row in t.sales],
    "by quarter": lambda t: [(*key, total(rows)) for key, rows in split(
        t.sales, year_of, lambda row: row.sold and (month_of(row) - 1) // 3 + 1)],
    "by day of the week, where 0 is Sunday": lambda t: [(*key, total(rows)) for key, rows in split(
        t.sales, lambda row: row.sold and str(datetime.datetime.fromisoformat(row.sold).isoweekday() % 7))],
    "each month, with 0 where nothing was sold": lambda t: [
        (month, total(row for row in t.sales if part(row.sold, 7) == month) or 0) for month in (f"2026-{n:02}" for n in range(1, 13))],
    "the last 30 days": lambda t: [tuple(vars(row).values()) for row in t.sales if row.sold and days_since(row.sold) <= 30],
    "this year": lambda t: [tuple(vars(row).values()) for row in t.sales if year_of(row) == str(manual_tables.TODAY)[:4]],
    "business years that begin in April": lambda t: [(*key, total(rows)) for key, rows in split(
        t.sales, lambda row: row.sold and str(int(year_of(row)) - (month_of(row) < 4)))],
    "what falls due in the next two weeks": lambda t: [tuple(vars(row).values()) for row in t.orders if 16 <= days_since(row.ordered) <= 30],
    "what is not paid, and for how many days": lambda t: [
        (next((customer.name for customer in t.customers if customer.id == row.customer), None), row.price * row.quantity, days_since(row.ordered))
        for row in t.orders if row.paid != "Y"],
    "the last order of each customer": lambda t: [
        (customer.name, max((row.ordered for row in t.orders if row.customer == customer.id), default=None)) for customer in t.customers],
    "a balance that goes on from row to row": lambda t: [
        (last[-1].sold, last[-1].amount, total(last)) for last in so_far(in_time(t.sales))],
    "what changed since the row before, as on a meter": lambda t: [
        (row.sold, row.amount, None if None in (row.amount, last.amount) else row.amount - last.amount)
        for last, row in itertools.pairwise([types.SimpleNamespace(amount=None), *in_time(t.sales)])],
    "the mean of the last seven": lambda t: [
        (last[-1].sold, last[-1].amount, mean(last[-7:])) for last in so_far(in_time(t.sales))],
    "ranks": lambda t: [(*group, place) for place, group in enumerate(ranked(t.sales, "customer"), 1)],
    "how many there are of each size": lambda t: [(*key, len(rows)) for key, rows in split(
        t.sales, lambda row: None if row.amount is None else row.amount // 1000 * 1000)],
    "the three best of each region": lambda t: [
        (*region, place, *group) for region, rows in split(t.sales, "region") for place, group in enumerate(ranked(rows, "customer")[:3], 1)],
    "the three best, and all others together": others,
    "numbers that are missing, as in a row of invoices: the first of each gap": lambda t: [
        (last.id + 1,) for last, row in itertools.pairwise(t.orders) if row.id > last.id + 1],
    "whose birthday is this month": lambda t: [(row.name, row.born) for row in t.members if part(row.born, 5, 7) == str(manual_tables.TODAY)[5:7]],
    "how old everybody is today": lambda t: [(row.name, row.born and age(row.born)) for row in t.members],
    "who stands there twice": lambda t: [(*key, len(rows)) for key, rows in split(t.members, "name", "born") if len(rows) > 1],
    "a number before each name": lambda t: [
        (place, row.name, vars(row)["class"]) for place, row in enumerate(sorted(t.members, key=lambda row: row.name or ""), 1)],
    "all addresses in one line, for a mail to everybody": lambda t: [(", ".join(filter(None, (row.mail for row in t.members))),)],
    "somebody by chance": None,
    "who works when, with a column for each shift": lambda t: [
        (*key, *(", ".join(row.name for row in rows if row.shift == shift) or None for shift in ("early", "late")))
        for key, rows in split(t.shifts, "day")],
    "how long somebody was there": lambda t: [
        (*key, sum((datetime.datetime.fromisoformat(row.ended) - datetime.datetime.fromisoformat(row.begun)).total_seconds() / 3600
                   for row in rows if row.ended) or None) for key, rows in split(t.visits, "name")],
    "what is new": lambda t: [(row.id, row.name, row.region) for row in t.fresh if row not in t.customers],
    "what is there": lambda t: [(*key, total(rows, "pieces")) for key, rows in split(t.moves, "article")],
    "what runs out": lambda t: [(*key, total(rows, "pieces")) for key, rows in split(t.moves, "article") if total(rows, "pieces") < 5],
}
