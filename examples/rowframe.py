"""The library for Python, with ctypes alone. It knows no method by name: all are read from the headers.

    rf = rowframe.Library()         # elsewhere than installed or built it wants the library's file and the headers
    report = rf.select("select customer, amount from sales", "sales.db")
    report.InsertRow(0)             # any slot that takes a report; out-parameters come back as the result
    report.amount.Primary[1] = 12   # property paths
    print(report.Data.value, report.title.text.value)
"""
import contextlib
import ctypes as c
import datetime
import decimal
import numbers
import os
import pathlib
import re
import shutil
import sqlite3
import sys
import tempfile
import threading

PLAIN = c._SimpleCData
ADDRESSES = c.Array, c._Pointer, c._CFuncPtr, c.c_void_p, type(c.byref(c.c_int()))
NUMBERS = {"int16_t": c.c_int16, "uint16_t": c.c_uint16, "int32_t": c.c_int32, "uint32_t": c.c_uint32,
           "int64_t": c.c_int64, "uint8_t": c.c_uint8, "double": c.c_double, "float": c.c_float, "RFWindow": c.c_uint32}
# A value of Python, what a table calls its column, and how it is stored there.
STORED = ((bool, "boolean", int), (numbers.Integral, "integer", int), (decimal.Decimal, "numeric", str),
          (numbers.Real, "real", float), (datetime.datetime, "timestamp", str), (datetime.date, "date", str),
          (datetime.time, "time", str), ((bytes, memoryview), "blob", bytes), (object, "text", str))


def text(value):
    """A Python text as the library takes it."""
    return c.create_string_buffer(value.encode("utf-16-le", "surrogatepass") + b"\0\0")


def read_text(address):
    """The text at an address, or in a buffer."""
    start, units = c.cast(address, c.c_void_p).value, bytearray()
    while start:
        at = start + len(units)
        page = c.string_at(at, 4096 - at % 4096)  # what lies behind it may not be there
        units += page
        if "\0" in page.decode("utf-16-le", "surrogatepass"):
            return units.decode("utf-16-le", "surrogatepass").partition("\0")[0]


def login(target):
    """What SetTransactionTexts takes, for a SQLite file, an ODBC connection string, or "@FILE" with one. A password comes
    from that file or from ROWFRAME_PASSWORD."""
    words = pathlib.Path(target[1:]).read_text("utf-8").strip() if target.startswith("@") else target
    if "=" not in words or pathlib.Path(words).exists():
        return words, "SQLite", None, None, None, None, None, ""
    return "", "ODBC", "", "", os.environ.get("ROWFRAME_PASSWORD", ""), "", "", ";".join(words.splitlines())


def buffer(characters):
    return (c.c_uint16 * characters)()


class DateTime(c.Structure):
    _fields_ = [("microseconds", c.c_int32), ("year", c.c_int16)] + [
        (name, c.c_uint8) for name in ("month", "day", "hour", "minute", "second", "spare")]


    @classmethod
    def of(cls, value):
        """A date, a time, or both."""
        has_date, has_time = isinstance(value, datetime.date), hasattr(value, "hour")
        if not has_date and not has_time:
            raise TypeError("no text, number, date or time: %r" % (value,))
        day = (value.year - 1900, value.month - 1, value.day) if has_date else (-32767, 0, 0)
        clock = (value.hour, value.minute, value.second) if has_time else (255, 0, 0)
        return cls(getattr(value, "microsecond", 0), *day, *clock)


class Payload(c.Union):
    _fields_ = [("pointer", c.c_void_p), ("integer", c.c_int16), ("unsigned_integer", c.c_uint16),
                ("long_integer", c.c_int32), ("unsigned_long", c.c_uint32), ("real", c.c_float)]


class Value(c.Structure):
    _anonymous_ = ["payload"]
    _fields_ = [("payload", Payload), ("form", c.c_uint16), ("type", c.c_uint16)]


class Array(c.Structure):
    _fields_ = [("items", c.POINTER(Value)), ("count", c.c_int32), ("first", c.c_int32), ("dimensions", c.c_int32)]


