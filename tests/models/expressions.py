"""Expressions against the same rules in Python:  expressions.py LIBRARY SOURCES [SEED]

Every function is tried with all combinations of awkward arguments, operators in random chains, totals over random rows."""
import datetime
import itertools
import math
import random
import sys
import unittest
from decimal import ROUND_DOWN, ROUND_HALF_UP, Decimal, localcontext
from fractions import Fraction

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
SEED = int(sys.argv[3]) if len(sys.argv) > 3 else 1
PLACE = 'alignment="0" border="0" color="0" x="0" y="0" width="9" height="9"'
TYPES = {"nothing": "char(9)", "none": "number", "g": "char(9)", "n": "number", "d": "decimal(3)", "s": "char(9)",
         "day": "date", "clock": "time", "l": "long"}
DEFINITION = f"""release 25; rowframe() detail(height=9)
table({" ".join(f'column=(type={kind} name={name} dbname="{name}")' for name, kind in TYPES.items())})
group(level=1 by=("g") header.height=9 trailer.height=9)
compute(band=detail name=result expression="1" {PLACE})"""


class Evaluated(unittest.TestCase):
    def setUp(self):
        self.random = random.Random(SEED)
        self.report = self.enterContext(rf.open(DEFINITION))
        self.report.InsertRow(0)
        self.wrong = []

    def check(self, expression, expected, row=1):
        escaped = expression.replace("~", "~~").replace('"', '~"')
        error = self.report.Modify(f'result.expression="{escaped}"')
        value = error or self.report.result[row]
        if isinstance(value, Decimal) and isinstance(expected, float):  # beside a column of amounts
            value = float(value)
        isNear = isinstance(value, (float, Decimal)) and isinstance(expected, type(value)) and math.isclose(
            value, expected, rel_tol=1e-13, abs_tol=1e-13)
        if value != expected and not isNear:
            self.wrong.append(f"{expression[:200]} in row {row} is {value!r}, not {expected!r}")

    def tearDown(self):
        self.assertEqual(self.wrong[:9], [], f"seed {SEED}, {len(self.wrong)} in all")


# Texts are places of 16 bits: two letters stand for one of the higher planes.
def units(text):
    return text.encode("utf-16-le", "surrogatepass")


def text_of(data):
    return data.decode("utf-16-le", "surrogatepass")


def part(text, first, end=None):
    return text_of(units(text)[2 * first:None if end is None else 2 * end])


def length(text):
    return len(units(text)) // 2


def place(text, wanted, start=0):
    return next((i + 1.0 for i in range(start, length(text)) if wanted and part(text, i).startswith(wanted)), 0.0)


def replace(text, start, count, new):
    begin = min(max(int(start) - 1, 0), length(text))
    return text_of(units(part(text, 0, begin) + new + part(text, begin + max(int(count), 0))))


def fill(text, count):
    return None if not 0 <= int(count) <= 32000 else part(text * (int(count) + 1), 0, int(count))


TEXTS = ["", "a", "abcabc", "Größe", "ılık", "日本語テキスト", "سلام عليكم", "😀a😀", "  a b  ", "a\tb ", "it's ~", None]
WANTED = ["", "a", "bc", "ß", "😀", "本", None]
COUNTS = [-1e300, -3.7, -1.0, -0.5, 0.0, 0.5, 1.0, 1.5, 2.0, 3.0, 32768.0, 1e18, None]
NUMBERS = [-1e12, -3.7, -2.5, -1.005, -0.5, 0.0, 0.5, 1.005, 1.15, 2.5, 4.35, 10.0, 170.0, 171.0, 123456.789]
DIGITS = [0.0, 1.0, 2.0, 5.0, -2.0]
TEXT_FUNCTIONS = {
    "len": (lambda t: float(length(t)), TEXTS),
    "left": (lambda t, n: part(t, 0, max(int(n), 0)), TEXTS, COUNTS),
    "right": (lambda t, n: t if int(n) < 0 else part(t, max(length(t) - int(n), 0)), TEXTS, COUNTS),
    "mid": (lambda t, a, n: part(part(t, max(int(a) - 1, 0)), 0, max(int(n), 0)), TEXTS, COUNTS, COUNTS),
    "replace": (replace, TEXTS, COUNTS, COUNTS, WANTED),
    "fill": (fill, TEXTS, COUNTS),
    "pos": (lambda t, w, a: place(t, w, max(int(a) - 1, 0)), TEXTS, WANTED, COUNTS),
    "trim": (lambda t: t.strip(" "), TEXTS),
    "lefttrim": (lambda t: t.lstrip(" "), TEXTS),
    "righttrim": (lambda t: t.rstrip(" "), TEXTS),
}


