"""Serves one report as a live page:  web_host.py [LIBRARY HEADERS] REPORT.srf DATABASE [PORT [NAME...]]

The database is a SQLite file, an ODBC connection string, or "@FILE" with one; its password comes from that file or from
ROWFRAME_PASSWORD.

It listens on this machine alone. To be reached from elsewhere it stands behind a web server that has the certificate, knows
who may come in, hands the Host header on, and says "X-Forwarded-Proto: https" where a visitor came so. That server may show it
under any path; its names, by which visitors know it, are the last words.

Each tab of a browser has a report of its own, which lasts until 500 others were used after it, or fewer with long pages; its
changes then come back with the page. A post is answered with the address of the page: so Back and Reload show the rows as they are now. What
was typed and is not saved the page offers again. What the select asks for, such as ":since", stands in the address, too: ?since=2026-10-15.
"""
import binascii
import collections
import html
import http.server
import pathlib
import re
import secrets
import sys
import tempfile
import threading
import urllib.parse
import zlib

import rowframe

words = sys.argv[1:]
place = words[:2] if pathlib.Path(words[1]).is_dir() else []
definition, database, port, *names = words[len(place):] + ["0"] * (len(words) == len(place) + 2)
rf = rowframe.Library(*place)
rf.rfInitLog(lambda severity, text: print(text, file=sys.stderr, flush=True))
with tempfile.TemporaryDirectory() as folder:  # else it would stand in each page, and be most of it
    rf.tools.GenerateScriptFile(folder + "/script", 15, 1)
    SCRIPT = pathlib.Path(folder, "script").read_bytes()
SCRIPT_NAME = "%08x.js" % zlib.crc32(SCRIPT)  # so that no browser keeps that of an older library
tabs = collections.OrderedDict()  # by the visitor's secret, the browser and the tab; who was here last stands last
tabs_lock = threading.Lock()
MOST_TABS = 500
LONGEST_PAGES = 200_000_000  # of all tabs together: a report takes some times as much memory as its page is long
LONGEST_POST = 16_000_000
LONGEST_NAME = 100
NAME_OF_TAB = re.compile(r"/[\w-]{11}", re.ASCII)
OWN_NAMES = {"127.0.0.1", "localhost", *names}  # whoever leads another name here wants to read along
FOLDER = pathlib.Path(definition).resolve().parent
PICTURES = [rf.home / "share/rowframe/web", rf.home / "resources/web"]  # those of buttons: installed, or in the source
PICTURE_TYPES = {".png": "image/png", ".gif": "image/gif", ".jpg": "image/jpeg", ".jpeg": "image/jpeg", ".bmp": "image/bmp"}

