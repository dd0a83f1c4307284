"""Two people at random on one table, each in a browser, before the host of the manual, which is restarted now and then and
stands behind a login that ends. They type, save, add, delete, sort and turn pages, hide a tab that its browser ends, and go on where the page puts the cursor. The office
locks and unlocks rows meanwhile. In the end the table has what each of them meant, or a message has said what it has not, and nobody has changed a locked row.

    people.py LIBRARY SOURCES [FIRST LAST]      histories with these numbers, by hand
"""
import random
import time
import unittest

from browser import *
from selenium.common.exceptions import NoAlertPresentException, UnexpectedAlertPresentException

BOX = 'y="2" height="20" font.face="DejaVu Sans" font.height="-9"'
COLUMNS = "name", "city", "price"
BUTTONS = {"prior": 5, "next": 4, "add": 11, "remove": 10, "reload": 2, "save": 13}
MEMBERS = f"""release 25; rowframe(units=1) header(height=50) detail(height=26)
table(column=(type=long key=yes identity=yes update=yes name=id dbname="id") column=(type=char(20) update=yes name=name dbname="name")
  column=(type=char(20) update=yes name=city dbname="city") column=(type=decimal(2) update=yes name=price dbname="price")
  column=(type=long name=locked dbname="locked") retrieve="select id, name, city, price, locked from members order by name" update="members" updatewhere=1)
{" ".join(f'button(band=header name={name} text="{name}" action="{action}" x="{n * 70}" width="66" {BOX})' for n, (name, action) in enumerate(BUTTONS.items()))}
{" ".join(f'text(band=header name={name}_t text="{name}" x="{x}" y="28" width="{width}" height="20")' for name, x, width in (("id", 0, 40), ("name", 60, 90), ("city", 160, 90), ("price", 260, 90)))}
column(band=detail id=1 x="0" width="40" {BOX})
{" ".join(f'column(band=detail id={n} tabsequence={n}0 protect="0~tif(locked = 1, 1, 0)" x="{100 * n - 140}" width="90" edit.autoselect=yes {BOX})' for n in (2, 3, 4))}"""
HEARD = "return [...document.querySelectorAll('[role=alert], [role=status]')].map(each => each.textContent).join(' ')"
# The rows by their numbers, and where the cursor is.
PAGE = """const rows = {}, now = document.activeElement, text = each => (each.value ?? each.textContent).trim();
    for (const each of document.querySelectorAll('[rf=htmlrf][bandid="0"][gobname]'))
        (rows[each.getAttribute('rowno')] ??= {})[each.getAttribute('gobname')] = text(each);
    return [rows, now.getAttribute('bandid') == '0' ? [now.getAttribute('rowno'), now.getAttribute('gobname')] : null];"""

HIDE = """Object.defineProperty(document, "hidden", {value: true});
    document.dispatchEvent(new Event("visibilitychange"));
    for (const type of ["pagehide", "beforeunload"])
        addEventListener(type, event => event.stopImmediatePropagation(), true);
    location.reload()"""


class Host:
    def __init__(self, page_size):
        self.folder = pathlib.Path(tempfile.mkdtemp(dir=FOLDER))
        (self.folder / "members.srf").write_text(MEMBERS + (f' htmlgen(pageSize="{page_size}")' if page_size else ""))
        self.database = sqlite3.connect(self.folder / "members.db", isolation_level=None, timeout=30)
        self.database.executescript("""create table members(id integer primary key, name varchar(20), city varchar(20), price decimal(9, 2), locked integer default 0);
            create table log(id, name, city, price, old_name, old_city, old_price, locked);""")
        self.database.executemany("insert into members(id, name, city, price) values (?, ?, ?, ?)",
                                  [(n, "%s0%d" % ("kcxpgt"[n % 6], n), "city%d" % n, n) for n in range(1, 9)])
        for event, old in ("insert", "null, null, null, 0"), ("update of name, city, price", "old.name, old.city, old.price, old.locked"):
            self.database.execute(f"create trigger log_{event[:6]} after {event} on members begin "
                                  f"insert into log values (new.id, new.name, new.city, new.price, {old}); end")
        self.process, self.own_address = start_host(self.folder / "members.srf", self.folder / "members.db")
        self.gate = start_gate(self.own_address)
        self.address = "http://127.0.0.1:%d/" % self.gate.server_port

    def stop(self):
        self.process.kill()
        self.process.communicate()

    def start(self):
        self.process, _ = start_host(self.folder / "members.srf", self.folder / "members.db", self.own_address.rstrip("/").rpartition(":")[2])

    def restart(self):
        self.stop()
        self.start()

    def rows(self):
        return {row[0]: dict(zip(COLUMNS, map(as_shown, row[1:]))) for row in self.database.execute("select id, name, city, price from members")}


def as_shown(value):
    return "" if value is None else value if isinstance(value, str) else "%.2f" % value