def exact_mod(x, y):
    """As the digits say: a double has a remainder of its own."""
    x, y = (Fraction(repr(each)) for each in (x, y))
    return float(x - math.trunc(x / y) * y) if y else None


def rounded(rule):
    return lambda x, digits: float(Decimal(repr(x)).quantize(Decimal(1).scaleb(-int(digits)), rule))


NUMBER_FUNCTIONS = {
    "round": (rounded(ROUND_HALF_UP), NUMBERS, DIGITS),
    "truncate": (rounded(ROUND_DOWN), NUMBERS, DIGITS),
    "int": (lambda x: float(math.floor(x)), NUMBERS),
    "ceiling": (lambda x: float(math.ceil(x)), NUMBERS),
    "mod": (exact_mod, NUMBERS, NUMBERS),
    "sqrt": (lambda x: math.sqrt(x) if x >= 0 else None, NUMBERS),
    "fact": (lambda x: float(math.factorial(int(x))) if x % 1 == 0 and 1 <= x <= 170 else None, NUMBERS),
}


def literal(value, nulls):
    if value is None:
        return nulls
    if isinstance(value, str):
        return "'" + value.replace("~", "~~").replace("'", "~'") + "'"
    return f"({value!r})"


class Functions(Evaluated):
    def try_all(self, functions):
        for name, (function, *pools) in functions.items():
            cases = list(itertools.product(*pools))
            for case in self.random.sample(cases, min(len(cases), 250)):
                shown = [literal(value, "nothing" if isinstance(pool[0], str) else "none") for value, pool in zip(case, pools)]
                self.check(f"{name}({', '.join(shown)})", None if None in case else function(*case))

    def test_texts(self):
        self.try_all(TEXT_FUNCTIONS)

    def test_numbers(self):
        self.try_all(NUMBER_FUNCTIONS)

    def test_dates(self):
        days = [datetime.date(*each) for each in [(1, 1, 1), (4, 2, 29), (1899, 12, 31), (1900, 2, 28), (2000, 2, 29),
                                                  (2024, 2, 28), (2026, 12, 27), (9999, 12, 31)]]
        for day in days:
            self.check(f"date(year({day}), month({day}), day({day}))", day)
            self.check(f"daynumber({day})", day.isoweekday() % 7 + 1.0)
            for other in days:
                self.check(f"daysafter({day}, {other})", float((other - day).days))
            for distance in -400000, -366, -1, 1.9, 365, 1e10:
                number = day.toordinal() + int(distance)
                exists = 1 <= number <= datetime.date.max.toordinal()
                self.check(f"relativedate({day}, {distance})", datetime.date.fromordinal(number) if exists else None)


class Operators(Evaluated):
    """Chains without brackets: who binds first decides. Numbers are small enough to be exact."""
    BINDING = {"*": 6, "+": 5, "-": 5, "<": 2, "<=": 2, "<>": 2, "=": 2, ">": 2, ">=": 2, "and": 1, "or": 1}
    MEANING = {"*": lambda a, b: a * b, "+": lambda a, b: a + b, "-": lambda a, b: a - b, "<": lambda a, b: a < b,
               "<=": lambda a, b: a <= b, "<>": lambda a, b: a != b, "=": lambda a, b: a == b, ">": lambda a, b: a > b,
               ">=": lambda a, b: a >= b, "and": lambda a, b: a and b, "or": lambda a, b: a or b}

    def value_of(self, chain):
        """Of operands with operators between them. No value makes a sum none, and a comparison false."""
        values, signs = [], []

        def join():
            right, left, sign = values.pop(), values.pop(), signs.pop()
            isUnknown = left is None or right is None
            values.append((None if self.BINDING[sign] > 2 else False) if isUnknown else self.MEANING[sign](left, right))

        for each in chain:
            if isinstance(each, str):
                while signs and self.BINDING[signs[-1]] >= self.BINDING[each]:
                    join()
                signs.append(each)
            else:
                values.append(each)
        while signs:
            join()
        return values[0]

    def sum(self):
        chain = [self.operand()]
        for _ in range(self.random.randrange(4)):
            chain += [self.random.choice("*+-"), self.operand()]
        return chain

    def operand(self):
        return self.random.choice([None, 0.0, 1.0, 2.0, 2.5, -3.0])

    def condition(self):
        return self.sum() + [self.random.choice(["<", "<=", "<>", "=", ">", ">="])] + self.sum()

    def test_chains(self):
        for _ in range(1500):
            chain = self.condition()
            for _ in range(self.random.randrange(3)):
                chain += [self.random.choice(["and", "or"])] + self.condition()
            shown = " ".join(each if isinstance(each, str) else "none" if each is None else repr(each) for each in chain)
            self.check(f"if({shown}, 1, 0)", float(self.value_of(chain)))