# The heading "price_t" is a button that sorts by the price, and then the other way round.
# A screen reader reads the title of a new page first: so it tells what became of the last one. Others see it wherever the
# page stands, until a click takes it away.
FRAME = """<!doctype html><html lang=en><meta charset=utf-8><meta name=viewport content="width=device-width,initial-scale=1,minimum-scale=1"><title>%s %s</title>
<style>
html, body { height: 100%%; margin: 0 } /* the report scrolls above what is said and the button, which cover nothing */
body { height: 100dvh; display: flex; flex-direction: column }
.page { flex: 1; overflow: auto; padding: 8px; outline: 0 }
@media (min-width: 601px) { main { width: fit-content; margin: auto } }
[role=alert] { align-self: center; box-sizing: border-box; max-width: min(640px, 100vw - 16px); max-height: 40vh; overflow: auto; margin: 8px; padding: 12px 16px;
    background: #fff7e0; border-left: 4px solid #b56a00; border-radius: 4px; font: 16px/1.4 sans-serif; white-space: pre-line; cursor: pointer }
[role=alert].done { background: #e6f4ea; border-color: #1e7d3c }
[role=alert]:empty { display: none }
.foot:not([hidden]) { padding: 10px 24px; text-align: center; border-top: 1px solid #ccc }
.asked { margin: 8px 16px; font: 16px sans-serif } .asked * { font: inherit; margin: 8px 8px 0 0 } .asked label { display: inline-block }
.none { margin-left: 12px; color: #666; font: 14px sans-serif }
.save { padding: 8px 24px; font: 16px sans-serif; color: #fff; background: #0067c0; border: 0; border-radius: 4px; cursor: pointer }
body:has(.away) { height: auto; align-items: start; gap: 16px; max-width: 640px; margin: 12vh auto; padding: 0 16px; font-family: sans-serif }
body:has(.away) :is(.page, main) { display: contents } .away { order: 1 }
h1 { margin: 24px 16px 8px; font: bold 28px/1.2 sans-serif } body:has(.away) h1 { margin: 0 }
.heard { position: absolute; clip-path: inset(50%%) } /* the chart shows it, too */
@media (max-width: 600px) { h1 { margin: 16px 10px 8px } .foot { padding: 10px } .save { width: 100%% } }
.foot:not([hidden]) ~ [role=status] { bottom: 76px !important }
@media print { main > h1, [role=alert], .foot, .asked { display: none } html, body { display: block; height: auto } .page { overflow: visible } }
</style><div class=page tabindex=-1><main>%s</main></div><p role=alert title="Click to close" onclick="this.textContent = ''">%s</p><script>
const bands = document.querySelector("main .rfbands"), larger = 1.2; // than on paper, where there is room
if (bands && innerWidth > 600 && bands.offsetWidth * larger + 48 < innerWidth)
    bands.style.zoom = larger;
var place = "order of " + location.pathname, [sorted, way] = (sessionStorage[place] || "").split(" ");
for (const heading of document.querySelectorAll(window.htmlrf?.bQueryMode ? "none" : "th [gobname$=_t]")) {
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
}
if (document.querySelector("[gobname]:is(input, textarea, select):not([readonly])")) {
    const own = document.querySelector("[rfaction=Update]"), foot = Object.assign(document.createElement("div"), {className: "foot", hidden: !!own});
    foot.append(Object.assign(document.createElement("button"), {
        className: "save", textContent: own ? own.value || own.textContent : "Save", onclick: () => own ? own.click() : htmlrf.Update()}));
    document.body.append(foot);
    if (own) // on a long page it is far away
        new IntersectionObserver(seen => foot.hidden = seen.at(-1).isIntersecting).observe(own);
}
const done = /^(Saved|There was nothing to save)\\. */;
document.querySelector("[role=alert]").classList.toggle("done", done.test(document.querySelector("[role=alert]").textContent));
for (const type of ["input", "change", "click", "keyup"]) // "Saved." is not said of what is typed after it
    addEventListener(type, () => setTimeout(() => {
        const said = document.querySelector("[role=alert]");
        if (done.test(said.textContent) && htmlrf.HasChanges()) {
            said.textContent = "";
            document.title = document.title.replace(done, "");
        }
    }));
const others = new BroadcastChannel(location.pathname);
others.onmessage = event => event.data == "Who is here?" ? others.postMessage("I am.") : location.replace("." + location.search); // each tab has its own report
others.postMessage("Who is here?");
addEventListener("pageshow", () => {
    if (document.activeElement == document.body)
        document.querySelector(".page").focus({preventScroll: true}); // so that the keys scroll it
    if (document.querySelector(".rfrows") && !document.querySelector('.rfrows [bandid="0"]'))
        document.querySelector("main").append(Object.assign(document.createElement("p"), {className: "none", textContent: "There are no rows."}));
});</script>"""


def decoded(text):
    """A name or value of a form. urllib.parse would need a gigabyte for four million parentheses."""
    return binascii.a2b_qp(text.replace(b"+", b" ").replace(b"%", b"=")).decode(errors="replace")


def split_address(address):
    try:
        return urllib.parse.urlsplit(address)
    except ValueError:  # of half an IPv6 address
        return urllib.parse.urlsplit("")


def answers_in(address):
    """What a visitor has chosen, by the names of the arguments."""
    return dict(urllib.parse.parse_qsl(split_address(address).query, keep_blank_values=True))


def questions(address):
    """The fields in which visitors choose."""
    given, kinds = answers_in(address), {"date": "date", "datetime": "datetime-local", "time": "time"}
    return """<form class=asked onsubmit="return !window.htmlrf || !htmlrf.HasChanges() || confirm('What is not saved will be dropped. Go on?')">
        %s<button>Show</button></form>""" % "".join(
        "<label>%s <input name='%s' type=%s value='%s'%s></label>" % (
            html.escape(name.replace("_", " ").capitalize()), html.escape(name), kinds.get(kind, "text"), html.escape(given.get(name, "")),
            " placeholder='several, with commas'" if kind.endswith("list") else "" if kind == "string" else " required")
        for name, kind in ASKED) if ASKED else ""


class Unreadable(Exception):
    """The table cannot be read: an empty one would look the same."""


def load_report():
    """Without its rows."""
    try:
        report = rf.open(pathlib.Path(definition).read_text("utf-8"))
    except (OSError, ValueError, rowframe.Error) as reason:
        raise Unreadable("%s: %s" % (definition, reason))
    rf.rfSetLibrary(report, [str(FOLDER)], 1)  # of the reports that drop down
    return report


