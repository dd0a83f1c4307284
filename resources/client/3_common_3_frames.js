
// How a page looks where its report leaves that open: frames of fields, and its way onto a telephone.
Object.assign(RF_Page, {
    // Who looks at a page sees where something may be typed, also where the report draws nothing around it: in a frame, and among
    // the lines of a table on a tint. In a grid all cells have their lines.
    frameFields() {
        this.frames = this.frames || document.head.appendChild(document.createElement("style"));
        this.frames.textContent = "";
        var bare = ["none"], atEdge = ["none"], tinted = ["none"], sunken = ["none"], isText = ":is(input:not([type=radio],[type=checkbox],[type=button]),textarea,select)";
        for (var rf of this.reports.values())
            for (var gob of rf.processing == 1 ? [] : Object.values(rf.gobs)) {
                var fields = rf.marksOf(gob) + isText + ":enabled:not([readonly])", field = gob.column && document.querySelector(fields);
                var look = field && getComputedStyle(field), band = field && this.bandOf(field);
                if (look && look.borderStyle == "inset")
                    sunken.push(fields);
                if (!look || look.borderStyle != "none")
                    continue;
                if (band.matches(".rfrows tr") && look.backgroundColor == "rgba(0, 0, 0, 0)") {
                    tinted.push(fields);
                    continue;
                }
                bare.push(fields);
                if (field.getBoundingClientRect().right > band.getBoundingClientRect().right - 2)
                    atEdge.push(fields); // of the band, which cuts the right side off
            }
        this.frames.textContent = "@media screen{:is(" + sunken + "){border:1px inset $#ccd;padding:1px}:is(" + tinted + "):not(:focus){background-color:$#8891}" +
            ":is(" + tinted + "):not(:focus):hover{background-color:$#8893}" +
            ":is(" + bare + "):not(:focus){--frame:$#bbb;outline:1px solid var(--frame);outline-offset:1px}" +
            ":is(" + bare + "):not(:focus):hover{--frame:$#555}:is(" + atEdge + "):not(:focus){box-shadow:inset -1px 0 var(--frame)}}" +
            Array.from(document.querySelectorAll(".rfbands"), bands => this.rulesForPhone(bands, isText)).join("");
    },
    bandOf(element) { return element.closest("[bandid]:not([gobname])") || element.parentElement; },
    // A form ends with the screen of a telephone, and so do its fields. Of a band that cannot, such as a row of a table, all stands
    // one below the other there, each value beside its heading.
    rulesForPhone(bands, isText) {
        var start = bands.getBoundingClientRect().left, own = "$#" + CSS.escape(bands.id) + " ", edge = 16, widest = 0, fields = "", flows = "", without = "", kinds = new Map();
        var onScreens = width => "}@media screen and (max-width:" + Math.min(Math.ceil(width), 600) + "px){";
        var headings = Array.from(bands.querySelectorAll("th"), each => each.textContent.trim().replace(/\s+/g, " "));
        var hasTitle = Array.from(bands.querySelectorAll("[data-flat]:not(tr)")).some(layer => layer.textContent.trim()); // over the others
        for (var band of bands.querySelectorAll("[bandid]:not([gobname],[data-flat])"))
            kinds.has(band.getAttribute("bandid")) || kinds.set(band.getAttribute("bandid"), band);
        for (var [kind, band] of kinds) {
            var items = Array.from(band.querySelectorAll(":scope>:not(td,th,hr,div:empty),td>:not(hr)"), item => ({item, box: this.boxOfContent(item)}));
            var reach = 0, marks = own + '[bandid="' + kind + '"]:not([gobname])';
            if (items.length == 0 && !hasTitle) // the line below headings
                without += ',[bandid="' + kind + '"]:not([gobname])';
            for (var {item, box} of items) {
                var left = Math.ceil(box.left - start);
                var isLast = item.matches(isText) && !band.matches("tr") && items.every(other => other.box.left < box.right || other.box.top > box.bottom);
                reach = Math.max(reach, isLast ? left + 120 : box.right - start);
                if (isLast)
                    fields += own + '[gobname="' + CSS.escape(item.getAttribute("gobname")) + '"]{max-width:calc(100vw - ' + (left + 2 * edge) + "px)}";
            }
            widest = Math.max(widest, reach);
            flows += onScreens(reach + 2 * edge) + marks + "{height:auto!important;display:flex;flex-wrap:wrap;align-items:center;gap:6px 12px;padding:8px;" +
                "box-sizing:border-box}" + marks + ">:not(td)," + marks + ">td>*{position:relative!important;inset:auto!important;max-width:100%}" + marks + ">td>*{text-align:left!important}" +
                marks + ">:is(hr,div:empty,td:empty)," + marks + ">td>hr{display:none!important}" + marks + ">td{display:flex;flex:0 0 100%;align-items:center}" +
                marks + ">td:before{flex:0 0 36%;font:600 13px sans-serif;color:$#666}" +
                (kind != 0 ? "" : headings.map((words, i) => marks + ">td:nth-child(" + (i + 1) + "):before{content:" + JSON.stringify(words) + "}").join(""));
        }
        return "@media screen and (max-width:600px){" + own + "{max-width:calc(100vw - " + edge + "px)}" + fields + onScreens(widest + 2 * edge) +
            own + "{width:auto!important;height:auto!important}" + own + "[bandid]:not([gobname],[data-flat]){position:relative!important;top:auto!important;display:block}" +
            own + ":is(thead" + without + "){display:none!important}" + own + "tr{border-bottom:1px solid $#ddd;background-image:none}" + flows + "}";
    },
    // Where a text ends, and not the room that it has.
    boxOfContent(item) {
        var box = item.getBoundingClientRect(), range = document.createRange();
        if (item.matches("input,select,textarea,button,img") || item.querySelector("input,img,svg"))
            return box;
        range.selectNodeContents(item);
        var words = range.getBoundingClientRect();
        return {left: box.left, top: box.top, bottom: box.bottom, right: Math.min(box.right, words.right)};
    }
});