class Totals(Evaluated):
    def setUp(self):
        super().setUp()
        pick, maybe = self.random.choice, lambda values: self.random.choice([None, *values, *values])
        self.rows = sorted(([None, None, pick("abc"), maybe([1.0, 2.5, -3.0, 1e6, 2.0]), maybe(map(Decimal, ["0.125", "-7", "2"])),
                             maybe(["a", "B", "ä", "", "日本", "😀"]), maybe([datetime.date(2024, 2, 28), datetime.date(2024, 2, 29)]),
                             maybe([datetime.time(1, 2, 3), datetime.time(23)]), maybe(range(-5, 5))] for _ in range(60)),
                           key=lambda row: row[2])
        self.report.Data = self.rows

    def values(self, name, row, ofGroup, differ):
        """Those that count, in their order."""
        seen, column = set(), list(TYPES).index(name)
        for other in self.rows:
            value = other[column]
            if value is None or ofGroup and other[2] != self.rows[row][2] or differ and value in seen:
                continue
            seen.add(value)
            yield float(value) if isinstance(value, int) else value

    @staticmethod
    def spread(values, isSample):
        if len(values) < 2:
            return 0 if values else None
        with localcontext() as context:
            context.prec = 60
            exact = [Decimal(value) for value in values]
            mean = sum(exact) / len(exact)
            return type(values[0])(sum((value - mean) ** 2 for value in exact) / (len(exact) - isSample))

    @staticmethod
    def median(values):
        ordered, middle = sorted(values), len(values) // 2
        return None if not values else ordered[middle] if len(values) % 2 else (ordered[middle - 1] + ordered[middle]) / 2

    @staticmethod
    def mode(values):
        best = max(sorted(set(values)), key=values.count, default=None)
        return best if values.count(best) > 1 else None

    def test_all(self):
        def average(values):
            return sum(values) / len(values) if values else None
        ofNumbers = {"sum": sum, "avg": average, "median": self.median, "mode": self.mode,
                     "var": lambda values: self.spread(values, True), "varp": lambda values: self.spread(values, False)}
        ofAll = {"first": lambda values: values[0] if values else None, "last": lambda values: values[-1] if values else None,
                 "max": lambda values: max(values, key=self.code_units, default=None),
                 "min": lambda values: min(values, key=self.code_units, default=None), "count": len}
        kinds = itertools.chain(itertools.product(ofNumbers.items(), "ndl"),
                                itertools.product(ofAll.items(), ["n", "d", "l", "s", "day", "clock"]))
        for ((name, total), column), ofGroup, differ in itertools.product(kinds, [False, True], [False, True]):
            words = (" for group 1" if ofGroup else " for all") + " distinct" * differ
            row = self.random.randrange(len(self.rows))
            expected = total(list(self.values(column, row, ofGroup, differ)))
            if isinstance(expected, int):
                expected = Decimal(expected) if column == "d" else float(expected)
            self.check(f"{name}({column}{words})", expected, row + 1)

    @staticmethod
    def code_units(value):
        return value.encode("utf-16-be") if isinstance(value, str) else value


if __name__ == "__main__":
    unittest.main(argv=sys.argv[:1])