def open_report(address, browser):
    """With the rows as they are now."""
    report = load_report()
    report.SetTransactionTexts(*rowframe.login(database))
    report.rowframe.htmlrf = "yes"
    report.rowframe.htmlgen.querymoderendering = "yes"  # so that visitors can search
    report.rowframe.htmlgen.rendergraph = "yes"
    for group in "common", "date", "number", "string":
        rf.rfSetPropertyText(report, "rowframe.htmlgen.%sjsfile" % group, SCRIPT_NAME)
    rf.rfSetPropertyText(report, "rowframe.htmlgen.selflink", address)  # what visitors send is a text, and never more
    rf.rfSetPropertyText(report, "rowframe.htmlgen.browser", browser)
    given = answers_in(address)
    arguments = [given.get(name, "") for name, _ in ASKED]
    if rf.rfRetrieve(report.GetWindow(), arguments, len(arguments)) < 0:
        reason = rf.rfGetFailure()
        rf.rfFree(report)
        raise Unreadable(reason)
    return report


class Tab:
    """One report, and what its user is to be told."""

    def __init__(self, address):
        self.address, self.report, self.message, self.told, self.lock = address, None, "", "", threading.Lock()
        self.length = 0  # of its page, or of what was posted since
        self.pictures = set()  # that its page shows

    def __del__(self):
        self.take(None)

    def take(self, report):
        if self.report:
            rf.rfFree(self.report)
        self.report, self.is_new, self.has_new_rows = report, True, True

    def post(self, form):
        action = form.get("htmlrf_action", "")
        context = form.get("htmlrf_context", "")
        self.length = max(self.length, len(context))
        has_changes = "(ModifyRow " in context or self.report.ModifiedCount() + self.report.DeletedCount() > 0 or (
            self.is_new and re.search(r"\((Insert|Delete)Row ", context))  # only the page knows of them
        self.is_new = False
        was_searching = self.is_searching()
        result = self.report.SetHTMLAction(action, context)
        done = ("Saved." if has_changes else "There was nothing to save.") if action == "Update" else ""
        if not action:  # the page only goes on to the row in which somebody types
            done = self.told
        if was_searching and not self.is_searching() and self.report.ModifiedCount() + self.report.DeletedCount() > 0:
            done = "Save or reload the rows to see what the search finds."
        reason = rf.rfGetFailure()
        is_rest_waiting = action == "Update" and not reason.endswith("Nothing was saved.")
        self.has_new_rows = True
        self.message = ("Nothing is saved yet. " if is_rest_waiting else "That did not work: ") + reason if result < 0 else done
        if result < 0 and action == "Retrieve":
            self.take(None)

    def is_searching(self):
        return self.report.Describe("rowframe.querymode") == "yes"

    def page(self):
        if not self.has_new_rows and not self.is_searching() and self.report.SetHTMLAction("Retrieve", "") < 0:
            reason = rf.rfGetFailure()
            self.take(None)
            raise Unreadable(reason)
        self.has_new_rows = False  # for who comes back, or loads the page anew
        self.told = message = self.message
        self.message, self.is_new = "", False
        report = self.report.Describe("rowframe.data.html")
        page = ("" if " ROLE=heading" in report else HEADING_OF_ROWS) + questions(self.address) + report
        self.length = len(page)
        self.pictures = {urllib.parse.unquote(html.unescape(name)) for name in re.findall('<IMG SRC="([^"]{1,%d})"' % LONGEST_NAME, page)}
        return FRAME % (html.escape(message), TITLE, page, html.escape(message))


