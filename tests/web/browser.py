"""Chromium before a host that serves reports on a loopback port. Tests run as:  NAME.py LIBRARY SOURCES [TEST...]"""
import atexit
import ctypes
import http.client
import http.server
import os
import pathlib
import queue
import shutil
import sqlite3
import subprocess
import sys
import tempfile
import threading
import unittest
import urllib.parse

from selenium import webdriver
from selenium.webdriver.chrome.service import Service
from selenium.webdriver.common.by import By
from selenium.webdriver.common.keys import Keys
from selenium.webdriver.support.ui import WebDriverWait

LIBRARY, SOURCES = pathlib.Path(sys.argv.pop(1)), pathlib.Path(sys.argv.pop(1))
FOLDER = pathlib.Path(tempfile.mkdtemp())
atexit.register(shutil.rmtree, FOLDER, ignore_errors=True)
os.environ["ROWFRAME_SETTINGS"] = str(FOLDER / "settings.ini")
(FOLDER / "settings.ini").write_text("""[intl]
sShortDate=m/d/yyyy
sLongDate=dddd, mmmm d, yyyy
sDecimal=.
sThousand=,
sCurrency=$
iTime=1
[DataStore Behavior]
HTMLEnhancedGrid=%s
""" % os.environ.get("ENHANCED_GRID", "no"))
sys.dont_write_bytecode = True
sys.path.insert(0, str(SOURCES / "examples"))
import rowframe

rf = rowframe.Library(LIBRARY, SOURCES / "include")
MSIE6 = "Mozilla/4.0 (compatible; MSIE 6.0; Windows NT 5.1)"
same_name = rf.callbacks["RFResourceCallback"](lambda *ignored: 0)


def start_chromium(profile="profile"):
    options = webdriver.ChromeOptions()
    options.binary_location = shutil.which("chromium")
    for flag in ("headless disable-gpu disable-quic no-first-run disable-background-networking disable-component-update "
                 "disable-sync disable-dev-shm-usage window-size=1300,900 user-data-dir=%s" % (FOLDER / profile)).split():
        options.add_argument("--" + flag)
    if os.geteuid() == 0:
        options.add_argument("--no-sandbox")
    options.set_capability("goog:loggingPrefs", {"browser": "SEVERE"})
    driver = webdriver.Chrome(service=Service(shutil.which("chromedriver")), options=options)
    atexit.register(driver.quit)
    return driver


def offer(answer=None):
    """What a page says about texts that it has kept; or presses one of the buttons there."""
    boxes = chromium.find_elements(By.CLASS_NAME, "rfkept")
    if answer:
        return boxes[0].find_element(By.XPATH, f"button[.='{answer}']").click()
    return chromium.execute_script("return arguments[0].firstChild.textContent", boxes[0]) if boxes else None


class Handler(http.server.BaseHTTPRequestHandler):
    """Pages are made by the tests' own thread, to which the library belongs."""

    def do_GET(self):
        address = urllib.parse.urlsplit(self.path)
        form = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode() or address.query
        files = [folder / address.path[1:] for folder in (FOLDER, SOURCES / "resources/web")]
        body = next((file.read_bytes() for file in files if file.is_file()), b"")
        if address.path == "/":
            answer = queue.Queue()
            requests.put((dict(urllib.parse.parse_qsl(form)), answer))
            body = answer.get().encode()
        self.send_response(200 if body or address.path == "/favicon.ico" else 404)
        if address.path == "/" or address.path.endswith(".html"):
            self.send_header("Content-Type", "text/html; charset=utf-8")
        self.send_header("Cache-Control", "no-store")
        self.send_header("Content-Length", str(len(body)))  # else half a page would pass for a whole one
        self.end_headers()
        self.wfile.write(body)

    do_POST = do_GET

    def log_message(self, *ignored):
        pass


requests = queue.Queue()
server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
threading.Thread(target=server.serve_forever, daemon=True).start()
ADDRESS = "http://127.0.0.1:%d/" % server.server_port
chromium = start_chromium()
CHROMIUM = chromium.execute_script("return navigator.userAgent")


def start_host(definition, database, *port):
    """The host among the examples, as it is started by whoever reads the manual."""
    host = subprocess.Popen([sys.executable, "-B", SOURCES / "examples/web_host.py", LIBRARY, SOURCES / "include", definition, database, *port],
                            stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
    return host, host.stdout.readline().strip()


class Gate(http.server.BaseHTTPRequestHandler):
    """A web server before the host, which asks for a login when it `is_closed`."""

    def do_GET(self):
        body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        if self.path.startswith("/login?"):
            self.server.is_closed &= self.command == "GET"
            return self.answer(200, b"<form method=post><button name=login>Log in</button></form>") if self.server.is_closed else self.lead(self.path[7:])
        if self.server.is_closed:
            return self.lead("/login?" + self.path)
        connection = http.client.HTTPConnection(self.server.host)
        try:
            connection.request(self.command, self.path, body, dict(self.headers))
            got = connection.getresponse()
        except (OSError, http.client.HTTPException):
            return self.answer(502, b"The host is away.")
        self.answer(got.status, got.read(), **{name: value for name, value in got.getheaders() if name in ("Location", "Set-Cookie", "Content-Type", "Cache-Control")})

    do_POST = do_GET

    def lead(self, path):
        self.answer(303, b"", Location=path)

    def answer(self, status, body, **headers):
        self.send_response(status)
        for name, value in {"Content-Length": len(body), "Content-Type": "text/html", **headers}.items():
            self.send_header(name, value)
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *ignored):
        pass