class Call(c.Structure):
    _fields_ = [("context", c.c_void_p), ("arguments", c.POINTER(Value)), ("count", c.c_int32), ("error", c.c_int32),
                ("error_text", c.c_void_p), ("result", Value), ("memory", c.c_void_p)]


class Error(Exception):
    def __init__(self, message, number=0):
        super().__init__(message)
        self.number = number


def shortest(single):
    """The number that people mean by one of single precision: 9.2, not 9.199999809."""
    numbers = (float("%.*g" % (digits, single)) for digits in range(6, 10))
    return next((number for number in numbers if c.c_float(number).value == single), single)


FIRST_COMPUTED, DECIMAL = 1001, 10  # numbers of columns, and a type of theirs
NO_ROW = "There is no such row."  # also where all are wanted, and there is none


def exact(value):
    """Numbers that the engine has worked out, with the digits that it stands for."""
    if isinstance(value, list):
        return [exact(each) for each in value]
    return decimal.Decimal("%.15g" % value) if isinstance(value, float) else value


def keeping(record, *what):
    """The record, with what it points to."""
    record.kept = what
    return record


def written(value):
    """A text, number or date as arguments are written, whatever the country: an exponent needs no decimal point."""
    if isinstance(value, (float, decimal.Decimal)):
        sign, digits, exponent = decimal.Decimal(str(value)).as_tuple()
        return "-" * sign + "".join(map(str, digits)) + "e%s" % exponent
    is_plain = isinstance(value, (int, datetime.date, datetime.time)) and not isinstance(value, bool)
    return str(value) if is_plain else value


def attribute(value):
    """A text for an attribute, which would take what stands behind ~t or a tab for an expression. Modify does."""
    if not isinstance(value, str) or not re.search(r'[~"\\\t]', value):
        return value
    return '"%s"' % re.sub(r'([~"\\])', r"~\1", value.replace("\t", " "))


def texts(values, at_least=0):
    """An array of texts for the library; None stays null."""
    made = [each if each is None else text(written(each)) for each in values]
    made += [None] * (at_least - len(made))
    return keeping((c.c_void_p * len(made))(*(each and c.addressof(each) for each in made)), made)


class RetrieveArgs(c.Structure):
    _fields_ = [("values", c.POINTER(c.c_void_p)), ("count", c.c_int32)]

    def __init__(self, values):
        super().__init__(c.cast(texts(values), c.POINTER(c.c_void_p)), len(values))


class Parameter:
    """One parameter of a declaration, such as "int32_t* result"."""

    def __init__(self, declaration):
        self.declaration = declaration.strip()
        self.type = re.sub(r"\s*\w+(\[\d*\])?$", lambda name: "*" if name[1] else "", declaration.strip())
        self.ctype = NUMBERS.get(self.type, c.c_void_p)
        target = self.type[:-1] if self.type.endswith("*") else ""
        is_address = target.endswith("*") and "const*" not in self.type
        self.out = NUMBERS.get(target) or (c.c_void_p if is_address else None)


