
// A page is sent, left, and come back to.
Object.assign(HTRF_RowframeClass.prototype, {
    // A second click would insert its new rows again. Who has stopped the browser may send it anew.
    isPosting() {
        var isImpatient = this.bSubmitted && Date.now() - this.submittedAt > 3000;
        return this.bSubmitted && !(isImpatient && confirm("The page has been sent, and there is no answer yet. Send it again?"));
    },
    // The next page stands where this one does, also behind a redirect. A place is a record and a column.
    placeIn(action) {
        var focus = document.activeElement || document.body, isTyping = this.typesOn();
        var focused = focus.getAttribute("rf") == this.name ? RF_Page.rowOf(focus) : -1;
        var row = focused >= 0 ? focused : this.isChosen ? this.currentRow : -1;
        var {scrollLeft, scrollTop} = RF_Page.scroller(this);
        return Object.assign({at: Date.now(), x: scrollLeft, y: scrollTop, rf: this.name, post: this.posts[0], action, rowCount: this.rowCount, answers: this.page, isQuery: this.bQueryMode, isNewRow: /^(Insert|Append)Row/.test(action) && !isTyping,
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
    // Why a row was not saved stands beside it: at its right where each object has its place and there is room, else below.
    tellRefusals() {
        for (var [row, why] of this.refusals || []) {
            var band = this.bandOf(row), look = band && getComputedStyle(band), note = document.createElement("div");
            if (!band)
                continue;
            Object.assign(note, {className: "rfkept rfrefused", textContent: why, id: this.name + "_refused_" + row, onclick: event => event.currentTarget.remove()});
            if (look.display == "table-row") {
                var line = document.createElement("tr"), cell = line.appendChild(document.createElement("td"));
                cell.colSpan = 99;
                cell.append(note);
                band.after(line);
            } else if (look.position == "absolute") { // and cuts off what is larger
                band.offsetParent.append(note);
                var {offsetLeft: left, offsetTop: top, offsetWidth, offsetHeight: height} = band, box = band.getBoundingClientRect();
                var end = Math.max(...Array.from(band.querySelectorAll("[gobname]"), each => each.getBoundingClientRect().right)), width = (end - box.left) * offsetWidth / box.width; // the page may be zoomed
                Object.assign(note.style, {position: "absolute", width: "max-content", maxWidth: "320px", margin: "0", zIndex: 9, left: left + width + 12 + "px", top: top + "px"});
                if (note.getBoundingClientRect().right > document.documentElement.clientWidth)
                    Object.assign(note.style, {left: left + "px", top: top + height + "px"});
            } else {
                band.append(note);
            }
            for (var field of document.querySelectorAll('[rf="' + this.name + '"][rowno="' + row + '"][aria-invalid]'))
                field.setAttribute("aria-describedby", note.id);
        }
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
});
Object.assign(RF_Page, {
    // The search form looks like the table, and what it has found like all there is.
    tellSearch() {
        var rf = Array.from(this.reports.values()).find(each => !each.owner && (each.bQueryMode || each.isSearched));
        if (!rf || this.searchNote)
            return;
        this.searchNote = document.createElement("div");
        this.searchNote.textContent = rf.wordsOfSearch();
        this.searchNote.style = this.noteStyle + "position:static; margin:0 0 8px";
        document.body.prepend(this.searchNote);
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
    // The window, or a part of the page that scrolls the report.
    scroller(rf) {
        var box = document.getElementById(rf.name + "_rowframe") || rf.dataForm;
        while (box && !/auto|scroll/.test(getComputedStyle(box).overflowY))
            box = box.parentElement;
        return box || document.scrollingElement || document.documentElement;
    },
    standAt(place, rf) {
        this.scroller(rf).scrollTo(place.x, place.y);
        if (rf.away)
            return;
        var row = rf.rowAt(place), field = rf.fieldAt(place, row), band = rf.bandOf(row);
        if (field)
            field.focus({preventScroll: true});
        if (this.rowOf(field) >= 0) // a phone may show a part of the window
            field.scrollIntoView({block: "nearest", inline: "nearest"});
        else if (band)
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
