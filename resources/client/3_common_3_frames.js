
// Fields that have no frame of their own.
Object.assign(RF_Page, {
    // Who looks at a page sees where something may be typed, also where the report draws nothing around it: in a frame, and among
    // the lines of a table on a tint, unless others there have frames. In a grid all cells have their lines.
    frameFields() {
        this.frames = this.frames || document.head.appendChild(document.createElement("style"));
        this.frames.textContent = "";
        var bare = ["none"], atEdge = ["none"], airy = ["none"], tinted = ["none"], isText = ":is(input:not([type=radio],[type=checkbox],[type=button]),textarea,select)";
        var isFramed = field => getComputedStyle(field).borderStyle != "none";
        for (var rf of this.reports.values())
            for (var gob of rf.processing == 1 ? [] : Object.values(rf.gobs)) {
                var fields = rf.marksOf(gob) + isText + ":enabled:not([readonly])", field = gob.column && document.querySelector(fields);
                var look = field && getComputedStyle(field), band = field && (field.closest("[bandid]:not([gobname])") || field.parentElement);
                if (!look || isFramed(field))
                    continue;
                if (band.matches(".rfrows tr") && look.backgroundColor == "rgba(0, 0, 0, 0)" && ![...band.querySelectorAll(isText)].some(isFramed)) {
                    tinted.push(fields);
                    continue;
                }
                bare.push(fields);
                if (look.getPropertyValue("--rf-air"))
                    airy.push(fields);
                if (field.getBoundingClientRect().right > band.getBoundingClientRect().right - 2)
                    atEdge.push(fields); // of the band, which cuts the right side off
            }
        this.frames.textContent = "@media screen{:is(" + tinted + "):not(:focus){background-color:$#8891}" +
            ":is(" + tinted + "):not(:focus):hover{background-color:$#8893}" +
            ":is(" + airy + "){padding:var(--rf-air);margin:var(--rf-reach)}" +
            ":is(" + bare + "):not(:focus){--frame:var(--rf-frame);outline:1px solid var(--frame);outline-offset:1px}" +
            ":is(" + bare + "):not(:focus):hover{--frame:var(--rf-accent)}:is(" + atEdge + "):not(:focus){box-shadow:inset -1px 0 var(--frame)}}";
    }
});