class Function:
    """Takes all its arguments, or all but the out-parameters: then it gives what those received. Texts, numbers, dates,
    lists of texts and functions go in as Python has them; what does not fit is a TypeError."""

    def __init__(self, library, name, result, parameters, address):
        self.library, self.name, self.result = library, name, result.strip()
        self.parameters = [Parameter(each) for each in parameters.split(",") if each.strip() not in ("", "void")]
        self.prototype = c.CFUNCTYPE(None if self.result == "void" else NUMBERS.get(self.result, c.c_void_p),
                                     *(each.ctype for each in self.parameters))
        self.function = self.prototype(address) if address else None

    def __call__(self, *arguments):
        if len(arguments) == len(self.parameters):
            return self.run(arguments)
        if len(arguments) != sum(not each.out for each in self.parameters):
            self.refuse([each for each in self.parameters if not each.out])
        given = iter(arguments)
        places = [each.out() if each.out else None for each in self.parameters]
        self.run([next(given) if place is None else c.byref(place) for place in places])
        results = [self.take(each.type[:-1], place.value) for each, place in zip(self.parameters, places) if each.out]
        return results[0] if len(results) == 1 else tuple(results)

    def calling(self, function, failed=0):
        """A function of Python's, for the library to call. Constant texts reach it as texts; without an answer it gives 0.
        What it raises never counts as consent: it gives `failed`, and whoever called the library gets the exception."""
        kinds = [each.type for each in self.parameters]

        def call(*given):
            try:
                return function(*(value if kind == "char16_t*" else self.take(kind, value)
                                  for kind, value in zip(kinds, given))) or 0
            except BaseException as error:
                if self.name == "RFNotify":
                    self.library.refuse_event(given[0], given[2] >> 16, given[5], error)
                self.library.running.keep(error)
                return failed
        return self.prototype(call)

    def run(self, arguments):
        try:
            given = [self.give(each.type, argument) for each, argument in zip(self.parameters, arguments)]
            with self.library.running.call():
                answer = self.function(*given)
        except c.ArgumentError:
            self.refuse(self.parameters)
        # A text in a buffer of the caller's stays theirs.
        is_callers = any(isinstance(each, c.Array) and c.addressof(each) == answer for each in given)
        return read_text(answer) if is_callers else self.take(self.result, answer)

    def refuse(self, parameters):
        wanted = [each.declaration for each in parameters if each.declaration != "void* self"]
        raise TypeError("%s takes %s" % (self.name, ", ".join(wanted)))

    def give(self, kind, argument):
        """An address that somebody made up would end the process: a plain number is one for nothing but handles."""
        if isinstance(argument, c.Structure):
            return c.byref(argument)
        if not kind.endswith("*") and kind not in self.library.callbacks:
            return argument
        if isinstance(argument, PLAIN) and not isinstance(argument, c.c_void_p):
            return c.byref(argument)
        if kind in self.library.callbacks and isinstance(argument, c._CFuncPtr):
            return self.library.kept.setdefault(id(argument), argument)
        if argument is None or isinstance(argument, (Report, Interface, ADDRESSES)):
            return argument
        if kind in self.library.callbacks and callable(argument):
            return self.library.kept.setdefault(argument, self.library.signatures[kind].calling(argument))
        target = kind.removeprefix("const ").removesuffix("*")
        is_list = isinstance(argument, (list, tuple))
        try:
            if isinstance(argument, str) and target in ("char16_t", "void"):
                return text(argument)
            if isinstance(argument, bytes) and kind == "const void*":
                return argument
            if is_list and target in ("char16_t* const", "RFLogin"):
                return texts(argument, 8 if target == "RFLogin" else 0)
            if is_list and target == "RFRetrieveArgs":
                return c.byref(RetrieveArgs(argument))
            if target in NUMBERS and kind.startswith("const "):
                return (NUMBERS[target] * len(argument))(*argument) if is_list else c.byref(NUMBERS[target](argument))
            if target == "RFDateTimeValue":
                return c.byref(DateTime.of(argument))
            if target == "RFDecimalValue":
                return self.library.decimal(argument)
        except (TypeError, AttributeError):
            self.refuse(self.parameters)
        if isinstance(argument, int) and kind != "const char16_t*" and target not in (*NUMBERS, *self.library.callbacks):
            return argument
        self.refuse(self.parameters)

    def take(self, kind, value):
        if kind.endswith("char16_t*"):
            copy = read_text(value)
            if kind == "char16_t*":  # it is ours
                self.library.rfStgFree(0, value)
            return copy
        return self.library.interface(kind[:-1], value) if value and kind[:-1] in self.library.lists else value


class Running(threading.local):
    """The calls of a thread into the library, one within the other, each with what Python raised when it was called back."""

    def __init__(self):
        self.raised = []

    @contextlib.contextmanager
    def call(self):
        self.raised.append(None)
        try:
            yield
        finally:
            error = self.raised.pop()
        if error:
            raise error

    def keep(self, error):
        """The first one tells. Nobody has called where a loop of events runs."""
        if self.raised:
            self.raised[-1] = self.raised[-1] or error
        else:
            sys.excepthook(type(error), error, error.__traceback__)


