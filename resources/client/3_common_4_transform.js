
// While the browser builds a page from XML.
function CV_ShowMask() { document.documentElement.style.cursor = "wait"; }
function CV_HideMask() { document.documentElement.style.cursor = ""; }

// Makes a report's elements from its rows as XML and an XSL style sheet, inside the element with the report's name.
// The style sheet is told what to show by its parameters firstRow, sortKey, sortType, sortOrder and expanded.
function XMLRF_RendererClass(parentRF, rfName, cssName, maxGroup, bMsxml25, bMozilla) {
    Object.assign(this, {parentRF, rfName, cssName, maxGroup, bMsxml25, bMozilla, rfXML: null, rfXSL: null, rfXSLT: null,
                         rfXSLfile: null, parameters: {}, expanded: new Set()});
}
Object.assign(XMLRF_RendererClass.prototype, {
    loadDocumentString(text) { return new DOMParser().parseFromString(text, "text/xml"); },
    loadDocument(address) {
        var request = new XMLHttpRequest();
        request.open("GET", address, false);
        request.overrideMimeType("text/xml");
        request.send();
        return request.responseXML;
    },
    loadStylesheet(address) { return this.loadDocument(address); },
    createXSLT() {
        this.rfXSL = this.rfXSL || this.loadStylesheet(this.rfXSLfile);
        var processor = window.XSLTProcessor && this.rfXSL ? new XSLTProcessor() : null;
        if (processor)
            processor.importStylesheet(this.rfXSL);
        return processor;
    },
    doTransform() {
        var place = document.getElementById(this.rfName), processor = this.rfXSLT = this.rfXSLT || this.createXSLT();
        for (var [name, value] of processor ? Object.entries(this.parameters) : [])
            processor.setParameter(null, name, value);
        var fragment = processor && this.rfXML && processor.transformToFragment(this.rfXML, document);
        place.replaceChildren(fragment || (window.XSLTProcessor ? "The report could not be loaded." :
                                           "This browser cannot show the report: it does not transform XML."));
        if (fragment && this.parentRF)
            this.parentRF.rows.forEach((cells, row) => Object.keys(cells[0].changed || {}).forEach(column => this.parentRF.showItem(row, +column)));
    },
    sort(key, type) {
        var isTurned = this.parameters.sortKey == key && this.parameters.sortOrder == "ascending";
        Object.assign(this.parameters, {sortKey: key, sortType: type, sortOrder: isTurned ? "descending" : "ascending"});
        this.doTransform();
    },
    turnPage(action) {
        var rf = this.parentRF, size = this.pageSize || rf.lastRow - rf.firstRow + 1, first = this.parameters.firstRow || 0;
        var wanted = {PageFirst: 0, PagePrior: first - size, PageNext: first + size, PageLast: rf.rowCount - size}[action];
        this.parameters.firstRow = wanted < rf.rowCount ? Math.max(wanted, 0) : first;
        this.doTransform();
    },
    // The nodes of a tree that are open travel in the context.
    restoreTreeContext() {
        var nodes = /\(tree([ \d]*)\)/.exec(this.parentRF ? this.parentRF.context : "");
        this.expanded = new Set(nodes ? nodes[1].match(/\d+/g) : []);
    },
    setExpanded(iconId, isExpanded) {
        this.expanded[isExpanded ? "add" : "delete"](/\d*$$/.exec(iconId)[0]);
        this.renderTreeView();
    },
    renderTreeView() {
        this.parameters.expanded = " " + Array.from(this.expanded).join(" ") + " ";
        this.doTransform();
    },
    withState(context) {
        return this.maxGroup <= 0 ? context : context.replace(/^(\([^)]*\)\(x[ms]l -?\d+ -?\d+) ?(\(tree[ \d]*\))?/,
            (all, head) => head + " (tree " + Array.from(this.expanded).join(" ") + ")");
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