class Record:
    """What somebody wants of it."""

    def __init__(self, id):
        self.id, self.is_deleted = id, False  # 0: it has no number yet
        self.typed = {}  # by column


class Person:
    def __init__(self, name, driver, host, r):
        self.name, self.driver, self.host, self.r = name, driver, host, r
        self.records, self.told = [], []
        self.replaced = {}  # the text that stood there, by the one that was typed
        driver.get("about:blank")
        driver.get(host.address)

    # Looking
    def wait(self):
        """For the next page. A box is read, and closed."""
        end = time.monotonic() + 60
        while time.monotonic() < end:
            try:
                if self.driver.execute_script("return !window.isOld && document.readyState == 'complete' && !!window.RF_Page"):
                    time.sleep(0.35)  # until a message stands there
                    return self.told.append(self.driver.execute_script(HEARD))
            except UnexpectedAlertPresentException as box:
                self.told.append(box.alert_text or "")
            except Exception as leaving:
                if "context" not in str(leaving) and "frame" not in str(leaving):
                    raise
            time.sleep(0.02)
        raise TimeoutError("no next page")

    def look(self):
        rows, place = self.driver.execute_script(PAGE)
        for row in rows.values():
            row["price"] = as_shown(float(row["price"])) if row["price"] else ""
        return rows, place

    def record_of(self, row):
        """By its number; one that has none yet, by what was typed there."""
        for record in self.records:
            if record.id and row["id"] == str(record.id):
                return record
            if not record.id and any(row[column] == text for column, text in record.typed.items()):
                record.id = int(row["id"] or 0)
                return record
        empty = next((each for each in self.records if not each.id and not each.typed and not row["id"]), None)
        if not empty:
            self.records.append(empty := Record(int(row["id"] or 0)))
        return empty

    # Doing
    def post(self, act):
        self.driver.execute_script("window.isOld = true")
        act()
        self.wait()

    def press(self, button):
        self.post(self.driver.find_element(By.NAME, button).click)

    def type(self, go_there=True):
        rows, place = self.look()
        if go_there or not place:
            if not rows:
                return
            place = self.r.choice(list(rows)), self.r.choice(COLUMNS)
            self.driver.find_element(By.NAME, "%s_%s" % (place[1], place[0])).click()
        if self.driver.execute_script("return document.activeElement.readOnly ?? true"):  # the row is locked
            return
        row, column = rows[place[0]], place[1]
        count, initial = len(self.replaced), self.name[0]  # no text is typed twice
        text = "%d.00" % (1000 + 2 * count + (initial == "B")) if column == "price" else self.r.choice("abdfhjlmnoqrsuvwyz") + initial + str(count)
        self.driver.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, text, self.r.choice(("", Keys.TAB)))
        self.record_of(row).typed[column] = text
        self.replaced[text] = row[column]

    def stay(self, button):
        """The cursor must be where it was: in that record and column, or nowhere when it has gone."""
        rows, place = self.look()
        if not place:
            return self.press(button)
        record, column = self.record_of(rows[place[0]]), place[1]
        self.press(button)
        rows, now = self.look()
        if now:
            assert self.record_of(rows[now[0]]) == record and now[1] == column, "%s: the cursor went from %s of %s to %s of %s" % (
                button, column, vars(record), now[1], rows[now[0]])
        elif not self.host.database.execute("select locked from members where id = ? and locked = 1", [record.id]).fetchone():
            assert "not here any more" in self.told[-1], "%s: no cursor, and no word" % button
            assert record.id not in self.host.rows(), "%s: %s is still there" % (button, vars(record))

    def add(self):
        self.press("add")
        if "did not work" in self.told[-1]:
            return
        rows, now = self.look()
        assert now and now[1] == "name" and not rows[now[0]]["id"] and not rows[now[0]]["name"], "New: the cursor is at %s" % now
        self.records = [each for each in self.records if each.id or each.typed]
        self.type(go_there=False)

    def remove(self):
        rows, place = self.look()
        if place:
            record = self.record_of(rows[place[0]])
            self.press("remove")
            record.is_deleted = "did not work" not in self.told[-1]

    def login(self):
        """Saves after the last one has ended. Behind the next one stands the page, with all that was not saved."""
        self.host.gate.is_closed = True
        self.driver.execute_script("window.isOld = true")
        self.driver.find_element(By.NAME, "save").click()
        WebDriverWait(self.driver, 20).until(lambda driver: driver.find_elements(By.NAME, "login"))[0].click()
        self.put_back()

    def outage(self):
        """A save reaches nobody, or a host that has to be started anew. Back leads to the page, with all that was not saved."""
        is_host = self.r.random() < 0.5
        if is_host:
            self.host.stop()
        else:
            self.driver.set_network_conditions(offline=True, latency=0, throughput=0)
        self.driver.execute_script("window.isOld = true")
        self.driver.find_element(By.NAME, "save").click()
        WebDriverWait(self.driver, 20).until(lambda driver: driver.execute_script("return !window.RF_Page"))
        if is_host:
            self.host.start()
        else:
            self.driver.delete_network_conditions()
        self.driver.back()
        self.put_back()

    def hide(self):
        """Goes to another program, and a telephone ends the tab meanwhile."""
        self.driver.execute_script("window.isOld = true")
        self.driver.execute_script(HIDE)
        self.put_back()

    def put_back(self):
        """What the next page offers. It may ask the host for that."""
        self.wait()
        for button in self.driver.find_elements(By.XPATH, "//*[@class='rfkept']/button[1]"):
            self.driver.execute_script("window.isOld = true")
            button.click()
            if not self.driver.execute_script("return RF_Page.posting"):
                self.driver.execute_script("window.isOld = false")
            self.wait()

    def reload(self):
        self.driver.execute_script("window.isOld = true")
        self.driver.find_element(By.NAME, "reload").click()
        try:
            box = self.driver.switch_to.alert
            is_dropped = self.r.random() < 0.5
            box.accept() if is_dropped else box.dismiss()
        except NoAlertPresentException:
            is_dropped = True
        if not is_dropped:
            return self.driver.execute_script("window.isOld = false")
        self.wait()
        saved = self.host.rows()
        for record in self.records:  # what has not been saved is given up
            record.typed = {column: text for column, text in record.typed.items() if saved.get(record.id, {}).get(column) == text}
            record.is_deleted = False
        self.records = [each for each in self.records if each.id in saved]

    def step(self):
        way = self.r.choice("type type type on on save save add remove next prior sort reload outage login hide".split())
        if way in ("type", "on"):
            self.type(go_there=way == "type")
        elif way == "save":
            self.stay("save")
        elif way in ("next", "prior"):
            self.press(way)
        elif way == "sort":
            self.post(self.driver.find_element(By.CSS_SELECTOR, "[gobname=city_t]").click)
        else:
            getattr(self, way)()
        return way

    def finish(self):
        for _ in range(5):
            self.press("save")
            if "Saved." in self.told[-1] or "nothing to save" in self.told[-1]:
                return
        raise AssertionError("%s cannot save: %s" % (self.name, self.told[-1]))