class Interface:
    """An object of the library: each slot of its list is a method."""

    def __init__(self, library, slots, address):
        self._as_parameter_ = c.c_void_p(address)
        table = c.cast(address, c.POINTER(c.POINTER(c.c_void_p)))[0]
        self.slots = {name: Function(library, name, result, "void* self" + parameters, table[number])
                      for number, (result, name, parameters) in enumerate(slots)}

    def __getattr__(self, name):
        if name not in self.slots:
            raise AttributeError(name)
        return lambda *arguments: self.slots[name](self, *arguments)


class Library:
    """Exported functions and constants are attributes under their own names."""

    def __init__(self, file=None, headers=None):
        beside = __file__, *sys.path, shutil.which("rowframe") or "/usr/local/bin/rowframe"  # this may be a copy
        homes = [folder for place in beside for folder in pathlib.Path(place).resolve().parents
                 if (folder / "include/rowframe").is_dir()]
        if not headers and not homes:
            raise FileNotFoundError("rowframe's headers are not installed: this module reads them")
        headers = headers or homes[0] / "include"
        self.home = pathlib.Path(headers).resolve().parent
        places = "lib*/**/librowframe.so.?", "build/release/bin/librowframe.so"  # installed, or in the source
        found = [file for home in homes for place in places for file in sorted(home.glob(place))]
        self.dll = c.CDLL(str(file or next(iter(found), "librowframe.so.1")))
        self.declarations, self.callbacks, self.signatures, self.lists = {}, {}, {}, {}
        self.kept = {}  # functions that the library may call: Python would forget them
        self.running = Running()
        for path in pathlib.Path(headers, "rowframe.h"), *sorted(pathlib.Path(headers, "rowframe").rglob("*.*")):
            source = " ".join(re.sub(r"/\*.*?\*/", "", path.read_text("utf-8"), flags=re.S).split())
            if path.parent.name == "slots":
                self.lists[path.stem] = re.findall(r"RF_SLOT0?\(([^,]+), (\w+)([^)]*)\)", source)
            for result, name, parameters in re.findall(r"RF_API ([\w *]+?) ?(\w+)\(([^)]*)\);", source):
                self.declarations[name] = result, parameters
            for result, name, parameters in re.findall(r"typedef ([\w *]+?) \(\*(\w+)\)\(([^)]*)\);", source):
                self.signatures[name] = Function(self, name, result, parameters, None)
                self.callbacks[name] = self.signatures[name].prototype
            for name, number in re.findall(r"\b(RFM?_[A-Z0-9_]+) = (-?(?:0x)?[0-9A-F]+) ?[,}]", source):
                setattr(self, name, int(number, 0))
            for name in re.findall(r" RF_LOGIN_TEXT\((DB\w+)\)", source):
                self.declarations["rfSet" + name] = "int16_t", "RFWindow window, const char16_t* text"
                self.declarations["rfGet" + name] = "int16_t", "RFWindow window, char16_t* buffer, int16_t capacity"
                self.declarations["rfGet%sLength" % name] = "int16_t", "RFWindow window"
        self.methods, self.tools = self.CreateSemanticFunctions(), self.CreateExternalFunctions()

    def __getattr__(self, name):
        if name not in self.declarations:
            raise AttributeError(name)
        address = c.cast(getattr(self.dll, name), c.c_void_p).value
        setattr(self, name, Function(self, name, *self.declarations[name], address))
        return getattr(self, name)

    def interface(self, name, address):
        return Interface(self, self.lists[name], address)

    def implement(self, name, body):
        """An interface for the library to call: its slots are the methods of `body`, and the others answer 0."""
        def slot(result, method, parameters):
            run = getattr(body, method, lambda *arguments: 0)
            function = Function(self, method, result, "void* self" + parameters, None)
            return function.calling(lambda _, *arguments: run(*arguments), failed=-1 if result == "int32_t" else 0)
        slots = [slot(*declaration) for declaration in self.lists[name]]
        table = (c.c_void_p * len(slots))(*(c.cast(each, c.c_void_p) for each in slots))
        made = c.pointer(c.pointer(table))
        made.slots = slots
        return made

    def open(self, definition, context=None, inside=None):
        """A report as a data store, or inside a window of the host that rfAdoptWindow knows."""
        return self.made(self.rfCompile(definition, buffer(256), context), inside)

    def retrieve(self, file, database, *arguments, inside=None):
        """The report of a definition's file, with its rows. The database is as for `login`."""
        place = pathlib.Path(file)
        report = self.made(self.rfLoadLibrary([str(place.parent)], 1, place.stem, None), inside)
        return self.filled(report, database, arguments)

    def select(self, sql, database, *arguments, style="tabular", group_by="", title="", total="", modify="", inside=None):
        """A page for the rows of any select. What has a name is as for the program: --style, --group-by, --modify..."""
        style = "group" if group_by and style in ("tabular", "grid") else style
        style += " edited" if inside and "(" not in style else ""  # for people who add rows
        rows = self.made(self.rfOpenSelect(sql, None, texts([style, group_by, title, total])))
        with self.filled(rows, database, arguments):
            page = self.open(self.rfSelectDefinitionFor(rows, modify), inside=inside)
            page.SetTransactionTexts(*login(database))
            self.rfTakeSelectedRows(page.GetWindow(), rows)
        if page.Modify(modify):
            self.rfFree(page)
            raise Error(self.rfGetFailure())
        return page

    def rows(self, records, **look):
        """A page for dictionaries. The look is as for `select`."""
        records = list(records)
        kinds = {name: set() for record in records for name in record}
        if not kinds:
            raise Error("Without a row nobody knows the columns.")

        def stored(name, value):
            if value is None or value != value:  # as pandas has it where nothing is
                return None
            kind, give = next(row[1:] for row in STORED if isinstance(value, row[0]))
            is_long = kind == "numeric" and len(value.as_tuple().digits) > 15  # SQLite would round it
            kinds[name].add("text" if is_long else kind)
            return give(value)
        table = [[stored(name, record.get(name)) for name in kinds] for record in records]
        columns = []
        for name, found in kinds.items():
            kind = "real" if found <= {"boolean", "integer", "numeric", "real"} else "text"
            columns.append('"%s" %s' % (name.replace('"', '""'), found.pop() if len(found) == 1 else kind))
        with tempfile.TemporaryDirectory() as folder:
            file = folder + "/rows.db"
            with contextlib.closing(sqlite3.connect(file)) as database, database:
                database.execute("create table rows(%s)" % ", ".join(columns))
                database.executemany("insert into rows values(%s)" % ", ".join("?" * len(kinds)), table)
            return self.select("select * from rows", file, **look)

    def functions(self, *offered):
        """A context for `open`: expressions may call these functions, whose hints say what they take and give."""
        types = {int: self.RF_TYPE_LONG, float: self.RF_TYPE_DOUBLE, decimal.Decimal: self.RF_TYPE_DECIMAL,
                 str: self.RF_TYPE_TEXT, bool: self.RF_TYPE_BOOLEAN, datetime.date: self.RF_TYPE_DATE,
                 datetime.time: self.RF_TYPE_TIME, datetime.datetime: self.RF_TYPE_DATETIME}
        context, last = self.rfCreateContext(), threading.local()

        def calling(function):
            def run(_, address):
                call = Call.from_address(address)
                last.memory = []  # the library copies the result once we have returned
                given = [self.from_value(call.arguments[number]) for number in range(call.count)]
                call.result = self.to_value(function(*given), last.memory)
            return run
        for each in offered:
            *arguments, result = (types[hint] for hint in each.__annotations__.values())
            self.rfContextAddFunction(context, each.__name__, None, result, arguments, len(arguments), calling(each), None)
        return context

    def update(self, report):
        """Saves its changes in the database."""
        self.require(self.rfUpdate(report.GetWindow()) == 0)

    def write(self, report, file):
        """A file for other programs, by its ending. Of pictures there is one for each page."""
        types = {".pdf": self.RF_SAVE_PDF, ".xlsx": -self.RF_SAVE_XLSX, ".csv": -self.RF_SAVE_CSV, ".txt": -self.RF_SAVE_TEXT}
        window, ending = report.GetWindow(), pathlib.Path(file).suffix.lower()
        if ending in (".pdf", ".png", ".xlsx"):
            self.require_fields(report)
        if ending == ".png":
            return self.require(self.rfSavePictures(window, str(file), 144) >= 0)
        if ending not in types:
            raise Error("%s: the endings are .png, %s" % (file, ", ".join(types)))
        fields = self.RF_WITH_FIELDS if ending == ".xlsx" else 0
        self.require(self.rfSaveAs(window, str(file), types[ending], self.RF_UTF8 | fields) >= 0)

    def require(self, is_done):
        if not is_done:
            raise Error(self.rfGetFailure())

    def require_fields(self, report):
        """A total that does not compile would be missing on the page."""
        if gaps := self.rfGetGapsOnPages(report.GetWindow()):
            raise Error(gaps)

    def pdf(self, report):
        """Its pages as bytes."""
        self.require_fields(report)
        block, length = report.SaveAsPDFBlob(self.RF_SAVE_PDF, None)
        self.require(block)
        pages = c.string_at(block, length)
        self.rfFreeBlob(report.GetWindow(), block)
        return pages

    def json(self, report):
        """Its rows as a text, each with the names of its columns."""
        writer = self.interface("IRowframeEx", self.CreateRowframeInterface(report, self.RF_EXTENDED_INTERFACE))
        rows = writer.ExportJson16()
        writer.DeleteThis()
        self.require(rows is not None)
        return rows or "[]"

    def made(self, instance, inside=None):
        self.require(instance)
        habits = self.RF_EX_FLAT_CONTROLS | (self.RF_EX_FORM_HABITS if inside else 0)
        style = self.RF_VISIBLE | self.RF_VERTICAL_BAR if inside else self.RF_DATA_STORE
        self.rfCreateWindowEx(habits, None, None, style, 0, 0, 0, 0, inside or 0, None, None, instance)
        return Report(self, instance)

    def filled(self, report, database, arguments):
        declared = report.Describe("rowframe.table.arguments")
        names = [line.split("\t")[0] for line in declared.split("\n") if line != "?"]
        try:
            if arguments and len(arguments) != len(names):
                raise Error("The report takes %s." % (", ".join(names) or "no arguments"))
            report.SetTransactionTexts(*login(database))
            self.require(self.rfRetrieve(report.GetWindow(), arguments, len(arguments)) >= 0)
        except BaseException:
            self.rfFree(report)
            raise
        return report

    def refuse_event(self, window, event, report, error):
        """Says no to whatever a report asks by an event. These two do not ask whether something may go on."""
        if event == self.RF_ITEM_CHANGING:
            self.rfRefuseItem(window, "The value could not be checked: %s" % error)
        elif event in (self.RF_PRINT_START, self.RF_PRINT_PAGE):
            self.rfSendMessage(window, self.RFM_PRINTCANCEL, 0, 0)
        elif event not in (self.RF_ITEM_REFUSED, self.RF_DB_ERROR):
            self.rfSetRC(0, 1, report)

    def call(self, function, *arguments, more=()):
        """Runs a function that takes an RFCall, and gives its result."""
        kept = []
        values = (Value * len(arguments))(*(self.to_value(each, kept) for each in arguments))
        record = Call(arguments=values, count=len(arguments))
        try:
            function(record, *more)
            if record.error:
                raise Error(self.rfGetFailure() or " ".join(read_text(record.error_text).split()), record.error)
            return self.from_value(record.result)
        finally:
            self.rfEndCall(record)

    def decimal(self, given):
        exact = (c.c_uint8 * 16)()
        if not self.tools.DecimalFromText(format(decimal.Decimal(given), "f"), exact):
            raise Error("%s has too many digits" % given)
        return exact

    def to_value(self, given, kept):
        """Lists are arrays and tuples are structures. `kept` holds the memory that the value points to."""
        def pointing(kind, record, form=self.RF_FORM_POINTER):
            kept.append(record)
            return Value(Payload(pointer=c.addressof(record)), form, kind)
        if given is None:
            return Value(form=self.RF_FORM_POINTER | self.RF_FORM_NULL, type=self.RF_TYPE_ANY)
        if isinstance(given, Value):
            return given
        if isinstance(given, Report):
            return Value(Payload(pointer=given._as_parameter_.value), self.RF_FORM_POINTER, self.RF_TYPE_DATA_STORE)
        if isinstance(given, bool):
            return Value(Payload(integer=given), self.RF_FORM_SHORT, self.RF_TYPE_BOOLEAN)
        if isinstance(given, int) and -2**31 <= given < 2**31:
            return Value(Payload(long_integer=given), self.RF_FORM_LONG, self.RF_TYPE_LONG)
        if isinstance(given, (int, decimal.Decimal)):
            return pointing(self.RF_TYPE_DECIMAL, self.decimal(given))
        if isinstance(given, float):
            return pointing(self.RF_TYPE_DOUBLE, c.c_double(given))
        if isinstance(given, str):
            return pointing(self.RF_TYPE_TEXT, text(given))
        if isinstance(given, (list, tuple)):
            array = Array((Value * len(given))(*(self.to_value(each, kept) for each in given)), len(given), 1, 1)
            if isinstance(given, tuple):
                return pointing(self.RF_TYPE_STRUCTURE, array)
            return pointing(self.RF_TYPE_ANY, array, self.RF_FORM_ARRAY)
        kind = self.RF_TYPE_DATE if not hasattr(given, "hour") else self.RF_TYPE_TIME
        kind = self.RF_TYPE_DATETIME if isinstance(given, datetime.datetime) else kind
        return pointing(kind, DateTime.of(given))

    def from_value(self, value):
        if value.form & self.RF_FORM_NULL or not value.type:
            return None
        if value.form == self.RF_FORM_ARRAY:
            array = Array.from_address(value.pointer)
            return [self.from_value(array.items[index]) for index in range(array.count)]
        if value.type == self.RF_TYPE_DECIMAL:
            digits = buffer(self.RF_DECIMAL_LENGTH)
            self.tools.DecimalToText(c.c_void_p(value.pointer), digits)
            return decimal.Decimal(read_text(digits))
        if value.type in (self.RF_TYPE_DATE, self.RF_TYPE_TIME, self.RF_TYPE_DATETIME):
            at = DateTime.from_address(value.pointer)
            day = value.type != self.RF_TYPE_TIME and datetime.date(at.year + 1900, at.month + 1, at.day)
            clock = datetime.time(at.hour, at.minute, at.second, at.microseconds) if at.hour != 255 else datetime.time()
            return day if value.type == self.RF_TYPE_DATE else datetime.datetime.combine(day, clock) if day else clock
        if self.RF_TYPE_ENUMERATED <= value.type < self.RF_TYPE_DATA_STORE:
            return value.long_integer
        return {
            self.RF_TYPE_INTEGER: lambda: value.integer,
            self.RF_TYPE_BOOLEAN: lambda: bool(value.integer),
            self.RF_TYPE_UNSIGNED_INTEGER: lambda: value.unsigned_integer,
            self.RF_TYPE_LONG: lambda: value.long_integer,
            self.RF_TYPE_UNSIGNED_LONG: lambda: value.unsigned_long,
            self.RF_TYPE_REAL: lambda: shortest(value.real),
            self.RF_TYPE_DOUBLE: lambda: c.c_double.from_address(value.pointer).value,
            self.RF_TYPE_TEXT: lambda: read_text(value.pointer),
            self.RF_TYPE_OBJECT: lambda: Storage(self, value.pointer),
        }[value.type]()


