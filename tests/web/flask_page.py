"""The page of a Flask program among the examples: a visitor chooses days, and changes what was sold on them."""
import http.client
import subprocess
import unittest

from browser import *
import flask
from werkzeug.serving import make_server

subprocess.run([sys.executable, SOURCES / "examples/make_sales.py", FOLDER / "out/sales.db"], check=True)
os.chdir(FOLDER)
rowframe.Library = lambda: rf
import flask_sales


class FlaskPage(BrowserTest):
    def setUp(self):
        super().setUp()
        server = make_server("127.0.0.1", 0, flask_sales.app, threaded=True)
        threading.Thread(target=server.serve_forever, daemon=True).start()
        self.addCleanup(server.shutdown)
        self.host = "127.0.0.1:%d" % server.server_port
        self.database = sqlite3.connect("out/sales.db")
        self.addCleanup(self.database.close)

    def fields(self):
        return chromium.find_elements(By.CSS_SELECTOR, "[gobname=quantity]")

    def test_a_visitor_chooses_days_and_saves(self):
        wanted = self.select("select id from sales where sold between '2026-10-05' and '2026-10-20' order by id")
        chromium.get(f"http://{self.host}/sales?first=2026-10-05&last=2026-10-20")
        self.assertEqual(len(self.fields()), len(wanted))
        chromium.find_element(By.XPATH, "//button[.='Show']").click()
        self.assertIn("first=2026-10-05&last=2026-10-20", chromium.current_url)
        field = self.fields()[1]
        field.click()
        chromium.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, "345")
        chromium.find_element(By.XPATH, "//button[.='Show']").click()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.switch_to.alert).dismiss()  # the typed value stays
        chromium.find_element(By.XPATH, "//button[.='Save']").click()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.select("select id from sales where quantity = 345"))
        self.assertIn(self.select("select id from sales where quantity = 345")[0], wanted)
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.fields()[1].get_property("value") == "345")
        self.assertIn("first=2026-10-05&last=2026-10-20", chromium.current_url)

    def test_what_was_typed_outlives_the_login(self):
        gate = start_gate("http://" + self.host)
        self.addCleanup(gate.server_close)
        self.addCleanup(gate.shutdown)
        chromium.get("http://127.0.0.1:%d/sales" % gate.server_port)  # not where it posts to
        for text in "456", "457":  # the second time below "Saved."
            field = self.fields()[0]
            field.click()
            chromium.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, text)
            gate.is_closed = True
            chromium.find_element(By.CLASS_NAME, "save").click()
            WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.find_elements(By.NAME, "login"))[0].click()
            WebDriverWait(chromium, 60, 0.02).until(lambda _: offer())
            offer("Put it back")
            self.assertEqual(self.fields()[0].get_property("value"), text)
            self.assertEqual(chromium.find_element(By.ID, "said").text, "")
            chromium.find_element(By.CLASS_NAME, "save").click()
            WebDriverWait(chromium, 60, 0.02).until(lambda _: self.select("select id from sales where quantity = " + text))
            WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.find_element(By.ID, "said").text == "Saved.")

    def test_what_no_page_of_ours_sends_is_refused(self):
        for method, address, headers, status in (("POST", "/sales", {"Origin": "http://shop.example"}, 403), ("POST", "/sales", {}, 403),
                                                 ("GET", "/sales?first=%27%20or%201=1", {}, 400), ("GET", "/sales?first=~tnow()", {}, 400)):
            connection = http.client.HTTPConnection(self.host)
            connection.request(method, address, "", headers)
            self.assertEqual(connection.getresponse().status, status, address)


ICON = "<!doctype html><link rel=icon href=data:,>"


