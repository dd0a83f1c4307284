"""Serves one report as a live page:  web_host.py LIBRARY HEADERS REPORT.srf DATABASE [PORT]

It listens on this machine alone. To be reached from elsewhere it stands behind a web server that has the certificate, knows
who may come in, and hands the Host header on.

Each tab of a browser has a report of its own, which lasts until 500 others were used after it; its changes then come back
with the page. A post is answered with the address of the page: so Back and Reload show the page as it is now, and send
nothing twice.
"""
import collections
import html
import http.cookies
import http.server
import pathlib
import re
import secrets
import sys
import threading
import urllib.parse

import rowframe

library, headers, definition, database, *port = sys.argv[1:]
rf = rowframe.Library(library, headers)
tabs = collections.OrderedDict()  # by the visitor's secret and the tab's; who was here last stands last
tabs_lock = threading.Lock()
MOST_TABS = 500
LONGEST_POST = 16_000_000
NAME_OF_TAB = re.compile(r"/[\w-]{11}", re.ASCII)

# The heading "price_t" is a button that sorts by the price, and then the other way round.
# A screen reader reads the title of a new page first: so it tells what became of the last one.
FRAME = """<!doctype html><html lang=en><meta charset=utf-8><title>%s %s</title><p role=alert>%s</p><main>%s</main><script>
var place = "order of " + location.pathname, [sorted, way] = (sessionStorage[place] || "").split(" ");
for (const heading of document.querySelectorAll("th [gobname$=_t]")) {
    const column = heading.getAttribute("gobname").slice(0, -2);
    heading.tabIndex = 0;
    heading.setAttribute("role", "button");
    heading.onkeydown = event => {
        if (event.key == "Enter" || event.key == " ") {
            event.preventDefault();
            heading.click();
        }
    };
    heading.onclick = () => {
        sessionStorage[place] = column + (column == sorted && way == "A" ? " D" : " A");
        htmlrf.SetSort(sessionStorage[place]);
        htmlrf.Sort();
    };
    if (column == sorted)
        heading.closest("th").setAttribute("aria-sort", way == "A" ? "ascending" : "descending");
}</script>"""


class Tab:
    """One report, and what its user is to be told."""

    def __init__(self, address):
        self.address, self.report, self.message, self.lock = address, None, "", threading.Lock()

    def __del__(self):
        if self.report:
            rf.rfFree(self.report)

    def open(self, browser):
        self.report = rf.open(pathlib.Path(definition).read_text("utf-8"))
        rf.rfSetLibrary(self.report, [str(pathlib.Path(definition).resolve().parent)], 1)  # of the reports that drop down
        self.report.SetTransactionTexts(database, "SQLite", None, None, None, None, None, "")
        self.report.rowframe.htmlrf = "yes"
        self.report.rowframe.htmlgen.selflink = self.address
        self.report.rowframe.htmlgen.browser = browser.replace("\t", " ")  # behind a tab stands an expression
        self.report.Retrieve(0, None)

    def post(self, form):
        action = form.get("htmlrf_action", "")
        context = form.get("htmlrf_context", "")
        has_changes = "(ModifyRow " in context or self.report.ModifiedCount() + self.report.DeletedCount() > 0
        result = self.report.SetHTMLAction(action, context)
        done = ("Saved." if has_changes else "There was nothing to save.") if action == "Update" else ""
        self.message = "That did not work: " + rf.rfGetFailure() if result < 0 else done

    def page(self):
        message, self.message = self.message, ""
        name = self.report.Describe("rowframe.print.documentname")
        title = name if name != "?" else pathlib.Path(definition).stem
        return FRAME % (*map(html.escape, (message, title, message)), self.report.Describe("rowframe.data.html"))


class Handler(http.server.BaseHTTPRequestHandler):
    timeout = 30  # for who connects and says nothing

    def answer(self, work):
        """Has work done with the tab that the address names, by one request at a time."""
        visitor = http.cookies.SimpleCookie(self.headers.get("Cookie", "")).get("visitor")
        self.visitor = visitor.value if visitor else secrets.token_urlsafe()
        with tabs_lock:
            tab = tabs[self.visitor, self.path] = tabs.pop((self.visitor, self.path), None) or Tab(self.path)
            oldest = tabs.popitem(last=False) if len(tabs) > MOST_TABS else None
        del oldest  # its report ends here, or with the request that still uses it
        with tab.lock:
            if not tab.report:
                tab.open(self.headers.get("User-Agent", ""))
            return work(tab)

    def send(self, status, headers, body=b""):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name, value)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        if self.path == "/":
            return self.send(303, {"Location": "/" + secrets.token_urlsafe(8)})
        if not NAME_OF_TAB.fullmatch(self.path):
            return self.send_error(404)
        page = self.answer(Tab.page).encode(errors="replace")
        self.send(200, {"Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store", "X-Frame-Options": "DENY",
                        "Set-Cookie": "visitor=%s; HttpOnly; SameSite=Lax; Path=/" % self.visitor}, page)

    def do_POST(self):
        """Only from pages of this host: any other page could make its visitors' browsers post here."""
        length, origin = int(self.headers.get("Content-Length", 0)), urllib.parse.urlsplit(self.headers.get("Origin", ""))
        if origin.netloc != self.headers.get("Host") or not NAME_OF_TAB.fullmatch(self.path):
            return self.send_error(403)
        if length > LONGEST_POST:
            return self.send_error(413)
        form = dict(urllib.parse.parse_qsl(self.rfile.read(length).decode(), keep_blank_values=True))
        self.answer(lambda tab: tab.post(form))
        self.send(303, {"Location": self.path})


class Server(http.server.ThreadingHTTPServer):
    request_queue_size = 128


server = Server(("127.0.0.1", int(*port)), Handler)
print("http://127.0.0.1:%d/" % server.server_port, flush=True)
server.serve_forever()