class Storage:
    """An object of a path, which we must give back."""

    def __init__(self, library, address):
        self.library = library
        self.handle = Value(Payload(pointer=address), library.RF_FORM_POINTER, library.RF_TYPE_OBJECT)

    def __del__(self):
        self.library.call(self.library.rfDestroyObjectStorage, self.handle)

    def step(self, name, indexes, last, writes=False):
        """`last` is the value of a write; of a read, whether its value is wanted."""
        rf = self.library
        if indexes:
            function = rf.rfSetPropertyItem if writes else rf.rfGetPropertyItem
            return rf.call(function, self.handle, name, len(indexes), list(indexes), last)
        return rf.call(rf.rfSetProperty if writes else rf.rfGetProperty, self.handle, name, last, more=[2] * writes)


class Path:
    """Names so far. An index, `.value` or an assignment ends the path; `(index)` takes one and goes on."""

    def __init__(self, storage, name=None, give=lambda value: value):
        vars(self).update(_storage=storage, _name=name, _give=give)

    def _next(self):
        return self._storage.step(self._name, (), False) if self._name else self._storage

    def _read(self, indexes):
        result = self._storage.step(self._name, indexes, True)
        return Path(result) if isinstance(result, Storage) else self._give(result)

    def __getattr__(self, name):
        if name != "value" or not self._name:
            return Path(self._next(), name, self._give)
        try:
            value = self._read(())
        except Error as error:
            if str(error) != NO_ROW:
                raise
            return []
        is_quoted = isinstance(value, str) and value.startswith('"')  # where it could be mistaken for no answer
        return re.sub(r'~(")', r"\1", value[1:-1]) if is_quoted else value

    def __setattr__(self, name, value):
        self._next().step(name, (), attribute(value), writes=True)

    def __getitem__(self, indexes):
        return self._read(indexes if isinstance(indexes, tuple) else (indexes,))

    def __setitem__(self, indexes, value):
        value = int(value) if isinstance(value, bool) else value  # as databases keep it
        self._storage.step(self._name, indexes if isinstance(indexes, tuple) else (indexes,), value, writes=True)

    def __call__(self, *indexes):
        return Path(self._storage.step(self._name, indexes, False))