class Handler(http.server.BaseHTTPRequestHandler):
    timeout = 30  # for who connects and says nothing

    def known_visitor(self):
        known = re.search(r"(?:^|;)\s*visitor=([\w-]+)", self.headers.get("Cookie", ""))  # others of the site stand beside it
        return known and known[1]

    def answer(self, work):
        """Has work done with the tab that the address names, by one request at a time."""
        self.visitor = self.known_visitor() or secrets.token_urlsafe()
        browser = self.headers.get("User-Agent", "")
        key = self.visitor, browser, self.path  # a profile that was copied brings its cookies into another browser
        with tabs_lock:
            tab = tabs[key] = tabs.pop(key, None) or Tab(self.path[1:])
            oldest = []
            while len(tabs) > MOST_TABS or (len(tabs) > 1 and sum(each.length for each in tabs.values()) > LONGEST_PAGES):
                oldest.append(tabs.popitem(last=False))
        del oldest  # their reports end here, or with the requests that still use them
        with tab.lock:
            if not tab.report:
                tab.take(open_report(tab.address, browser))
            return work(tab)

    def send(self, status, headers, body=b""):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name, value)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def send_page(self, status, page):
        cookie = "visitor=%s; HttpOnly; SameSite=Lax" % self.visitor
        if self.headers.get("X-Forwarded-Proto") == "https":
            cookie += "; Secure"
        self.send(status, {"Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store", "X-Frame-Options": "DENY",
                           "Set-Cookie": cookie}, page.encode(errors="replace"))

    def send_reason(self, reason, more=""):
        """The log alone tells it. Reload tries it again, a post as well."""
        self.log_error("rowframe: %s: %s", definition, " ".join(str(reason).split()))
        words = "This page cannot be shown just now. %s try it again later.%s" % ("Choose something else, or" if ASKED else "Please", more)
        again = "<button class='away save' onclick='location.reload()'>Try again</button>"
        self.send_page(503, FRAME % (words, "", HEADING + again + questions(self.path), words))

    def send_picture(self):
        name, visitor = urllib.parse.unquote(self.path)[1:], self.known_visitor()
        with tabs_lock:
            is_shown = any(name in tab.pictures for (owner, *_), tab in tabs.items() if owner == visitor)
        for folder in [FOLDER] * is_shown + PICTURES if "\0" not in name and len(name) < LONGEST_NAME else ():
            file = (folder / name).resolve()
            if file.suffix.lower() in PICTURE_TYPES and file.is_relative_to(folder) and file.is_file():
                return self.send(200, {"Content-Type": PICTURE_TYPES[file.suffix.lower()]}, file.read_bytes())
        self.send_error(404)

    def is_called_by_name(self):
        return split_address("//" + self.headers.get("Host", "")).hostname in OWN_NAMES

    def do_GET(self):
        if not self.is_called_by_name():
            return self.send_error(421, explain="Start the host with the name by which it is to be known")
        path, mark, query = self.path.partition("?")
        if path == "/":
            return self.send(303, {"Location": secrets.token_urlsafe(8) + mark + query})
        if self.path == "/" + SCRIPT_NAME:
            return self.send(200, {"Content-Type": "text/javascript", "Cache-Control": "max-age=31536000, immutable"}, SCRIPT)
        if not NAME_OF_TAB.fullmatch(path):
            return self.send_picture()
        if any(name not in answers_in(self.path) for name, _ in ASKED):
            return self.send(200, {"Content-Type": "text/html; charset=utf-8"}, (FRAME % ("", TITLE, HEADING + questions(self.path), "")).encode())
        try:
            self.send_page(200, self.answer(Tab.page))
        except Unreadable as reason:
            self.send_reason(reason)

    def do_POST(self):
        """Only from pages of this host: any other page could make its visitors' browsers post here."""
        length, origin = self.headers.get("Content-Length", ""), split_address(self.headers.get("Origin", ""))
        if not self.is_called_by_name() or origin.netloc != self.headers["Host"] or not NAME_OF_TAB.fullmatch(self.path.partition("?")[0]):
            return self.send_error(403)
        if not length.isdecimal() or len(length) > 9 or int(length) > LONGEST_POST:
            return self.send_error(413)
        form = dict(map(decoded, field.partition(b"=")[::2]) for field in self.rfile.read(int(length)).split(b"&", 9))
        try:
            self.answer(lambda tab: tab.post(form))
            self.send(303, {"Location": self.path[1:]})
        except Unreadable as reason:
            self.send_reason(reason, "\nWhat you typed is still there when you go back.")


class Server(http.server.ThreadingHTTPServer):
    request_queue_size = 128


try:
    first = load_report()  # what is wrong with the definition is told to who starts this, not to visitors
    first.Describe("rowframe.data.html")
    name = first.Describe("rowframe.print.documentname")
    TITLE = html.escape(name if name != "?" else pathlib.Path(definition).stem)
    HEADING = "<h1>%s</h1>" % (TITLE[:1].upper() + TITLE[1:].replace("_", " "))
    has_chart_of_name = any(first.Describe(each + ".title") == name for each in first.Describe("rowframe.objects").split("\t"))
    HEADING_OF_ROWS = HEADING.replace("<h1", "<h1 class=heard") if has_chart_of_name else HEADING
    asked = first.Describe("rowframe.table.arguments")
    ASKED = [line.split("\t") for line in asked.split("\n")] if "\t" in asked else []  # names and types
    rf.rfFree(first)
except Unreadable as reason:
    sys.exit(str(reason))
server = Server(("127.0.0.1", int(port)), Handler)
print("http://127.0.0.1:%d/" % server.server_port, flush=True)
server.serve_forever()
