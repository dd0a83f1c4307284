
// While the browser builds a page from XML.
function CV_ShowMask() { document.documentElement.style.cursor = "wait"; }
function CV_HideMask() { document.documentElement.style.cursor = ""; }

// Makes a report's elements from its rows as XML and an XSL style sheet, inside the element with the report's name. Which
// rows are shown, in which order, and which nodes of a tree are open is kept here, and told to the style sheet.
var RF_XSL = "http://www.w3.org/1999/XSL/Transform";
function XMLRF_RendererClass(parentRF, rfName, cssName, maxGroup, bMsxml25, bMozilla) {
    Object.assign(this, {parentRF, rfName, cssName, maxGroup, bMsxml25, bMozilla, rfXML: null, rfXSL: null, rfXSLT: null,
                         rfXSLfile: null, sortKey: null, isDescending: false, expanded: null, selectedNode: null});
    if (!parentRF)
        return;
    var press = parentRF.press, changesOf = parentRF.changesOf;
    parentRF.press = (action, row) => {
        var turns = /^Page/.test(action) && (parentRF.pagingMode == RF_PAGING_XMLCLIENTSIDE ? this.turnPage :
            parentRF.pagingMode == RF_PAGING_CALLBACK && !parentRF.callback ? this.callBack : null);
        return turns ? (turns.call(this, action), 1) : press.call(parentRF, action, row);
    };
    // A row that was made here is inserted by the next post.
    parentRF.changesOf = function (row) {
        var changes = changesOf.call(this, row), start = "(ModifyRow " + row + " " + this.rows[row][0].key + " ";
        return this.rows[row][0].isMade ? "(InsertRow " + row + " " + (changes.slice(start.length) || "())") : changes;
    };
    document.getElementById(rfName).addEventListener("click", event => {
        var band = parentRF.bSelectNodeByMouse && !event.target.hasAttribute("rftree") && event.target.closest("[bandid]:not([gobname])");
        if (band && /^[04]$$/.test(band.getAttribute("bandid")))
            this.selectNode(band.id);
    });
}
Object.assign(XMLRF_RendererClass.prototype, {
    loadDocumentString(text) { return new DOMParser().parseFromString(text, "text/xml"); },
    loadDocument(address) {
        var request = new XMLHttpRequest();
        request.open("GET", address, false);
        request.overrideMimeType("text/xml");
        try {
            request.send();
        } catch (cannotBeReached) {
            return null;
        }
        return request.responseXML;
    },
    loadStylesheet(address) { return this.loadDocument(address); },
    instructions(name) { return Array.from(this.rfXSL.getElementsByTagNameNS(RF_XSL, name)); },
    createXSLT() {
        this.rfXSL = this.rfXSL || this.loadStylesheet(this.rfXSLfile);
        var processor = window.XSLTProcessor && this.rfXSL ? new XSLTProcessor() : null;
        if (processor && this.maxGroup)
            this.letNodesOpen();
        else if (processor)
            this.letRowsMove();
        if (processor)
            processor.importStylesheet(this.rfXSL);
        return processor;
    },
    doTransform() {
        if (!this.expanded)
            this.restoreTreeContext();
        var place = document.getElementById(this.rfName), processor = this.rfXSLT = this.rfXSLT || this.createXSLT(), rf = this.parentRF;
        var fragment = null, focus = place.contains(document.activeElement) && document.activeElement.name;
        if (processor && this.rfXML && this.bands())
            fragment = processor.transformToFragment(this.maxGroup ? this.openBands() : this.rfXML, document);
        for (var option of fragment && rf ? Array.from(fragment.querySelectorAll("option[selected]")).slice(10) : [])
            option.setAttribute("aria-selected", "false");
        place.replaceChildren(fragment || (window.XSLTProcessor ? "The report could not be loaded." :
                                           "This browser cannot show the report: it does not transform XML."));
        if (!fragment || !rf)
            return;
        RF_Page.tellLists();
        // Some browsers have skipped a first line feed.
        for (var area of place.querySelectorAll("textarea[gobname]")) {
            var row = +area.getAttribute("rowno"), gob = rf.gobs[area.getAttribute("gobname")];
            if (gob && /^\n/.test(rf.rows[row]?.[gob.column]))
                rf.showItem(row, gob.column);
        }
        // The XML knows nothing of what was done since.
        rf.rows.forEach((cells, row) => Object.keys(cells[0].changed || {}).forEach(column => rf.showItem(row, +column)));
        for (var column of new Set(rf.rows.flatMap(cells => Object.keys(cells[0].changed || {}))))
            for (var field of rf.computedFrom(+column))
                rf.showValue(field.element, field.gob, field.value, field.exprCtx);
        for (var [row, isSelected] of rf.selections)
            if (rf.bandOf(row))
                rf.bandOf(row).style.backgroundColor = isSelected ? rf.selectedRowColor : rf.rows[row][0].color || "";
        this.selectNode(this.selectedNode);
        rf.moveIndicator();
        if (focus && document.getElementsByName(focus).length)
            document.getElementsByName(focus)[0].focus({preventScroll: true});
    },

    // Sorting and paging. A band's "row" is its number for the server, "at" its place here.
    bands() {
        var bands = Array.from(this.rfXML.documentElement.children);
        if (!this.rfXML.isPlaced)
            bands.forEach(band => band.setAttribute("at", band.getAttribute("row")));
        this.rfXML.isPlaced = true;
        return bands;
    },
    lines() { return this.bands().filter(band => band.tagName == "detail" && band.getAttribute("at") >= 0); },
    letRowsMove() {
        for (var sort of this.instructions("sort")) {
            sort.setAttribute("select", "@at");
            this.pageCall = sort.parentNode;
            this.pageCall.setAttribute("select", this.pageCall.getAttribute("select").replace(/@row/g, "@at"));
        }
    },
    firstRow() { return +/@at >= (\d+)/.exec(this.pageCall.getAttribute("select"))[1]; },
    arrange(lines, first) {
        var last = this.lines().pop(), end = last.nextSibling;
        lines.forEach((line, index) => {
            line.setAttribute("at", first + index * this.parentRF.rowsPerDetail);
            this.rfXML.documentElement.insertBefore(line, end);
        });
        for (var band of this.bands().filter(each => each.tagName == "band_summary"))
            band.setAttribute("at", lines[lines.length - 1].getAttribute("at"));
    },
    sortValue(line, key, type) {
        var rf = this.parentRF, gob = rf.gobs[key.slice(this.cssName.length + 1)], cells = rf.rows[line.getAttribute("row")];
        if (gob && gob.column && cells)
            return type == "number" ? cells[gob.column] ?? -Infinity : RF_PlainText(cells[gob.column]);
        var text = line.getElementsByTagName(key)[0]?.textContent || "";
        if (type != "number")
            return text;
        var size = parseFloat([...text].filter(c => /\d/.test(c) || c == RF_decimalChar).join("").replace(RF_decimalChar, "."));
        return isNaN(size) ? -Infinity : /[-(]/.test(text) ? -size : size;
    },
    sort(key, type) {
        var lines = this.lines();
        if (!lines.length || !this.parentRF.acceptTyped())
            return;
        this.isDescending = this.sortKey == key && !this.isDescending;
        this.sortKey = key;
        var values = new Map(lines.map(line => [line, this.sortValue(line, key, type)])), first = +lines[0].getAttribute("at");
        var compare = type == "number" ? (a, b) => (a > b) - (a < b) : new Intl.Collator().compare;
        this.arrange(lines.sort((a, b) => compare(values.get(a), values.get(b)) * (this.isDescending ? -1 : 1)), first);
        this.doTransform();
    },
    showFrom(place) {
        var rf = this.parentRF;
        var range = "[@at >= " + place + " and @at <= " + (place + rf.pageRows - 1) + "]";
        this.pageCall.setAttribute("select", this.pageCall.getAttribute("select").replace(/\[@at >= .*/, range));
        for (var call of this.instructions("apply-templates").filter(each => /@from/.test(each.getAttribute("select"))))
            call.setAttribute("select", call.getAttribute("select").replace(/@from <= \d+ and @to >= \d+/, "@from <= " + place + " and @to >= " + place));
        this.rfXSLT = null;
        var shown = this.lines().filter(line => line.getAttribute("at") >= place && line.getAttribute("at") < place + rf.pageRows);
        if (shown.length && !shown.some(line => line.getAttribute("row") == rf.currentRow))
            rf.goTo(+shown[0].getAttribute("row"));
        this.doTransform();
    },
    turnPage(action) {
        var rf = this.parentRF, size = rf.pageRows, first = this.firstRow(), step = rf.rowsPerDetail;
        if (!/^Page/.test(action))
            return this.addRow(action);
        var wanted = {PageFirst: 0, PagePrior: first - size, PageNext: first + size, PageLast: Math.ceil(rf.rowCount / step) * step - size}[action];
        this.showFrom(wanted < rf.rowCount ? Math.max(wanted, 0) : first);
    },
    // A copy of the spare row. Without one, or among rows that stand side by side, the server makes it.
    addRow(action) {
        var rf = this.parentRF, step = rf.rowsPerDetail, spare = this.bands().find(band => band.tagName == "detail" && band.getAttribute("at") == -1);
        if (!spare || !rf.newRowText || (step > 1 && (action == "InsertRow" || rf.rowCount % step)))
            return rf.press(action, rf.currentRow);
        var row = rf.rowCount++, lines = this.lines(), line = spare.cloneNode(true);
        var current = action == "InsertRow" ? lines.findIndex(each => each.getAttribute("row") == rf.currentRow) : -1;
        var place = current < 0 ? lines.length : current;
        (rf.rows[row] = (0, eval)(rf.newRowText))[0].isMade = true;
        line.setAttribute("row", row);
        lines.splice(place, 0, line);
        this.arrange(lines, 0);
        rf.goTo(row);
        this.showFrom(Math.max(this.firstRow(), (place + 1) * step - rf.pageRows));
    },
    // Asks the server for the rows of another page alone. When it has more to say, the page is posted as usual.
    async callBack(action) {
        var rf = this.parentRF;
        if (rf.bSubmitted || !rf.submitForm || !rf.acceptTyped() || rf.fire("OnSubmit", action) == 1)
            return;
        rf.bSubmitted = true;
        rf.actionField.value = action;
        rf.contextField.value = rf.GetFullContext().replace(")(xsl ", ")(xml ");
        var request = {method: "POST", body: new URLSearchParams(new FormData(rf.submitForm))};
        var answer = await fetch(rf.submitForm.getAttribute("action"), request).then(each => each.text(), () => "");
        var start = answer.indexOf("<?xml "), end = "</" + this.rfName + ">";
        var rows = start >= 0 && this.loadDocumentString(answer.slice(start, answer.lastIndexOf(end) + end.length));
        var script = rows && Array.from(rows.documentElement.childNodes).filter(node => node.nodeType == Node.CDATA_SECTION_NODE);
        rf.bSubmitted = false;
        if (!script || !script.length)
            return rf.post(action);
        rf.rows.length = 0;
        rf.selections.clear();
        (0, eval)(script.map(node => node.data).join(""));
        this.rfXML = rows;
        this.sortKey = null;
        this.restoreTreeContext();
        this.renderTreeView();
    },

    // The nodes of a tree that are open, and the selected one, travel in the context. Without one all are open.
    restoreTreeContext() {
        var nodes = /^\([^)]*\)\(xsl \d+ \d+ \(tree([ \d]*)\)(?:\(SelectNode (\w+)\))?/.exec(this.parentRF ? this.parentRF.context : "");
        this.expanded = new Set(nodes && nodes[1].match(/\d+/g));
        this.expandsAll = !nodes;
        this.selectedNode = nodes && nodes[2];
    },
    // The style sheet gives a node the icons of a closed one.
    letNodesOpen() {
        for (var call of this.instructions("call-template").filter(each => /^plus\d/.test(each.getAttribute("name")))) {
            var opened = call.cloneNode(), name = call.getAttribute("name").replace("plus", "minu");
            opened.setAttribute("name", name);
            for (var [each, test] of [[call, "not(@open)"], [opened, "@open"]]) {
                var condition = this.rfXSL.createElementNS(RF_XSL, "xsl:if");
                condition.setAttribute("test", test);
                call.parentNode.insertBefore(condition, call.nextSibling);
                condition.appendChild(each);
                call = condition;
            }
        }
    },
    // The bands that are seen, one behind the other: the style sheet passes over those inside another.
    openBands() {
        var page = document.implementation.createDocument(null, this.rfXML.documentElement.tagName), isBand = each => /^(band_.*|detail)$$/.test(each.tagName);
        var add = bands => bands.forEach(band => {
            var copy = page.documentElement.appendChild(page.importNode(band, false)), inner = Array.from(band.children);
            inner.filter(each => !isBand(each)).forEach(each => copy.appendChild(page.importNode(each, true)));
            if (!inner.some(isBand))
                return;
            copy.setAttribute("node", band.getAttribute("node") || band.tagName.slice(5));
            if (!this.expandsAll && !this.expanded.has(copy.getAttribute("node")))
                return;
            copy.setAttribute("open", "true");
            add(inner.filter(isBand));
        });
        add(Array.from(this.rfXML.documentElement.children));
        return page;
    },
    setExpanded(node, isExpanded) {
        if (!this.parentRF.acceptTyped())
            return;
        this.expanded[isExpanded ? "add" : "delete"](node);
        this.renderTreeView();
    },
    selectNode(id) {
        for (var [each, color] of [[this.selectedNode, ""], [id, this.parentRF.selectedRowColor]])
            if (each && document.getElementById(each))
                document.getElementById(each).style.backgroundColor = color;
        this.selectedNode = id;
    },
    renderTreeView() { this.doTransform(); },
    withState(context) {
        var state = "(tree " + Array.from(this.expanded).join(" ") + ")" + (this.selectedNode ? "(SelectNode " + this.selectedNode + ")" : "");
        return context.replace(/^(\([^)]*\)\(xsl \d+ \d+ )\(tree[ \d]*\)(\(SelectNode \w+\))?/, (all, head) => head + state);
    }
});
#es

#s RF_ShowCodeTableDisplayValue
function RF_ShowCodeTableDisplayValue(codes, value) { return RF_WordOf(codes, value) || RF_PlainText(value); }
#es

#s RF_Between
function RF_Between(value, low, high) { return value >= low && value <= high; }
#es

#s RF_BetweenByFunc
function RF_BetweenByFunc(value, low, high, compare) { return compare(value, low) >= 0 && compare(value, high) <= 0; }
#es

#s RF_In
function RF_In(value, ...list) { return list.includes(value); }
#es

#s RF_InByFunc
function RF_InByFunc(value, compare, ...list) { return list.some(each => each != null && compare(value, each) == 0); }
#es