class Report(Path):
    """Slots that take a report first are its methods; any other name begins a path."""

    def __init__(self, library, instance):
        super().__init__(Storage(library, library.rfCreateObjectStorage(0, instance, None)))
        vars(self).update(_library=library, _as_parameter_=c.c_void_p(instance), _heard=[])

    def __getattr__(self, name):
        for interface in self._library.methods, self._library.tools:
            if name in interface.slots and [each.type for each in interface.slots[name].parameters[1:2]] == ["RFInstance*"]:
                return lambda *arguments: interface.slots[name](interface, self, *arguments)
        return Path(self._next(), name, exact if self._is_beside_amounts(name) else self._give)

    def _is_beside_amounts(self, name):
        """Whether it is a computed field, and columns of the table come as Decimal: people add up both."""
        rf, window = self._library, self.GetWindow()
        if rf.rfGetColumnNumber(window, name) < FIRST_COMPUTED:
            return False
        for column in range(1, FIRST_COMPUTED):
            kind = rf.rfGetItemType(window, column)
            if kind < 0 or kind == DECIMAL:
                return kind == DECIMAL

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self._library.rfFree(self)
        for function in self._heard:
            self._library.kept.pop(function)

    def listen(self, answer):
        """Has a function called with the number and the arguments of each event. What it returns is the host's answer."""
        rf = self._library

        def hear(window, _message, event, _window, _host, report):
            given = answer(event >> 16, (c.c_int64 * 8).from_address(rf.rfGetNotifyArgs(0, report)))
            if given is not None:
                rf.rfSetRC(0, given, report)
            return 0
        self.SetNotifyFunc(hear)
        self._heard.append(hear)

    def path_of(self, object_info):
        """For the object among the arguments of an event."""
        return Path(Storage(self._library, self._library.rfNewRfoObject(self, object_info, 0)))
