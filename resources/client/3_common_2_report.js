
// The report in a page. Rows count from 0 here, as in the marks; what pages call themselves counts from 1.
function HTRF_RowframeClass(name) {
    Object.assign(this, {
        name: name, rows: [], cols: [], gobs: Object.create(null), layerForms: [], peers: [this],
        firstRow: 0, lastRow: -1, currentRow: -1, currentColumn: -1, selections: new Map(),
        typed: null, // the field whose text is not accepted yet
        context: "", newSort: null, bSubmitted: false, isChanged: false,
        posts: [], // from this page, the last one first: {name, sent}
        saved: [], // names of posts
        away: null, // what was typed into rows that stand on other pages now
        toldRow: -1, // that a screen reader has heard of
        xmlRenderer: null
    });
    RF_Page.add(this);
}
HTRF_RowframeClass.isNav4 = false;

Object.assign(HTRF_RowframeClass.prototype, {
    // Setting up
    assignForm(name) {
        this.submitForm = document.forms[name + "_submitForm"];
        this.contextField = this.submitForm && this.submitForm.querySelector('[name="' + name + '_context"]');
        this.actionField = this.submitForm && this.submitForm.querySelector('[name="' + name + '_action"]');
    },
    complete(firstRow, endRow, formName) {
        this.firstRow = firstRow;
        this.lastRow = endRow - 1;
        this.dataForm = formName && document.getElementsByName(formName)[0];
        if (this.currentRow < firstRow || this.currentRow >= endRow)
            this.currentRow = endRow > firstRow ? firstRow : -1;
        this.moveIndicator();
        if (this.missingColumn)
            this.mark(this.currentRow, this.missingColumn, true);
        for (var box of document.querySelectorAll('[rf="' + this.name + '"][type=checkbox][gobname]'))
            box.indeterminate = this.isUnanswered(box);
        for (var locked of document.querySelectorAll("[type=checkbox][aria-checked=mixed]:disabled"))
            locked.indeterminate = true;
        if (this.bQueryMode)
            this.foldSearch();
        RF_Page.tellLists();
    },
    // A telephone shows what is filled in, and one free line more; of an empty form the first one.
    foldSearch() {
        var last = Math.max(+!!this.bQuerySort, ...this.criteria().map(([row]) => row + 1));
        this.rows.forEach((cells, row) => this.bandOf(row) && this.bandOf(row).toggleAttribute("data-later", row > last));
    },
    isUnanswered(box) {
        var gob = this.gobs[box.getAttribute("gobname")], cells = this.rows[RF_Page.number(box, "rowno")];
        return !!gob && !!cells && cells[gob.column] == null && !box.checked; // nobody has said no
    },
    // Elements that name no report belong to the one whose form or box they stand in.
    hookElementsEvent() {
        this.bHooked = true;
        for (var box of [document.getElementById(this.name + "_rowframe"), ...document.getElementsByName(this.name + "_dataForm")])
            for (var element of box ? Element.prototype.querySelectorAll.call(box, "[rowno]:not([rf])") : [])
                element.setAttribute("rf", this.name);
    },
    setRowInfo(row, key, id, color, isSelected) {
        this.rows[row] = this.rows[row] || HTRF_Row(key, 0);
        Object.assign(this.rows[row][0], {id: id, color: color, isSelected: !!isSelected});
    },
    setOptions(object, options) {
        if (this.gobs[object])
            this.gobs[object].options = options;
    },
    share(master) {
        this.rows = master.rows;
        this.peers = master.peers;
        this.peers.push(this);
    },
    fire(event, ...details) {
        var handler = this.bClientEvents && window[this.name + "_" + event];
        return typeof handler == "function" ? handler(...details) : 0;
    },

    // Showing values
    contextOf(row, text) { return {rf: this, row: row, currentText: text || ""}; },
    marksOf(gob) { return '[rf="' + this.name + '"][gobname="' + CSS.escape(gob.name) + '"]'; },
    elementsOf(gob, row) {
        return document.querySelectorAll(this.marksOf(gob) + (row == null ? "" : '[rowno="' + row + '"]'));
    },
    showValue(element, gob, value, exprCtx) {
        if (element.type == "checkbox") {
            element.checked = RF_IsCodeOf(element.getAttribute("checkvalue"), value);
            element.indeterminate = this.isUnanswered(element);
        }
        else if (element.type == "radio")
            element.checked = RF_IsCodeOf(element.value, value);
        else if (element.tagName == "SELECT")
            RF_Page.choose(element, value, gob.options);
        else if (element.tagName != "IMG" && !element.firstElementChild) {
            var isEdited = element.type == "password" || (element == document.activeElement && !element.readOnly);
            RF_formatColor = null;
            var text = this.bQueryMode ? RF_WordOf(gob.options, value) || value || "" :
                !isEdited && this.isAsServerShowsIt(gob, exprCtx.row) ?
                    "value" in element ? element.defaultValue : element.textContent : gob.textOf(value, exprCtx, isEdited);
            element["value" in element ? "value" : "textContent"] = text;
            if (RF_formatColor != null && !this.bQueryMode)
                element.style.color = RF_formatColor ? "rgb(" + [0, 8, 16].map(at => RF_formatColor >> at & 255) + ")" : gob.color;
        }
    },
    // What nobody has changed keeps a format that only the server can compute.
    isAsServerShowsIt(gob, row) {
        return gob.column > 0 && gob.displayFormat === undefined && !(gob.column in (this.rows[row][0].changed || {}));
    },
    showItem(row, column) {
        for (var gob of this.cols[column] && this.rows[row] ? this.cols[column].objects : [])
            for (var element of this.elementsOf(gob, row))
                this.showValue(element, gob, this.rows[row][column], this.contextOf(row));
    },
    // An item that must not stay empty, but is.
    mark(row, column, isMissing) {
        for (var gob of this.cols[column] ? this.cols[column].objects : [])
            for (var element of this.elementsOf(gob, row)) {
                isMissing ? element.setAttribute("aria-invalid", "true") : element.removeAttribute("aria-invalid");
                element.style.outline = isMissing ? "2px solid red" : "";
            }
    },
    // What only the server can compute is as it was before, until the next page comes.
    showAsBefore(row, column) {
        for (var gob of this.cols[column] && !this.bQueryMode ? this.cols[column].serverComputes : [])
            this.elementsOf(gob, gob.isOfRows ? null : row).forEach(this.markAsBefore);
    },
    markAsBefore(element) {
        if (element.style.opacity)
            return;
        element.style.opacity = 0.5;
        element.append(Object.assign(document.createElement("span"),
            {textContent: " before the change", style: "position:absolute; clip-path:inset(50%)"}));
    },
    // The fields that follow a column, each with its value now. Of the row that changes none shows its old value as if it
    // were that.
    computedFrom(column, changedRow) {
        var fields = [];
        for (var gob of this.cols[column] && !this.bQueryMode ? this.cols[column].computes : [])
            for (var element of this.elementsOf(gob))
                fields.push({rf: this, gob: gob, element: element, exprCtx: this.contextOf(RF_Page.number(element, "rowno"))});
        return fields.filter(function (field) {
            try {
                field.value = field.gob.compute(field.exprCtx);
                return field.element.hasAttribute("iscomp");
            } catch (cannotBeComputedHere) {
                if (field.exprCtx.row == changedRow)
                    this.markAsBefore(field.element);
                return false;
            }
        }, this);
    },
    store(row, column, value) {
        var info = this.rows[row][0], before = new Map();
        for (var field of this.peers.flatMap(peer => peer.computedFrom(column)))
            before.set(field.element, JSON.stringify(field.value));
        info.known = Object.assign({[column]: [RF_PlainText(this.rows[row][column])]}, info.known);
        this.rows[row][column] = value;
        if (info.status % 2 == 0 && !this.bQueryMode)
            this.modifiedCount++;
        info.status |= 1;
        this.mark(row, column, false);
        info.changed = Object.assign(info.changed || {}, {[column]: value == null ? null : RF_PlainText(value)});
        for (var peer of this.peers) {
            peer.showItem(row, column);
            peer.showAsBefore(row, column);
            for (field of peer.computedFrom(column, row))
                if (before.get(field.element) != JSON.stringify(field.value))
                    peer.showValue(field.element, field.gob, field.value, field.exprCtx);
        }
    },

    // Taking values: {value}, or {message}. What a mask leaves out is that of the day picked, or the row's.
    convert(gob, row, text, isCode, picked) {
        var column = this.cols[gob.column], list = gob.codes || gob.options, invalid = this.messages.invalid.replace("%s", () => text);
        var testName = column.test ? column.test.name : "", isText = testName == "RF_IsString", isNumeric = testName.endsWith("Number");
        // "no" is no number: it can only mean "No".
        var isOpenText = isText && !(gob.isListed && !gob.isListed(text, gob.codes));
        var entry = !isCode && list && (list.find(each => each[0] == text) || (!isOpenText && RF_EntryMeant(list, text)));
        var mask = !isCode && !entry && !this.bQueryMode && gob.textMask(this.contextOf(row));
        var plain = entry ? entry[1] : mask ? RF_Mask.strip(mask, text) : text;
        if (plain == null)
            return {message: invalid};
        if (mask)
            plain = plain.trimEnd();
        if (this.bQueryMode) {
            var isSound = !this.bClientValidation || !plain.trim() || isCode || entry || RF_IsCriterion(plain, isNumeric, this.hasCriterionBefore(row, gob.column), this.momentTest(gob, row), gob.scale);
            return isSound ? {value: plain == "null!" && !isCode && !entry ? "" : plain} : {message: this.messages.noCriterion};
        }
        if (!isText)
            plain = RF_PlainSigns(plain);
        if (isNumeric && !isCode && !entry && !gob.bMasked && gob.patternOf(gob.editFormat, this.contextOf(row)).includes("%")) {
            var meant = RF_PercentsMeant(plain, gob.scale);
            if (meant.length > 1)
                return {message: invalid + "\nIt may be " + meant.join(" or ") + "."};
            plain = meant[0];
        }
        var typingMask = !isCode && !entry && gob.bMasked && plain.trim() && plain.toLowerCase() != "null!" &&
            gob.patternOf(gob.typingMask || gob.editFormat, this.contextOf(row));
        var ownFormat = isNumeric && !isCode && !entry && (typingMask || (gob.editFormat && !column.test(plain) && gob.patternOf(gob.editFormat, this.contextOf(row))));
        if (typingMask && /Date|Time/.test(testName))
            plain = RF_DateInput.fromMask(typingMask, plain, picked || this.rows[row][gob.column], column.test);
        else if (ownFormat) { // its letters may stand there or not
            var own = /^(\D*)[^]*?(\D*)$$/.exec(gob.textOf(1, this.contextOf(row), true));
            plain = own[2] && plain.endsWith(own[2]) ? plain.slice(0, -own[2].length) : plain;
            plain = plain.slice(own[1] && plain.startsWith(own[1]) ? own[1].length : 0);
            if (ownFormat.includes("%") && !plain.includes("%"))
                plain += "%";
        }
        var order = !isCode && !entry && /Date/.test(testName) ? gob.dateOrder(this.contextOf(row)) : undefined;
        var isNull = plain.toLowerCase() == "null!" || (isText ? plain == "" && gob.bNilIsNull : plain.trim() == "");
        if (isNumeric && (isCode || entry) && /^-?\d+\.\d+$$/.test(plain))
            plain = plain.replace(".", RF_decimalChar);
        var isMoment = /Date|Time/.test(testName), digitsKept = column.parse && column.parse.name == "RF_IntParse" ? 0 : gob.scale;
        var value = isNull || !column.test ? null : isMoment ? RF_DateInput.typed(plain, column.test, order) :
            column.test(plain, digitsKept) ? column.parse(plain, digitsKept) : null;
        // The limit counts the letters of a text and the bits of a number.
        var isTooLarge = gob.limit > 0 && (isText ? plain.length > gob.limit :
            isNumeric && (value >= Math.pow(2, gob.limit) || value < -Math.pow(2, gob.limit)));
        var isDecimal = gob.scale >= 0 && value != null, isRounded = isDecimal && !isCode && RF_Round(value, gob.scale) != value;
        if (!isNull && (value == null || isTooLarge || isRounded)) {
            var hint = this.hintFor(gob, row, plain, value);
            return {message: (!hint && this.ownMessage(column, row, plain)) || invalid + hint};
        }
        if (this.bClientValidation && (isNull || plain == "") && gob.bRequired)
            return {message: this.ownMessage(column, row, "") || this.messages.required};
        // Rules read whole dates in the usual order, or with the year first, and know nothing of the column's digits.
        var isReadOtherwise = isMoment ? !column.test(plain) || (order && order != RF_shortDateFormat) : isNumeric && !RF_IsNumber(plain);
        var checked = isNull ? null : isReadOtherwise ? RF_PlainText(value) : plain;
        if (this.bClientValidation && !this.isValid(gob, row, checked))
            return {message: this.ownMessage(column, row, plain) || (plain ? invalid : this.messages.required)};
        return {value: isDecimal ? RF_Round(value, gob.scale) : value};
    },
    // What is wrong with it, and how it would pass.
    hintFor(gob, row, text, value) {
        var column = this.cols[gob.column], kind = column.test ? column.test.name : "RF_IsString";
        if (kind == "RF_IsString")
            return value != null ? "\nIt has " + text.length + " letters, and there is room for " + gob.limit + "." : "";
        var isWhole = gob.scale == 0 || column.parse.name == "RF_IntParse";
        var words = gob.codes || [];
        if (words.length > 0)
            return "\nWrite it like " + words[0][0] + (words.length > 1 ? " or " + words[words.length - 1][0] : "") + ".";
        var isNumeric = kind.endsWith("Number"), number = isNumeric ? RF_StripNumber(text) : null;
        var digitsKept = isWhole ? 0 : gob.scale, meanings = isNumeric ? RF_NumbersMeant(text, digitsKept) : [], hidden = "\u066b";
        var typeable = text => text.replace(RF_decimalChar, RF_decimalChar == hidden ? "." : RF_decimalChar);
        var fault = meanings.length > 1 ? "It may be " + meanings.map(each => typeable(each.replace(".", RF_decimalChar))).join(" or ") + ". " : number == null ? "" : isWhole && number % 1 ? "Only whole numbers fit here. " :
            gob.scale > 0 && value != null ? "It has more than " + gob.scale + " digits behind the decimal sign. " : "That number does not fit here. ";
        var example = isNumeric ? (isWhole ? 12 : 1234.5) : column.parse(kind == "RF_IsTime" ? "13:45" : kind == "RF_IsDate" ? "2026-12-31" : "2026-12-31 13:45");
        return "\n" + fault + "Write it like " + typeable(gob.textOf(example, this.contextOf(row), true)) + ".";
    },
    // Words such as "today" and the beginning of a date, "2020-12", may mean something to the database.
    momentTest(gob, row) {
        var test = this.cols[gob.column].test;
        var order = test && gob.editFormat ? RF_DateInput.orderOf(day => gob.textOf(day, this.contextOf(row), true)) : undefined;
        return test && /Date|Time/.test(test.name) ? text => !/\d/.test(text) || RF_DateInput.typed(text, test, order) || /^\d{4}(-(0?[1-9]|1[0-2]))?$$/.test(text.trim()) : null;
    },
    hasCriterionBefore(row, column) {
        return this.firstRow > 0 || this.rows.some((cells, each) => !(this.bQuerySort && each == 0) &&
            cells.some((text, number) => number > 0 && text && (each < row || (each == row && number < column))));
    },
    isValid(gob, row, text) {
        var rule = this.cols[gob.column].validate;
        if (text != null && gob.isListed && !gob.isListed(text, gob.codes))
            return false;
        try {
            return !rule || rule(this.contextOf(row, text)) === true;
        } catch (rowIsNotOnPage) {
            return true;
        }
    },
    ownMessage(column, row, text) {
        try {
            return column.message && column.message(this.contextOf(row, text));
        } catch (rowIsNotOnPage) {
            return null;
        }
    },
    // False when it is refused: the user has been told, and the text stays in its field.
    accept(element, text, isCode, picked) {
        var row = RF_Page.number(element, "rowno"), gob = this.gobs[element.getAttribute("gobname")];
        if (!gob || !this.rows[row])
            return true;
        var held = this.rows[row][gob.column];
        if (/\r\n/.test(held)) // lines end as they did
            text = text.replace(/\r?\n/g, "\r\n");
        var result = this.convert(gob, row, text, isCode, picked);
        var isSame = (result.value == null) == (held == null) && RF_PlainText(result.value) == RF_PlainText(held);
        var answer = result.message || isSame ? 0 : this.fire("ItemChanged", row + 1, gob.name, text);
        if (result.message || answer == 1) {
            if (!this.fire("ItemError", row + 1, gob.name, text))
                alert(result.message || this.messages.invalid.replace("%s", () => text));
            return false;
        }
        this.typed = null;
        if (isSame || answer == 2)
            this.showItem(row, gob.column);
        else
            this.store(row, gob.column, result.value);
        return true;
    },
    acceptTyped(picked) {
        var element = this.typed;
        if (!element || this.bAccepting)
            return !element;
        this.bAccepting = true; // the message box takes the focus
        try {
            var isAccepted = this.accept(element, element.value, false, picked);
        } finally { // the page's own script may fail
            this.bAccepting = false;
        }
        if (!isAccepted)
            setTimeout(() => {
                element.focus();
                element.select(); // the next text takes its place
            });
        return isAccepted;
    },

    // The current row
    bandOf(row) {
        return document.getElementById(this.name + "_detail_" + row) ||
            document.querySelector('[rf="' + this.name + '"][bandid="0"][rowno="' + row + '"]:not([gobname])');
    },
    goTo(row, column) {
        var isOther = row != this.currentRow;
        if (isOther && this.fire("RowFocusChanging", this.currentRow + 1, row + 1) == 1)
            return false;
        this.isChosen = true;
        this.currentRow = row;
        this.currentColumn = column > 0 ? column : this.currentColumn;
        this.moveIndicator();
        if (isOther)
            this.fire("RowFocusChanged", row + 1);
        return true;
    },
    moveIndicator() {
        var band = this.indicator && this.bandOf(this.currentRow);
        if (!band)
            return;
        var box = band.getBoundingClientRect(), width = box.width, height = box.height;
        var parts = !this.indicator.isFrame ? {wrapper: [this.indicator.x, this.indicator.y, 32, height]} :
            {left: [0, 0, 0, height], top: [0, 0, width, 0], right: [width - 1, 0, 0, height], bottom: [0, height - 1, width, 0]};
        for (var [part, [x, y, w, h]] of Object.entries(parts)) {
            var element = document.getElementById(this.name + "_rowfocusindicator_" + part);
            if (element) {
                Object.assign(element.style, {width: w + "px", height: h + "px", visibility: "visible", zIndex: 1, pointerEvents: "none"});
                RF_Page.place(element, box.left + x, box.top + y);
            }
        }
    },

    // Posting
    changesOf(row) {
        var cells = this.rows[row], info = cells[0], values = Object.assign({}, info.changed);
        // A report that is loaded anew knows no criteria.
        for (var column = 1; this.bQueryMode && column < cells.length; column++)
            if (cells[column])
                values[column] = cells[column];
        var items = Object.entries(values).map(([number, text]) =>
            "(" + number + (text == null ? " 1 )" : " 0 " + RF_ContextText(text) + ")")).join("");
        var isFirst = this.bQueryMode && row == this.firstRow;
        var kind = !this.bQueryMode ? "ModifyRow" : this.bQuerySort && row == 0 ? "QuerySort" : "Query";
        return items || isFirst ? "(" + kind + " " + row + " " + info.key + " (" + items + "))" : "";
    },
    changeGroup(row, action) {
        var entries = this.bQuerySort && this.firstRow > 0 ? "(QuerySort 0 () ())" : "";
        this.rows.forEach((cells, each) => entries += this.changesOf(each));
        for (var [each, isSelected] of this.selections)
            entries += "(SelectRow " + this.rows[each][0].key + " " + each + " " + this.rows[each][0].id + " " + +isSelected + ")";
        var key = !this.bQueryMode && this.rows[row] ? this.rows[row][0].key : "()";
        if (row >= 0)
            entries += "(Row " + row + (key == "()" ? "" : " (" + key + ")") + ")";
        // The next page shows that record, unless somebody sorts from a heading to see what comes first.
        if (this.away) // the last of them is shown
            this.away.items.forEach(each => entries += "(CurrentKey " + each.row + " " + (each.row < this.rowCount ? "()" : each.key) + ")");
        else if (this.currentRow >= 0 && (action != "Sort" || RF_Page.rowOf(document.activeElement) >= 0))
            entries += "(CurrentRow " + this.currentRow + ")" + (this.bQueryMode || !this.rows[this.currentRow] ? "" :
                "(CurrentKey " + this.currentRow + " " + this.rows[this.currentRow][0].key + ")");
        if (this.currentColumn > 0)
            entries += "(CurrentCol " + this.currentColumn + ")";
        if (this.posts.length > 0)
            entries += "(Post '" + this.posts.map(each => each.name).join(" ") + "')";
        return "(" + entries + (this.newSort == null ? "" : "(SortString " + RF_ContextText(this.newSort) + ")") + ")";
    },
    GetFullContext(row, action) {
        return (this.xmlRenderer ? this.xmlRenderer.withState(this.context) : this.context) + this.changeGroup(row == null ? -1 : row, action);
    },
    post(action, row) {
        if (this.owner)
            return this.owner.post(action);
        if (action == "Update" && this.bQueryMode)
            return alert(this.wordsOfSearch()), -1;
        if (this.isPosting() || !this.peers.every(peer => peer.acceptTyped()) ||
            (action == "Retrieve" && this.HasChanges() && !confirm("What is not saved will be dropped. Load the rows anew?")) ||
            (action == "Update" && !this.hasRequiredValues()) || this.fire("OnSubmit", action) == 1)
            return -1;
        for (var other of RF_Page.reports.values()) // whoever presses a button here has left its field
            if (!this.peers.includes(other))
                other.acceptTyped();
        this.namePost();
        var context = this.GetFullContext(row, action);
        this.submittedAt = Date.now();
        this.changedItems().forEach(({row, column, known}) => this.rows[row][0].known[column] = known);
        this.posts[0].sent = this.changedItems().map(each => this.markOf(each));
        if (this.callback) { // it may give a promise; else only a double click is caught
            this.bSubmitted = true;
            this.lastAction = action;
            var [sent] = this.posts, end = () => setTimeout(() => this.bSubmitted = false, 500);
            Promise.resolve(this.callback(action, context)).then(() => (sent.isAnswered = true, end()), end);
        } else if (this.submitForm) {
            this.submit(action, context);
        }
        return this.callback || this.submitForm ? 1 : -1;
    },
    submit(action, context, again) {
        RF_Page.posting = {rf: this, action, context, again, hasBegun: false};
        if (!RF_Page.isAnswer) // an error takes the place of its page: behind the first one nobody could come back to it
            history.pushState(history.state, "");
        this.actionField.value = action;
        this.contextField.value = context;
        this.bSubmitted = true;
        HTMLFormElement.prototype.submit.call(this.submitForm);
    },
    // These work in the browser, or are left to the page's own script.
    press(action, row) {
        if (action == "Print2")
            window.print();
        else if (action && !/^(Cancel|Filter|SaveRowsAs|Preview|Ruler)$$/.test(action))
            return this.post(action, /^(Delete|Insert)Row$$/.test(action) ? row : undefined);
    },
    // The answer to a callback takes the place of the rows.
    replaceRows(markup) {
        var answer = new DOMParser().parseFromString(markup, "text/html"), id = this.name + "_rowframe";
        var place = this.placeIn(this.lastAction), late = this.unsent(), box = document.getElementById(id), isHere = box && box.contains(document.activeElement);
        Object.assign(late, {criteria: [], items: this.posts.length > 0 ? this.typedSince(this.posts[0], late.items) : []});
        this.rows.length = 0;
        this.selections.clear();
        this.typed = null;
        this.bSubmitted = this.isChosen = false;
        if (this.submitForm) // it may stand in what goes
            document.body.append(this.submitForm);
        var scripts = Array.from(answer.scripts);
        for (var part of [id, this.name + "_stylesheet"]) // which may stand in the first
            if (document.getElementById(part) && answer.getElementById(part))
                document.getElementById(part).replaceWith(answer.getElementById(part));
        for (var script of scripts)
            (0, eval)(script.text);
        this.posts = [];
        this.takeUnsent(late);
        if (isHere)
            RF_Page.standAt(place, this);
        if (this.away)
            this.seek(place);
    },

    // For the page's own script
    numberOf(column) {
        return typeof column == "number" ? column : this.cols.findIndex(each => each && each.name == column.toLowerCase());
    },
    RowCount() { return this.rowCount; },
    GetRow() { return this.currentRow + 1; },
    SetRow(row) { return this.rows[row - 1] && this.acceptTyped() && this.goTo(row - 1) ? 1 : -1; },
    GetItem(row, column) { return this.rows[row - 1] ? this.rows[row - 1][this.numberOf(column)] : undefined; },
    SetItem(row, column, value) {
        var number = this.numberOf(column), definition = this.cols[number];
        var fitting = definition && typeof value == "string" && !this.bQueryMode ? definition.parse(value) : value;
        if (!this.bScriptable || this.bReadOnly || !this.rows[row - 1] || !definition || (fitting == null && value != null))
            return -1;
        this.store(row - 1, number, fitting);
        return 1;
    },
    AcceptText() { return this.acceptTyped() ? 1 : -1; },
    IsRowSelected(row) { return !!this.rows[row - 1] && this.rows[row - 1][0].isSelected; },
    SelectRow(row, isSelected) {
        this.rows.forEach((cells, each) => {
            var info = cells[0], band = this.bandOf(each);
            if ((row != 0 && each != row - 1) || info.isSelected == !!isSelected)
                return;
            this.selections.set(each, info.isSelected = !!isSelected);
            if (band)
                band.style.backgroundColor = isSelected ? this.selectedRowColor : info.color || "";
        });
        return row == 0 || this.rows[row - 1] ? 1 : -1;
    },
    SetSort(text) { return this.sortString = this.newSort = text, 1; },
    Sort() { return this.post("Sort"); },
    Retrieve() { return this.post("Retrieve"); },
    Update() { return this.post("Update"); },
    InsertRow(row) { return row > 0 ? this.post("InsertRow", row - 1) : this.post("AppendRow"); },
    DeleteRow(row) { return this.post("DeleteRow", row > 0 ? row - 1 : this.currentRow); },
    ScrollFirstPage() { return this.scroll("PageFirst"); },
    ScrollPriorPage() { return this.scroll("PagePrior"); },
    ScrollNextPage() { return this.scroll("PageNext"); },
    ScrollLastPage() { return this.scroll("PageLast"); },
    scroll(action) { return this.acceptTyped() ? this.press(action) : -1; } // as its button does
});