def check(people, host):
    """Whatever was typed has been saved in its place, or a message has quoted it."""
    rows = host.rows()
    assert not host.database.execute("select * from log where locked = 1").fetchall(), "somebody has changed a locked row"
    log = [(line[0], column, as_shown(new), as_shown(old)) for line in host.database.execute("select * from log")
           for column, new, old in zip(COLUMNS, line[1:4], line[4:])]
    for person in people:
        told = " ".join(person.told)
        for record in person.records:
            for column, text in record.typed.items():
                places = {(id, where) for id, where, new, _ in log if new == text}
                assert all(where == column and record.id in (0, id) for id, where in places), "%s is at %s, and not at %s of %s" % (text, places, column, record.id)
                assert places or text.removesuffix(".00") in told or record.is_deleted, "%s lost %s of %s without a word" % (person.name, text, vars(record))
            assert not record.is_deleted or record.id not in rows or "deleted" in told, "%s is back" % record.id
    replaced = {text: old for person in people for text, old in person.replaced.items()}
    for _, _, new, old in log:
        seen = new
        while seen != old and seen in replaced:
            seen = replaced[seen]
        assert seen == old, "%s took the place of %s, which its writer had not seen" % (new, old)


def play(number, drivers, steps=14):
    r = random.Random(number)
    host = Host(r.choice((0, 0, 3)))
    said = []
    try:
        people = [Person(name, driver, host, r) for name, driver in zip(("Ann", "Bob"), drivers)]
        try:
            for _ in range(steps):
                if r.random() < 0.1:
                    host.restart()
                    said.append("restart")
                if r.random() < 0.2:
                    host.database.execute("update members set locked = 1 - locked where id = ?", [r.randint(1, 8)])
                person = r.choice(people)
                said.append(person.name + " ")
                said[-1] += person.step()
            for person in people:
                person.finish()
            check(people, host)
        except Exception as failure:
            raise AssertionError("history %d, %s: %s\n%s" % (number, ", ".join(said), failure, [each.told[-3:] for each in people])) from failure
    finally:
        host.stop()


class People(unittest.TestCase):
    def test_two_people_lose_nothing(self):
        second = start_chromium("second")
        for number in 2, 5:
            play(number, (chromium, second), 8)


if len(sys.argv) == 3 and sys.argv[1].isdecimal():
    second, failures = start_chromium("second"), 0
    for number in range(int(sys.argv[1]), int(sys.argv[2]) + 1):
        try:
            play(number, (chromium, second))
            print(number, "ok", flush=True)
        except AssertionError as failure:
            failures += 1
            print(failure, flush=True)
    sys.exit("%d failed" % failures if failures else 0)
unittest.main()
