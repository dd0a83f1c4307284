"""The page of a Flask program among the examples: a visitor chooses days, and changes what was sold on them."""
import http.client
import subprocess
import unittest

from browser import *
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


if __name__ == "__main__":
    unittest.main()
