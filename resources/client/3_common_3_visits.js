
// A page is sent, left, and come back to.
Object.assign(HTRF_RowframeClass.prototype, {
    // A second click would insert its new rows again. Who has stopped the browser may send it anew.
    isPosting() {
        var isImpatient = this.bSubmitted && Date.now() - this.submittedAt > 3000;
        return this.bSubmitted && !(isImpatient && confirm("The page has been sent, and there is no answer yet. Send it again?"));
    },
    // The next page stands where this one does, also behind a redirect. A place is a record and a column.
    placeIn(action) {
        var focus = document.activeElement || document.body, late = this.typedLate();
        var focused = focus.getAttribute("rf") == this.name ? RF_Page.rowOf(focus) : -1;
        var row = focused >= 0 ? focused : this.isChosen ? this.currentRow : -1;
        return {at: Date.now(), x: scrollX, y: scrollY, rf: this.name, late, page: RF_Page.numberOfPage(), address: location.href,
            action, rowCount: this.rowCount, answers: this.page, isQuery: this.bQueryMode, isNewRow: /^(Insert|Append)Row/.test(action) && !late.typed,
            field: focus.name, object: focus.getAttribute("gobname"), isInRow: focused >= 0, row, key: this.rows[row] ? this.rows[row][0].key : ""};
    },
    // Where the record stands now, or the one that takes its place; -1 when there is none.
    rowAt(place) {
        if (place.isNewRow)
            return this.currentRow;
        if (place.row < 0 || place.isQuery || this.bQueryMode)
            return Math.min(place.row, this.lastRow);
        if (/^Page/.test(place.action))
            return this.firstRow;
        var row = this.placeOf(place.row, place.key, place);
        return row < 0 && place.action == "DeleteRow" && !place.late.typed ? this.currentRow : row;
    },
    canTake(field) { return field.tabIndex >= 0 && !field.readOnly && !field.disabled; },
    // What is missing comes first.
    fieldAt(place, row) {
        var marks = '[rf="' + this.name + '"]', inRow = marks + '[bandid="0"][gobname][rowno="' + row + '"]', isSame = place.object && !place.isNewRow;
        var ways = [marks + "[aria-invalid]"];
        if (place.isInRow || place.isNewRow)
            ways.push(isSame ? inRow + '[gobname="' + CSS.escape(place.object) + '"]' : null, inRow);
        else
            ways.push(place.field ? '[name="' + CSS.escape(place.field) + '"]' : null, isSame ? marks + '[gobname="' + CSS.escape(place.object) + '"]' : null);
        for (var way of ways.filter(Boolean)) {
            var fields = Array.from(document.querySelectorAll(way)).filter(this.canTake);
            if (fields.length > 0)
                return fields.find(each => each.name == fields[0].name && each.checked) || fields[0];
        }
        return null;
    },
    // Whether it was saved is for the host to say.
    tellDone(place, isGone) {
        var more = this.rowCount - place.rowCount, isDone = {AppendRow: more > 0, InsertRow: more > 0, DeleteRow: more < 0, Retrieve: true, Sort: true}[place.action];
        var words = {AppendRow: "New row.", InsertRow: "New row.", DeleteRow: "Row deleted, not saved yet.", Retrieve: "Loaded anew.", Sort: "Sorted."};
        this.toldRow = -1;
        if (isGone)
            return RF_Page.tell("The row in which you were is not here any more.", true);
        this.tellRow(document.activeElement, isDone ? words[place.action] + " " : "");
    },
    tellRow(field, before) {
        var row = field && field.getAttribute("bandid") == "0" ? RF_Page.number(field, "rowno") : -1;
        var isOther = row != this.toldRow && this.rows[row] && this.rowCount > 1 && !this.bQueryMode;
        this.toldRow = row;
        if (before || isOther)
            RF_Page.tell((before || "") + (isOther ? "Row " + (row + 1) + " of " + this.rowCount : ""));
    },
    // Passing by a field is no mistake, but an update would save the gap. A box that was never ticked is none, nor is
    // what an old row has always lacked.
    hasRequiredValues() {
        for (var gob of this.bClientValidation && !this.bQueryMode ? Object.values(this.gobs).filter(each => each.bRequired) : [])
            for (var row in this.rows) {
                var isMissing = this.rows[row][0].status == 3 && this.rows[row][gob.column] == null;
                var field = isMissing && Array.from(this.elementsOf(gob, row)).find(this.canTake);
                if (!field || field.type == "radio" || field.type == "checkbox")
                    continue;
                if (!this.fire("ItemError", +row + 1, gob.name, ""))
                    alert(this.ownMessage(this.cols[gob.column], +row, "") || this.messages.required);
                field.focus();
                return false;
            }
        return true;
    },
    HasChanges() {
        return !this.bQueryMode && (!!this.typed || this.isChanged || this.rows.some(cells => cells[0].status % 2 == 1));
    },

    // What was changed here, for whoever comes back. Objects, which are dates and times, go as texts.
    unsent() {
        var changes = [], typed = this.typed, typedRow = typed ? RF_Page.number(typed, "rowno") : -1;
        this.rows.forEach((cells, row) => Object.entries(cells[0].changed || {}).forEach(
            ([column, text]) => changes.push([row, cells[0].key, +column, ...this.keptValue(cells[column]), text])));
        var typedText = this.rows[typedRow] && [typedRow, this.rows[typedRow][0].key, typed.getAttribute("gobname"), typed.value];
        return {rowCount: this.rowCount, answers: this.page, changes: changes, typed: typedText};
    },
    keptValue(value) {
        var isObject = value != null && typeof value == "object";
        return [isObject ? RF_PlainText(value) : value, isObject];
    },
    // What was typed since the last post, whose answer does not know of it.
    typedLate() {
        var unsent = this.sent && !this.bQueryMode ? this.unsent() : {changes: []}, sent = new Set(this.sent);
        unsent.changes = unsent.changes.filter(each => !sent.has(JSON.stringify(each)));
        return unsent;
    },
    // Rows may have moved. New ones have no key to know them by: where they went, the server tells the page that answers.
    placeOf(row, key, before) {
        var found = this.found && this.answered == before.answers ? this.found.get(row) : null;
        if (found != null)
            return this.rows[found] ? found : -1;
        var same = this.rows.flatMap((cells, each) => cells[0].key == key ? [each] : []);
        if (same.length == 1 && this.rows[same[0]][0].status < 2)
            return same[0];
        return same.includes(row) && before.rowCount == this.rowCount ? row : -1;
    },
    takeUnsent(kept) {
        var dropped = [];
        for (var [formerRow, key, column, value, isObject, text] of kept.changes) {
            var row = this.placeOf(formerRow, key, kept), cells = this.rows[row < 0 ? formerRow : row];
            if (cells && this.keptValue(cells[column])[0] === value)
                continue; // it was saved after all
            if (row >= 0 && this.cols[column])
                this.store(row, column, isObject ? this.cols[column].parse(value) : value, text);
            else
                dropped.push(text);
        }
        var [typedRow, typedKey, name, typedText] = kept.typed || [];
        var field = this.gobs[name] && this.elementsOf(this.gobs[name], this.placeOf(typedRow, typedKey, kept))[0];
        if (field) {
            field.value = typedText;
            this.typed = field;
        } else if (kept.typed) {
            dropped.push(typedText);
        }
        if (dropped.length > 0)
            alert("The row in which you typed this has changed or gone: " + dropped.join(", "));
    }
});
Object.assign(RF_Page, {
    // A browser may have no store for this page.
    keep(name, value) {
        try {
            sessionStorage.setItem("rowframe " + name, JSON.stringify(value));
        } catch (noStore) {}
    },
    takeKept(name) {
        try {
            var kept = JSON.parse(sessionStorage.getItem("rowframe " + name));
            sessionStorage.removeItem("rowframe " + name);
            return kept;
        } catch (noStore) {
            return null;
        }
    },
    // Each page of the browser's history has a number of its own. It gets one when it arrives: once it is left for another
    // site, the browser takes none any more.
    numberOfPage() {
        var state = history.state;
        if (!state || !state.rowframe)
            history.replaceState(Object.assign({}, state, {rowframe: Date.now() + Math.random()}), "");
        return history.state.rowframe;
    },
    isLeaving(rf) { return !rf.owner && rf.HasChanges() && !(this.posting && rf.peers.includes(this.posting.rf)); },
    // A post leaves the page, too. Whoever leaves after that has stopped it, or does not wait for its answer.
    beforeLeaving(event) {
        if (this.posting && this.posting.hasBegun)
            this.posting = null;
        else if (this.posting)
            this.posting.hasBegun = true;
        if (Array.from(this.reports.values()).some(rf => this.isLeaving(rf)))
            event.preventDefault();
    },
    leave() {
        if (this.posting)
            this.keep("place", this.posting.rf.placeIn(this.posting.action));
        var unsent = {}; // with what is being posted, which may reach nobody
        for (var rf of this.reports.values())
            if (!rf.owner && rf.HasChanges())
                unsent[rf.name] = rf.unsent();
        if (Object.keys(unsent).length > 0)
            this.keep(this.numberOfPage(), unsent);
    },
    // Browsers fill in again what fields held, and tell no script of it. What counts are the values of the rows.
    arrive(isAsItWas) {
        var way = isAsItWas ? "" : (performance.getEntriesByType("navigation")[0] || {}).type;
        var unsent = this.takeKept(this.numberOfPage()), place = this.takeKept("place");
        // Only an answer takes the place. Who comes back and finds it has seen an error instead, perhaps where the page was.
        var posted = place && this.takeKept(place.page);
        if (way != "back_forward")
            unsent = null;
        else if (posted && place.address == location.href)
            unsent = posted;
        if (unsent && place)
            place.late = {changes: []}; // is among them
        this.posting = null;
        for (var rf of this.reports.values()) {
            rf.bSubmitted = false;
            if (unsent && unsent[rf.name])
                rf.takeUnsent(unsent[rf.name]);
        }
        for (var field of way == "back_forward" || way == "reload" ? document.querySelectorAll("[rf][rowno][gobname]") : [])
            this.showHeld(field);
        if (place && Date.now() - place.at < 60000 && this.reports.has(place.rf))
            this.standAt(place, this.reports.get(place.rf));
    },
    showHeld(field) {
        var rf = this.reports.get(field.getAttribute("rf")), gob = rf && rf.gobs[field.getAttribute("gobname")], row = this.number(field, "rowno");
        var isOther = field.tagName == "SELECT" ? Array.from(field.options).some(each => each.selected != each.defaultSelected) :
            field.type == "checkbox" || field.type == "radio" ? field.checked != field.defaultChecked : field.value !== field.defaultValue;
        if (gob && gob.column && rf.rows[row] && field != rf.typed && isOther)
            rf.showValue(field, gob, rf.rows[row][gob.column], rf.contextOf(row));
    },
    standAt(place, rf) {
        rf.takeUnsent(place.late);
        scrollTo(place.x, place.y);
        var row = rf.rowAt(place), field = rf.fieldAt(place, row), band = rf.bandOf(row), box = band && band.getBoundingClientRect();
        if (field)
            field.focus({preventScroll: true});
        if (this.rowOf(field) >= 0) // a phone may show a part of the window
            field.scrollIntoView({block: "nearest", inline: "nearest"});
        else if (box && (box.top < 0 || box.bottom > innerHeight))
            band.scrollIntoView({block: "nearest"});
        rf.isChosen = rf.isChosen || (row >= 0 && /^(Update|Retrieve|Sort)$$/.test(place.action));
        rf.tellDone(place, place.row >= 0 && row < 0);
    },
    // A screen reader says it when it has said the rest. It must know the place before something new stands there. Others
    // read what they would not see for themselves.
    tell(text, isForAll) {
        var hidden = "position:absolute; clip-path:inset(50%)";
        var shown = "position:fixed; z-index:32767; left:50%; bottom:24px; transform:translateX(-50%); padding:8px 16px; " +
            "background:$#333; color:$#fff; font:16px sans-serif; border-radius:4px";
        if (!this.status)
            document.body.append(this.status = document.createElement("div"));
        this.status.style = hidden;
        this.status.setAttribute("role", "status");
        clearTimeout(this.saying);
        this.saying = setTimeout(() => Object.assign(this.status, {textContent: text, style: isForAll ? shown : hidden}), 300);
    }
});
