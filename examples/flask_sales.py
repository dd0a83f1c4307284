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
PAGE = """<!doctype html><html lang=en><meta charset=utf-8><meta name=viewport content="width=device-width"><title>Sales</title><link rel=icon href=data:,>
<style>
html, body { height: 100%%; margin: 0; font: 16px system-ui, sans-serif }
body { height: 100dvh; display: flex; flex-direction: column } /* what is said and the button cover no field */
main { flex: 1; overflow: auto; padding: 0 max(16px, 50vw - 320px) } main > form { display: flex; flex-wrap: wrap; gap: 12px; align-items: end; margin-bottom: 16px }
label { display: grid; gap: 4px } label input, button { font: inherit; padding: 8px 12px; border: 1px solid #888; border-radius: 4px }
footer { padding: 8px 16px; text-align: center; border-top: 1px solid #ccc } .save { min-width: 160px; color: #fff; background: #0067c0; border-color: #0067c0 }
#said { margin: 0 auto 8px; width: fit-content; max-height: 30vh; overflow: auto; padding: 8px 16px; background: #fff3c4; border-left: 4px solid #b56a00; text-align: left; white-space: pre-line }
#said:empty { display: none }
@media (min-width: 601px) { .rfbands { zoom: 1.3 } }
</style><main><h1>Sales</h1>
<form onsubmit="return !htmlrf.HasChanges() || confirm('What is not saved will be dropped. Go on?')">
<label>From <input type=date name=first value="%s"></label> <label>To <input type=date name=last value="%s"></label> <button>Show</button></form>
%s</main><footer><p id=said role=alert>%s</p><button class=save onclick="htmlrf.Update()">Save</button></footer>
<script>
for (const type of ["pageshow", "input", "change"]) // "Saved." is not said of what is typed after it
    addEventListener(type, () => setTimeout(() => said.textContent == "Saved." && htmlrf.HasChanges() && said.replaceChildren()));
</script>"""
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
        return PAGE % (*arguments, report.Describe("rowframe.data.html"), escape(said))