def start_gate(address):
    gate = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Gate)
    gate.host, gate.is_closed = urllib.parse.urlsplit(address).netloc, False
    threading.Thread(target=gate.serve_forever, daemon=True).start()
    return gate


def quoted(text):
    """As the definition syntax takes a text."""
    return '"' + "".join({"\n": "~n", "\r": "~r", "\t": "~t", "~": "~~", '"': '~"'}.get(c, c) for c in text) + '"'


class BrowserTest(unittest.TestCase):
    """Any error of a script, and any file that is missing, fails the test."""
    browser = CHROMIUM
    settings = ""
    is_fresh = False  # the host loads the report anew for every request
    has_callback = False
    others = {}  # more reports of the page, by the names of their objects

    def setUp(self):
        chromium.get(ADDRESS + "favicon.ico")
        chromium.execute_script("sessionStorage.clear()")  # what others have typed
        self.report = self.transaction = self.result = None
        self.addCleanup(lambda: self.report and rf.rfFree(self.report))

    def tearDown(self):
        messages = [entry["message"] for entry in chromium.get_log("browser")]
        # A test may go from a page with changes before anybody has touched it.
        self.assertEqual([text for text in messages if "'beforeunload' confirmation" not in text], [])

    def make_database(self, script):
        file = tempfile.mktemp(dir=FOLDER)
        self.database = sqlite3.connect(file, isolation_level=None)
        self.addCleanup(self.database.close)
        self.database.executescript(script)
        login = [rowframe.text("SQLite"), rowframe.text(file)]
        self.transaction = rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, login)))
        rf.rfTransactionConnect(self.transaction)
        self.addCleanup(rf.rfFreeTransaction, self.transaction)

    def select(self, statement):
        return self.database.execute(statement).fetchall()

    def load(self):
        if self.report:
            rf.rfFree(self.report)
        self.report = rf.open(self.definition)
        library = rowframe.text(str(FOLDER))
        rf.rfSetLibrary(self.report, (ctypes.c_void_p * 1)(ctypes.addressof(library)), 1)
        self.modify("rowframe.htmlgen.selflink='/' rowframe.htmlgen.browser=%s %s" % (quoted(self.browser), self.settings))
        if self.has_callback:
            self.report.SetResourceCallback(same_name)
        if self.transaction:
            self.report.SetTransaction(self.transaction)
            self.assertGreaterEqual(self.report.Retrieve(0, None), 0)

    def modify(self, request):
        self.assertFalse(self.report.Modify(request))

    def page(self):
        return self.report.Describe("rowframe.data.html")

    def show(self, markup):
        """A page that needs no host."""
        (FOLDER / "page.html").write_text(markup)
        chromium.get("about:blank")  # else it would be a reload, which keeps what was typed
        chromium.get(ADDRESS + "page.html")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return document.readyState == 'complete'"))

    def open(self, definition):
        self.definition = definition
        self.load()
        self.show(self.page())

    def posting(self, action):
        """Does what makes the browser post, and answers it. Gives the action's result."""
        chromium.execute_script("window.isOld = true")
        failures = []

        def act():
            try:
                action()
            except Exception as failure:
                failures.append(failure)
                requests.put(None)

        user = threading.Thread(target=act, daemon=True)
        user.start()
        request = requests.get(timeout=60)
        if not request:
            raise failures[0]
        form, answer = request
        try:
            if self.is_fresh:
                self.load()
            name = next(key for key in form if key.endswith("_action"))[:-len("_action")]
            self.result = self.others.get(name, self.report).SetHTMLAction(form[name + "_action"], form[name + "_context"])
            self.reason = rf.rfGetFailure()
        finally:
            answer.put(self.page())
        user.join()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return !window.isOld && document.readyState == 'complete'"))
        return self.result

    def press(self, button):
        return self.posting(self.field(button).click)

    def js(self, script, *arguments):
        return chromium.execute_script(script, *arguments)

    def field(self, name):
        return chromium.find_element(By.NAME, name)

    def value(self, name):
        return self.field(name).get_property("value").replace("\xa0", " ")

    def type(self, name, text, then=Keys.TAB):
        self.field(name).click()
        chromium.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, Keys.DELETE, text, then)

    def refusal(self):
        box = WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.switch_to.alert)
        text = box.text
        box.accept()
        return text
