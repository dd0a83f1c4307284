"""Serves one report as a live page, on this machine alone:  web_host.py LIBRARY HEADERS REPORT.srf DATABASE

Each tab of a browser has a report of its own, which lasts until 100 newer ones were opened. A post is answered with the
address of the page: so Back and Reload show the page as it is now, and send nothing twice.
"""
import collections
import html
import http.cookies
import http.server
import pathlib
import secrets
import sys
import urllib.parse

import rowframe

library, headers, definition, database = sys.argv[1:]
rf = rowframe.Library(library, headers)
reports = collections.OrderedDict()  # by the visitor's secret and the tab's
MOST_REPORTS = 100

# A click on the heading "price_t" sorts by the price, and the next one the other way round.
FRAME = """<!doctype html><meta charset=utf-8><title>Orders</title><p role=alert>%s</p>%s<script>
function htmlrf_Clicked(row, name) {
    var column = row == 0 && name.endsWith("_t") && name.slice(0, -2);
    if (column) {
        sessionStorage.order = column + (sessionStorage.order == column + " A" ? " D" : " A");
        htmlrf.SetSort(sessionStorage.order);
        htmlrf.Sort();
    }
}</script>"""


class Tab:
    """One report, and what its user is to be told."""

    def __init__(self, address, browser):
        self.report, self.message = rf.open(pathlib.Path(definition).read_text()), ""
        rf.rfSetLibrary(self.report, [str(pathlib.Path(definition).resolve().parent)], 1)  # of the reports that drop down
        self.report.SetTransactionTexts(database, "SQLite", None, None, None, None, None, "")
        self.report.rowframe.htmlrf = "yes"
        self.report.rowframe.htmlgen.selflink = address
        self.report.rowframe.htmlgen.browser = browser.replace("\t", " ")  # behind a tab stands an expression
        self.report.Retrieve(0, None)

    def post(self, form):
        result = self.report.SetHTMLAction(form.get("htmlrf_action", ""), form.get("htmlrf_context", ""))
        self.message = "That did not work: " + rf.rfGetFailure() if result < 0 else ""

    def page(self):
        message, self.message = self.message, ""
        return FRAME % (html.escape(message), self.report.Describe("rowframe.data.html"))


class Handler(http.server.BaseHTTPRequestHandler):
    def tab(self):
        """The one that the address names, if this browser has opened it. Others get a new one."""
        visitor = http.cookies.SimpleCookie(self.headers.get("Cookie", "")).get("visitor")
        visitor = visitor.value if visitor else secrets.token_urlsafe()
        name = urllib.parse.urlsplit(self.path).path[1:]
        if (visitor, name) not in reports:
            name = secrets.token_urlsafe(8)
            reports[visitor, name] = Tab("/" + name, self.headers.get("User-Agent", ""))
            if len(reports) > MOST_REPORTS:
                rf.rfFree(reports.popitem(last=False)[1].report)
        return visitor, name, reports[visitor, name]

    def send_to(self, visitor, name):
        self.send_response(303)
        self.send_header("Location", "/" + name)
        self.send_header("Set-Cookie", "visitor=%s; HttpOnly; SameSite=Strict; Path=/" % visitor)
        self.end_headers()

    def do_GET(self):
        if self.path == "/favicon.ico":
            return self.send_error(404)
        visitor, name, tab = self.tab()
        if self.path != "/" + name:
            return self.send_to(visitor, name)
        self.send_response(200)
        self.send_header("Content-Type", "text/html; charset=utf-8")
        self.send_header("Cache-Control", "no-store")
        self.end_headers()
        self.wfile.write(tab.page().encode(errors="replace"))

    def do_POST(self):
        form = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode()
        visitor, name, tab = self.tab()
        tab.post(dict(urllib.parse.parse_qsl(form, keep_blank_values=True)))
        self.send_to(visitor, name)


server = http.server.HTTPServer(("127.0.0.1", 0), Handler)
print("http://127.0.0.1:%d/" % server.server_port, flush=True)
server.serve_forever()