class PagesOfOnesOwn(BrowserTest):
    """A page for a new record, and a list, as a host makes them with the calls of the manual. One sends whoever has saved
    elsewhere, one to the page itself, and one answers with a page."""

    def start(self, led_to):
        self.file = tempfile.mktemp(dir=FOLDER)
        self.database = sqlite3.connect(self.file, isolation_level=None)
        self.addCleanup(self.database.close)
        self.database.execute("create table t(id integer primary key, device text, price int)")
        app = flask.Flask(__name__)

        def page(address, select, style, is_new):
            with rf.select(select, self.file, style=style) as report:
                report.rowframe.htmlrf = "yes"
                report.rowframe.htmlgen.selflink = address
                if flask.request.method == "POST":
                    answer = report.SetHTMLAction(flask.request.form["htmlrf_action"], flask.request.form["htmlrf_context"])
                    if answer >= 0 and led_to:
                        return flask.redirect(led_to, 303)
                elif is_new:
                    report.InsertRow(0)
                return ICON + report.Describe("rowframe.data.html") + "<button onclick=htmlrf.Update()>Save</button><a href=/>Home</a>" + rf.rfGetFailure()

        app.add_url_rule("/", "home", lambda: ICON + "<a href=/new>New</a> <a href=/list>List</a>")
        app.add_url_rule("/new", "new", lambda: page("/new", "select * from t where id = 0", "form", True), methods=["GET", "POST"])
        app.add_url_rule("/list", "list", lambda: page("/list", "select * from t order by id", "tabular", False), methods=["GET", "POST"])
        server = make_server("127.0.0.1", 0, app, threaded=True)
        threading.Thread(target=server.serve_forever, daemon=True).start()
        self.addCleanup(server.shutdown)
        chromium.get("http://127.0.0.1:%d/" % server.server_port)

    def go(self, act):
        """To the next page. One that is outdated loads itself anew."""
        chromium.execute_script("window.isOld = true")
        act()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js(
            "return !window.isOld && document.readyState == 'complete' && (!window.RF_Page || !RF_Page.isReloading && !RF_Page.posting)"))

    def save(self, **texts):
        for name, text in texts.items():
            self.type(name, text)
        self.go(chromium.find_element(By.XPATH, "//button[.='Save']").click)

    def rows(self):
        return self.select("select device, price from t order by id")

    def test_each_record_is_saved_once(self):
        for led_to in "/", "/new", None:
            with self.subTest(led_to):
                self.start(led_to)
                self.go(chromium.find_element(By.LINK_TEXT, "New").click)
                self.save(device_0="Lamp", price_0="10")
                self.go(chromium.refresh)
                self.go(lambda: chromium.get(urllib.parse.urljoin(chromium.current_url, "/new")))
                self.assertEqual((self.value("device_0"), self.value("price_0"), offer()), ("", "", None))
                self.save(device_0="Radio")
                self.go(chromium.back)
                if chromium.current_url.endswith("/new"):
                    self.assertEqual(offer(), None)
                self.assertEqual(self.rows(), [("Lamp", 10), ("Radio", None)])

    def test_who_goes_back_corrects_his_own_row(self):
        for led_to in "/", "/list", None:
            with self.subTest(led_to):
                self.start(led_to)
                self.database.execute("insert into t values (1, 'Lamp', 10)")
                self.go(chromium.find_element(By.LINK_TEXT, "List").click)
                self.save(price_0="12")
                self.go(chromium.back)
                if not chromium.current_url.endswith("/list"):
                    self.go(chromium.forward)
                self.assertEqual((self.value("price_0"), offer()), ("12", None))
                self.save(price_0="13")
                self.assertEqual(self.rows(), [("Lamp", 13)])

    def test_a_link_brings_what_was_typed_and_never_sent(self):
        self.start("/")
        for answer, saved in ("Put it back", [("Lamp", None)]), ("Forget it", [("Lamp", None), ("Radio", None)]):
            self.go(chromium.find_element(By.LINK_TEXT, "New").click)
            self.type("device_0", "Lamp")
            self.go(chromium.find_element(By.LINK_TEXT, "Home").click)
            self.go(chromium.find_element(By.LINK_TEXT, "New").click)
            self.assertEqual((self.value("device_0"), offer()), ("", "You typed this here before: Device Lamp. "))
            offer(answer)
            self.save(**({"device_0": "Radio"} if answer == "Forget it" else {}))
            self.assertEqual(self.rows(), saved)


if __name__ == "__main__":
    unittest.main()
