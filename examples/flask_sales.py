"""Choose days, change what was sold on them, and save: a page of a Flask program.

    flask --app examples/flask_sales.py run

The same view serves in Django: with @csrf_exempt, since it looks at the Origin itself, request.POST and HttpResponse.
"""
from datetime import date
from html import escape
from urllib.parse import urlencode

from flask import Flask, abort, redirect, request
import rowframe

DATABASE = "out/sales.db"
SALES = "select id, customer, sold, quantity from sales where sold between :first and :last"
PAGE = """<!doctype html><meta charset=utf-8><title>Sales</title><link rel=icon href=data:,>
<form onsubmit="return !htmlrf.HasChanges() || confirm('What is not saved will be dropped. Go on?')">
From <input type=date name=first value="%s"> to <input type=date name=last value="%s"> <button>Show</button></form>
<p role=alert>%s</p>%s
<button onclick="htmlrf.Update()">Save</button>"""
rf = rowframe.Library()
app = Flask(__name__)


@app.route("/sales", methods=["GET", "POST"])
def sales():
    if request.method == "POST" and request.origin != request.host_url[:-1]:
        abort(403)  # a page of somebody else sent it
    days = {"first": request.args.get("first", "2026-11-01"), "last": request.args.get("last", "2026-11-30")}
    try:
        arguments = [date.fromisoformat(day) for day in days.values()]
    except ValueError:
        abort(400)
    address = "/sales?" + urlencode(days)
    with rf.select(SALES, DATABASE, *arguments) as report:
        report.rowframe.htmlrf = "yes"
        rf.rfSetPropertyText(report, "rowframe.htmlgen.selflink", address)
        rf.rfSetPropertyText(report, "rowframe.htmlgen.browser", request.user_agent.string)
        said = "Saved." if "saved" in request.args else ""
        if request.method == "POST":
            action = request.form["htmlrf_action"]
            answer = report.SetHTMLAction(action, request.form["htmlrf_context"])  # with what was typed
            if answer < 0:
                said = rf.rfGetFailure()
            elif action == "Update":
                return redirect(address + "&saved=", 303)  # so that Reload saves nothing twice
        return PAGE % (*arguments, escape(said), report.Describe("rowframe.data.html"))
