"""Serves one report as a live page, on this machine alone:  web_host.py LIBRARY HEADERS REPORT.srf DATABASE

It keeps nothing between two requests: each loads the report anew, and the page brings its changes along.
"""
import ctypes
import http.server
import pathlib
import sys
import urllib.parse

import rowframe

library, headers, definition, database = sys.argv[1:]
rf = rowframe.Library(library, headers)
folder = rowframe.text(str(pathlib.Path(definition).resolve().parent))
login = [rowframe.text("SQLite"), rowframe.text(database)]
transaction = rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, login)))
rf.rfTransactionConnect(transaction)


def page(browser, posted):
    with rf.open(pathlib.Path(definition).read_text()) as report:
        rf.rfSetLibrary(report, (ctypes.c_void_p * 1)(ctypes.addressof(folder)), 1)  # of the reports that drop down
        report.rowframe.htmlrf = "yes"
        report.rowframe.htmlgen.selflink = "/"
        report.rowframe.htmlgen.browser = browser.replace("\t", " ")  # behind a tab stands an expression
        report.SetTransaction(transaction)
        report.Retrieve(0, None)
        result = report.SetHTMLAction(posted.get("htmlrf_action", ""), posted.get("htmlrf_context", ""))
        warning = "<p>That did not work (%d).</p>" % result if result < 0 else ""
        return "<meta charset=utf-8>" + warning + report.Describe("rowframe.data.html")


class Handler(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        form = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode()
        text = page(self.headers.get("User-Agent", ""), dict(urllib.parse.parse_qsl(form)))
        self.send_response(200)
        self.send_header("Content-Type", "text/html; charset=utf-8")
        self.end_headers()
        self.wfile.write(text.encode(errors="replace"))

    do_POST = do_GET


server = http.server.HTTPServer(("127.0.0.1", 0), Handler)
print("http://127.0.0.1:%d/" % server.server_port, flush=True)
server.serve_forever()
