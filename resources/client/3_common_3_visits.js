
// A page is sent, left, and come back to.
Object.assign(HTRF_RowframeClass.prototype, {
    // A second click would insert its new rows again. Who has stopped the browser may send it anew.
    isPosting() {
        var isImpatient = this.bSubmitted && Date.now() - this.submittedAt > 3000;
        return this.bSubmitted && !(isImpatient && confirm("The page has been sent, and there is no answer yet. Send it again?"));
    },
    // The next page stands where this one does, also behind a redirect. A place is a record and a column.
    placeIn(action) {
        var focus = document.activeElement || document.body, late = Object.assign(this.typedLate(), {isSought: action == ""});
        var isTyping = late.items.some(each => each.object);
        var focused = focus.getAttribute("rf") == this.name ? RF_Page.rowOf(focus) : -1;
        var row = focused >= 0 ? focused : this.isChosen ? this.currentRow : -1;
        return Object.assign({at: Date.now(), x: scrollX, y: scrollY, rf: this.name, late, page: RF_Page.numberOfPage(),
            addresses: [RF_Page.address(), this.submitForm ? RF_Page.address(this.submitForm.getAttribute("action")) : ""], action, rowCount: this.rowCount, answers: this.page, isQuery: this.bQueryMode, isNewRow: /^(Insert|Append)Row/.test(action) && !isTyping,
            field: focus.name, object: focus.getAttribute("gobname"), isInRow: focused >= 0, isTyping, row, key: this.rows[row] ? this.rows[row][0].key : ""},
            this.away && this.away.place);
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
        return row < 0 && place.action == "DeleteRow" && !place.isTyping ? this.currentRow : row;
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
    tellDone(place, row) {
        var isGone = place.row >= 0 && row < 0 && !(this.foundAt(place.row, place) >= 0); // or it is on another page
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
    wordsOfSearch() {
        return this.bQueryMode ? "Search: type what to look for. Nothing is saved here." : "Search: " + this.rowCount + " found.";
    },
    HasChanges() {
        return !this.bQueryMode && (!!this.typed || !!this.away || this.isChanged || this.rows.some(cells => cells[0].status % 2 == 1));
    },

    // What was changed here, for whoever comes back. Objects, which are dates and times, go as texts. The last one may be a
    // text that is not accepted yet: that of an `object`.
    unsent() {
        var items = this.bQueryMode ? [] : [...(this.away ? this.away.items : []), ...this.changedItems()];
        var field = this.bQueryMode ? null : this.typed, row = field ? RF_Page.number(field, "rowno") : -1, object = field && field.getAttribute("gobname");
        if (this.rows[row])
            items.push(this.itemAt(row, this.gobs[object].column, {object, text: field.value}));
        return {rowCount: this.rowCount, answers: this.page, items, criteria: this.criteria()};
    },
    // What somebody looks for, as [row, column, text].
    criteria() {
        var typed = this.typed ? [[RF_Page.number(this.typed, "rowno"), this.gobs[this.typed.getAttribute("gobname")].column, this.typed.value]] : [];
        var held = this.bQueryMode ? this.rows.flatMap((cells, row) => cells.slice(1).map((text, column) => [row, column + 1, text])) : [];
        return this.bQueryMode ? [...held.filter(each => each[2]), ...typed] : [];
    },
    changedItems() {
        return this.rows.flatMap((cells, row) => Object.entries(cells[0].changed || {}).map(([column, text]) => {
            var [value, isObject] = this.keptValue(cells[column]);
            return this.itemAt(row, +column, {value, isObject, text});
        }));
    },
    // `known` is what the page has shown there, and sent. When the next one has something else, somebody else saved that.
    itemAt(row, column, more) {
        var cells = this.rows[row], known = (cells[0].known || {})[column] || [];
        return {row, key: cells[0].key, column, known: [...known, RF_PlainText(cells[column])], ...more};
    },
    keptValue(value) {
        var isObject = value != null && typeof value == "object";
        return [isObject ? RF_PlainText(value) : value, isObject];
    },
    // What earlier posts brought, and nobody has saved yet.
    hasHistory() { return /\((Insert|Modify|Delete)Row/.test(this.context); },
    // What was typed since the last post, whose answer does not know of it.
    typedLate() {
        var unsent = this.sent && !this.bQueryMode ? this.unsent() : {items: []}, sent = new Set(this.sent);
        unsent.items = unsent.items.filter(each => !sent.has(JSON.stringify(each)));
        return unsent;
    },
    // Rows may have moved. New ones have no key to know them by: where they went, the server tells the page that answers.
    foundAt(row, before) { return this.found && this.answered == before.answers ? this.found.get(row) : undefined; },
    placeOf(row, key, before) {
        var found = this.foundAt(row, before);
        if (found != null)
            return this.rows[found] ? found : -1;
        var same = this.rows.flatMap((cells, each) => cells[0].key == key ? [each] : []);
        if (same.length == 1 && this.rows[same[0]][0].status < 2)
            return same[0];
        return same.includes(row) && before.rowCount == this.rowCount ? row : -1;
    },
    // By which the server finds a record that is not on this page: its number here, or one beyond all rows, to go with its
    // key. -1 when it has gone.
    numberAway(item, before) {
        var found = this.foundAt(item.row, before);
        if (found != null)
            return found;
        var hasKey = /^\(\(\d+ 0 /.test(item.key) && !this.rows.some(cells => cells[0].key == item.key);
        return hasKey && !before.isSought && this.lastRow - this.firstRow + 1 < this.rowCount ? this.rowCount + item.row : -1;
    },
    takeUnsent(kept) {
        if (!this.bQueryMode && (kept.criteria || []).length > 0) // a host that was started anew shows its rows
            RF_Page.keep("search", {items: [], criteria: kept.criteria});
        for (var [sought, number, text] of this.bQueryMode ? kept.criteria || [] : [])
            if (this.rows[sought] && this.cols[number])
                this.store(sought, number, text);
        var dropped = [], away = [];
        for (var item of kept.items) {
            var row = this.placeOf(item.row, item.key, kept), number = row < 0 ? this.numberAway(item, kept) : -1;
            var cells = this.rows[row < 0 ? item.row : row], column = this.cols[item.column];
            var field = row >= 0 && item.object && this.gobs[item.object] ? this.elementsOf(this.gobs[item.object], row)[0] : null;
            if (number >= 0)
                away.push(Object.assign(item, {row: number}));
            else if (!item.object && cells && this.keptValue(cells[item.column])[0] === item.value)
                continue; // it was saved after all
            else if (row < 0 || !column || (item.object && !field) || !item.known.includes(RF_PlainText(cells[item.column])))
                dropped.push(item.text);
            else if (field)
                (this.typed = field).value = item.text;
            else
                this.store(row, item.column, item.isObject ? column.parse(item.value) : item.value, item.text);
        }
        if (kept.isSought && away.length == kept.items.length) // the host shows them to nobody
            dropped.push(...away.splice(0).map(each => each.text));
        this.away = away.length > 0 ? {items: away, place: null} : null;
        if (dropped.length > 0)
            alert("The row in which you typed this has changed or gone: " + dropped.join(", "));
    },
    // What was typed into a row that stands on another page now is taken there: that page is asked for, a post without an
    // action. Whoever types on until it comes does so in a field that nobody sees.
    seek(place) {
        var {items} = this.away, typed = items.find(each => each.object), worked = items.find(each => place.isInRow && each.key == place.key);
        var last = typed || worked || items[items.length - 1];
        this.away.items = [...items.filter(each => each != last), last];
        this.away.place = {row: last.row, object: last == worked ? place.object : last.object || this.cols[last.column].objects[0].name, isInRow: true};
        if (typed) {
            var field = document.createElement("textarea");
            field.style = "position:fixed; top:0; clip-path:inset(50%)";
            field.value = typed.text;
            field.oninput = () => typed.text = field.value;
            document.body.append(field);
            field.focus({preventScroll: true});
        }
        this.post("");
    }
});
Object.assign(RF_Page, {
    // A browser may have no store for this page, or no room there.
    keep(name, value) {
        try {
            sessionStorage.setItem("rowframe " + name, JSON.stringify(value));
            return true;
        } catch (noStore) {
            return false;
        }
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
    address(way = "") {
        var {pathname, search} = new URL(way, location);
        return pathname + search;
    },
    // What stands in other reports waits in the browser while one is sent.
    isLeaving(rf) {
        var waits = this.posting && (rf.peers.includes(this.posting.rf) || this.keep("room", ""));
        return !rf.owner && rf.HasChanges() && !waits;
    },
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
        var {rf: sender, action, context, again} = this.posting || {}, unsent = again ? again.unsent : {};
        for (var rf of again ? [] : this.reports.values()) // with what is being posted, which may reach nobody
            if (!rf.owner && (rf.HasChanges() || rf.hasHistory() || rf.criteria().length > 0))
                unsent[rf.name] = Object.assign(rf.unsent(), {context: !rf.hasHistory() ? null : rf == sender ? context : rf.GetFullContext()});
        if (sender)
            this.keep("place", again ? again.place : sender.placeIn(action));
        if (Object.keys(unsent).length == 0)
            this.takeKept(this.numberOfPage()); // from when the page was hidden
        else if (!this.keep(this.numberOfPage(), unsent)) {
            Object.values(unsent).forEach(each => each.context = null);
            this.keep(this.numberOfPage(), unsent);
        }
    },
    // Browsers fill in again what fields held, and tell no script of it. What counts are the values of the rows.
    arrive(isAsItWas) {
        var way = isAsItWas ? "" : (performance.getEntriesByType("navigation")[0] || {}).type, page = this.numberOfPage();
        var unsent = this.takeKept(page), place = this.takeKept("place"), sender = place && this.reports.get(place.rf);
        // Behind a login or an error stands a page that knows nothing of the post: the one that was left, or where that posts
        // to. The report tells which one it has answered.
        var isAnswered = !!sender && sender.answered == place.answers, isLost = !!sender && !isAnswered && place.addresses.includes(this.address());
        this.isAnswer = way == "navigate" && isAnswered;
        if (place && !isAnswered && !isLost) { // its own page may still come
            this.keep("place", place);
            place = null;
        }
        var posted = place && (place.page == page ? unsent : this.takeKept(place.page));
        if (isAsItWas)
            unsent = null;
        else if (isLost)
            unsent = posted;
        else if (isAnswered) // for that report alone
            unsent = Object.fromEntries(Object.entries(posted || {}).filter(([name]) => !sender.peers.includes(this.reports.get(name))));
        if (isLost)
            Object.assign(place, {action: "", isNewRow: false, late: {items: []}}); // is among them
        this.posting = null;
        for (var rf of this.reports.values()) {
            var kept = (unsent && unsent[rf.name]) || (rf.bQueryMode && this.takeKept("search"));
            rf.bSubmitted = false;
            if (kept && kept.context && !rf.hasHistory() && this.bringAgain(rf, kept, unsent, place))
                return;
            if (kept)
                rf.takeUnsent(kept);
        }
        for (var field of way == "back_forward" || way == "reload" ? document.querySelectorAll("[rf][rowno][gobname]") : [])
            this.showHeld(field);
        if (place && place.late.items.length > 0)
            sender.takeUnsent(place.late);
        if (place && Date.now() - place.at < 60000)
            this.standAt(place, sender);
        for (var rf of this.reports.values())
            if (rf.typed) // is judged once somebody leaves the field, and until then no other takes anything
                rf.typed.focus({preventScroll: true});
        if (place && (isLost || place.tries) && sender.HasChanges())
            this.tell("What you typed is still here. It is not saved yet.", true);
        this.tellSearch();
        this.frameFields();
        var seeking = Array.from(this.reports.values()).find(rf => rf.away);
        if (seeking)
            seeking.seek(place || {});
    },
    // A host that was started anew has lost what earlier posts brought. All of it goes there again, without an action. False
    // when that has helped nothing before.
    bringAgain(rf, kept, unsent, lost) {
        var place = Object.assign(rf.placeIn(""), lost, {at: Date.now(), rf: rf.name, page: this.numberOfPage(), answers: kept.answers,
            late: Object.assign({}, kept, {context: null})});
        place.tries = (place.tries || 0) + 1;
        return place.tries <= 3 && (rf.submit("", kept.context, {place, unsent}), true);
    },
    // The search form looks like the table, and what it has found like all there is.
    tellSearch() {
        var rf = Array.from(this.reports.values()).find(each => !each.owner && (each.bQueryMode || each.isSearched));
        if (!rf || this.searchNote)
            return;
        this.searchNote = document.createElement("div");
        this.searchNote.textContent = rf.wordsOfSearch();
        this.searchNote.style = this.noteStyle + (innerWidth > 600 ? "right:24px" : "position:static; margin:0 0 8px");
        innerWidth > 600 ? document.body.append(this.searchNote) : document.body.prepend(this.searchNote);
        document.title = rf.wordsOfSearch() + " " + document.title;
        addEventListener("beforeprint", () => this.searchNote.hidden = true);
        addEventListener("afterprint", () => this.searchNote.hidden = false);
    },
    showHeld(field) {
        var rf = this.reports.get(field.getAttribute("rf")), gob = rf && rf.gobs[field.getAttribute("gobname")], row = this.number(field, "rowno");
        var isOther = field.tagName == "SELECT" ? Array.from(field.options).some(each => each.selected != each.defaultSelected) :
            field.type == "checkbox" || field.type == "radio" ? field.checked != field.defaultChecked : field.value !== field.defaultValue;
        if (gob && gob.column && rf.rows[row] && field != rf.typed && isOther)
            rf.showValue(field, gob, rf.rows[row][gob.column], rf.contextOf(row));
    },
    standAt(place, rf) {
        scrollTo(place.x, place.y);
        if (rf.away)
            return;
        var row = rf.rowAt(place), field = rf.fieldAt(place, row), band = rf.bandOf(row), box = band && band.getBoundingClientRect();
        if (field)
            field.focus({preventScroll: true});
        if (this.rowOf(field) >= 0) // a phone may show a part of the window
            field.scrollIntoView({block: "nearest", inline: "nearest"});
        else if (box && (box.top < 0 || box.bottom > innerHeight))
            band.scrollIntoView({block: "nearest"});
        rf.isChosen = rf.isChosen || (row >= 0 && /^(Update|Retrieve|Sort)$$/.test(place.action));
        rf.tellDone(place, row);
    },
    // A screen reader says it when it has said the rest. It must know the place before something new stands there. Others
    // read what they would not see for themselves.
    noteStyle: "position:fixed; z-index:32767; bottom:24px; padding:8px 16px; pointer-events:none; " +
        "background:$#333; color:$#fff; font:16px sans-serif; border-radius:4px; width:fit-content; max-width:min(600px, 80vw); ",
    tell(text, isForAll) {
        var hidden = "position:absolute; clip-path:inset(50%)", shown = this.noteStyle + "left:0; right:0; margin:auto";
        if (!this.status)
            document.body.append(this.status = document.createElement("div"));
        this.status.style = hidden;
        this.status.setAttribute("role", "status");
        clearTimeout(this.saying);
        this.saying = setTimeout(() => Object.assign(this.status, {textContent: text, style: isForAll ? shown : hidden}), 300);
        if (isForAll) // whoever goes on has read it
            for (var type of ["pointerdown", "keydown"])
                addEventListener(type, () => this.status.style = hidden, {once: true});
    }
});
