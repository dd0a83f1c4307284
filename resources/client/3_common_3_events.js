
// One set of listeners serves all reports of a document, also when the library stands in it more than once.
var RF_Page = window.RF_Page || {
    reports: new Map(),
    popUp: null, // the list or calendar that is open: {field, close}
    posting: null, // the post that is to bring the next page: {rf, action, hasBegun}
    lastField: null, // that had the focus
    telling: 0, // a timer
    status: null, // what stands there is heard
    saying: 0, // a timer
    hasAlt: false, // held with the last key: a button's own key takes the focus along

    add(rf) {
        if (this.reports.size == 0) {
            for (var type of Object.keys(this.on))
                document.addEventListener(type, event => this.dispatch(event));
            document.addEventListener("keydown", event => this.hasAlt = event.altKey, true);
            document.addEventListener("mousedown", () => this.hasAlt = false, true);
            document.addEventListener("scroll", () => this.placePopUp(), true);
            addEventListener("pageshow", event => this.arrive(event.persisted));
            addEventListener("pagehide", () => this.leave());
            document.addEventListener("visibilitychange", () => document.hidden && this.leave()); // a telephone ends hidden pages
            addEventListener("beforeunload", event => this.beforeLeaving(event));
            // Where no digit more has room, nobody takes the rest for the whole number.
            var style = document.head.appendChild(document.createElement("style"));
            style.textContent = "input[gobname]{text-overflow:ellipsis}@media print{.rfkept{display:none}}" +
                ".rfkept{box-sizing:border-box;width:fit-content;max-width:min(640px,100%);margin:8px 0;padding:10px 16px;overflow-wrap:anywhere;" +
                "background:$#fff7e0;color:$#222;border-left:4px solid $#b56a00;border-radius:4px;font:16px/1.5 sans-serif}" +
                ".rfrefused{flex:0 0 100%;white-space:pre-line;cursor:pointer;font-size:14px;padding:6px 12px}.rfkept button{font:inherit;margin:4px 8px 0 0;padding:4px 12px;color:$#222;background:$#fff;border:1px solid $#888;border-radius:4px;cursor:pointer}";
        }
        this.reports.set(rf.name, rf);
    },
    // Of the report's rows, not of its headings and buttons.
    rowOf(element) { return element && element.getAttribute("bandid") == "0" ? this.number(element, "rowno") : -1; },
    number(element, mark) { return element.hasAttribute(mark) ? +element.getAttribute(mark) : -1; },
    isTextField(element) { return element.tagName == "TEXTAREA" || element.type == "text" || element.type == "password"; },
    dispatch(event) {
        var target = event.target instanceof Element ? event.target : document.documentElement;
        if (event.type == "mousedown" && this.popUp && target != this.popUp.field && !target.closest("[rflist],[ddrfid]"))
            this.closePopUp();
        // The words of a box stand behind it.
        var box = event.type == "click" && !target.closest("label,[gobname]") && target.previousElementSibling;
        if (box && box.hasAttribute("gobname") && (box.type == "radio" || box.type == "checkbox"))
            return box.click();
        var element = target.closest("[rf][rowno]"), rf = element && this.reports.get(element.getAttribute("rf"));
        if (rf)
            this.on[event.type].call(this, event, element, rf, rf.gobs[element.getAttribute("gobname")], this.number(element, "rowno"));
    },
    // At a point of the window, whatever box the element stands in.
    place(element, x, y) {
        Object.assign(element.style, {left: "0px", top: "0px"});
        var origin = element.getBoundingClientRect();
        Object.assign(element.style, {left: x - origin.left + "px", top: y - origin.top + "px"});
    },
    openPopUp(field, element) {
        this.closePopUp();
        element.style.display = "block";
        this.popUp = {field: field, element: element};
        this.placePopUp();
    },
    // It goes with its field when the page scrolls.
    placePopUp() {
        var box = this.popUp && this.popUp.field.getBoundingClientRect();
        if (box)
            this.place(this.popUp.element, box.left, box.bottom);
    },
    closePopUp() {
        if (this.popUp)
            this.popUp.element.style.display = "none";
        this.popUp = null;
    },
    // A screen reader that hears of hundreds of lists at once says nothing for half a minute. Those far down a page come
    // without their chosen entry for it, and are told a few at a time, long before anybody reads as far.
    tellLists() {
        var waiting = Array.from(document.querySelectorAll("[rf] > option[aria-selected]"));
        var next = () => {
            waiting.splice(0, 4).forEach(option => option.removeAttribute("aria-selected"));
            this.telling = waiting.length && setTimeout(next, 400);
        };
        clearTimeout(this.telling);
        this.telling = waiting.length && setTimeout(next, 8000);
    },
    choose(list, value, options) {
        var option = Array.from(list.options).find(each => RF_IsCodeOf(each.value, value) || (value == null && each.value == ""));
        var entry = !option && (options || []).find(each => RF_IsCodeOf(each[1], value));
        (option || list.appendChild(new Option(...entry || [RF_PlainText(value), RF_PlainText(value)]))).selected = true;
    },
    // A long list stands in the page once. Its fields hold what is chosen until somebody comes there.
    fillList(list, options) {
        if (!list.hasAttribute("islong") || !options)
            return;
        list.removeAttribute("islong");
        var there = Array.from(list.options);
        var all = options.map(([word, code]) => there.find(each => each.value == code) || new Option(word, code));
        list.replaceChildren(...there.filter(each => !all.includes(each)), ...all);
    },
    // Places of a mask move the caret over what stands between them. Null: anything may be typed.
    typingMask(rf, gob, row) {
        var mask = gob && gob.typingMask && !rf.bQueryMode ? gob.patternOf(gob.typingMask, rf.contextOf(row)) : null;
        if (!mask || gob.maskKind == "1")
            return mask;
        return gob.maskKind >= "3" && gob.maskKind <= "5" && !/mmm|ddd|^[^d]*d[^d]*$$|am\/pm/i.test(mask) ? mask.replace(/[dmyhsf]/gi, "#") : null;
    },

    on: {
        focusin(event, element, rf, gob, row) {
            for (var option of element.options || [])
                option.removeAttribute("aria-selected");
            this.fillList(element, gob && gob.options);
            if (this.popUp && this.popUp.field != element)
                this.closePopUp();
            if (!gob || !gob.column || element != event.target || (rf.typed && rf.typed != element))
                return;
            if (!rf.goTo(row, gob.column))
                return element.blur();
            this.lastField = element;
            rf.tellRow(element);
            element.removeAttribute("maxlength"); // what is too long is refused, not cut
            if (this.isTextField(element) && rf.typed != element && rf.rows[row] && !element.readOnly) {
                rf.showValue(element, gob, rf.rows[row][gob.column], rf.contextOf(row));
                if (element.hasAttribute("autoselect"))
                    element.select();
            }
            rf.fire("ItemFocusChanged", row + 1, gob.name);
        },
        focusout(event, element, rf, gob, row) {
            if (!gob || !gob.column || !this.isTextField(element) || element.readOnly || document.activeElement == element)
                return;
            var next = event.relatedTarget;
            if (this.hasAlt && next && next.hasAttribute("rfaction")) // its own key presses it, which judges the text
                return;
            if (rf.typed == element)
                rf.acceptTyped();
            else
                rf.showItem(row, gob.column);
        },
        beforeinput(event, element, rf, gob, row) {
            if (!event.data || !this.isTextField(element))
                return;
            var mask = this.typingMask(rf, gob, row);
            var text = element.value.slice(0, element.selectionStart) + event.data + element.value.slice(element.selectionEnd);
            // A date may be typed in another order, of which the mask's own signs have broken up the year.
            if (mask && gob.maskKind != "1") {
                var digits = element.value.replace(/\D/g, "");
                if (/^[-\/.]$$/.test(event.data) && digits.length == 4 && !mask.startsWith("####") && element.selectionStart == element.value.length)
                    element.value = digits;
                return;
            }
            var isNumeric = gob && !rf.bQueryMode && (gob.maskKind == "2" || gob.maskKind == "6");
            var isForeign = c => !/[\p{Nd}\s()%+.,'\u2019eE-]/u.test(RF_PlainSigns(c)) && !(RF_decimalChar + RF_thousandsChar + RF_currencySymbol + RF_currencies.join("")).includes(c);
            if (mask ? element.selectionEnd == element.value.length && RF_Mask.strip(mask, text) == null : isNumeric && [...event.data].some(isForeign))
                event.preventDefault();
        },
        input(event, element, rf, gob, row) {
            if (!gob || !gob.column || !this.isTextField(element))
                return;
            // A browser fills in several fields at once, without going there.
            if (rf.typed && rf.typed != element && !rf.acceptTyped())
                return rf.showItem(row, gob.column);
            rf.typed = element;
            if (document.activeElement != element)
                return rf.acceptTyped();
            var caret = element.selectionStart, kind = this.number(element, "casetype"), mask = this.typingMask(rf, gob, row);
            if (event.isComposing)
                return;
            if (kind > 0) {
                element.value = (kind == 1 ? RF_Upper : RF_Lower)(element.value);
                element.setSelectionRange(caret, caret);
            }
            var characters = mask && event.data && caret == element.value.length ? RF_Mask.strip(mask, element.value) : null;
            if (characters)
                element.value = RF_Mask.fill(mask, characters, true);
        },
        change(event, element, rf, gob, row) {
            if (!gob || this.isTextField(element))
                return;
            var code = element.type != "checkbox" ? element.value : element.getAttribute(element.checked ? "checkvalue" : "uncheckvalue");
            if (rf.typed || !rf.accept(element, code, true))
                rf.showItem(row, gob.column);
        },
        keydown(event, element, rf, gob, row) {
            if (event.isComposing || !gob || !gob.column)
                return;
            if (gob.frame && (event.key == "ArrowDown" || event.key == "ArrowUp")) {
                gob.frame.step(element, gob, event.key == "ArrowDown" ? 1 : -1);
                event.preventDefault();
            } else if (event.key == "Escape" && this.popUp) {
                this.closePopUp();
            } else if (event.key == "Escape" && rf.typed == element) {
                rf.typed = null;
                rf.showItem(row, gob.column);
            } else if (event.key == "Enter" && element.tagName == "INPUT") {
                this.closePopUp();
                rf.acceptTyped();
                event.preventDefault();
            }
        },
        // A button takes no focus, so that a text is judged once: when the button is pressed.
        mousedown(event, element, rf) {
            if (element.hasAttribute("rfaction") || element.hasAttribute("ddrfid"))
                event.preventDefault();
            if (event.button == 2 && (rf.bHooked || element.hasAttribute("rfrightbutton")))
                rf.fire("RButtonDown", this.number(element, "rowno") + 1, element.getAttribute("gobname") || "rowframe");
        },
        dblclick(event, element, rf, gob, row) {
            if (rf.bHooked || element.hasAttribute("rfdoubleclick"))
                rf.fire("DoubleClicked", row + 1, element.getAttribute("gobname") || "rowframe");
        },
        click(event, element, rf, gob, row) {
            var name = element.getAttribute("gobname") || "rowframe", isOfRow = this.number(element, "bandid") == 0;
            if (rf.fire("Clicked", isOfRow ? row + 1 : 0, name) == 1 || element.hasAttribute("cvnetreadonly"))
                return event.preventDefault();
            if (isOfRow && !rf.typed)
                rf.goTo(row);
            var field = element.hasAttribute("ddrfid") ? document.getElementById(element.getAttribute("ddrfid")) : element;
            if (element.hasAttribute("rfaction"))
                this.press(event, element, rf, name, isOfRow ? row : rf.currentRow);
            else if (gob && gob.frame && !field.disabled && (field != element || field.readOnly))
                gob.frame.toggle(field, gob);
            else if (element.hasAttribute("iscalendar") && !element.readOnly && !this.popUp)
                RF_Calendar.open(rf, element, gob, row);
            else if (rf.xmlRenderer && element.hasAttribute("rfsort"))
                rf.xmlRenderer.sort(element.getAttribute("rfsort"), element.getAttribute("rfsorttype"));
            else if (rf.xmlRenderer && element.hasAttribute("rftree"))
                rf.xmlRenderer.setExpanded(element.getAttribute("rfnode"), element.getAttribute("rftree") == "expand");
        }
    },
    press(event, button, rf, name, row) {
        var action = button.getAttribute("rfaction");
        event.preventDefault();
        if (this.hasAlt && document.activeElement == button && this.lastField && this.lastField.isConnected)
            this.lastField.focus({preventScroll: true});
        if (!rf.acceptTyped() || rf.fire("ButtonClicking", row + 1, name) == 1)
            return;
        if (action == "DeleteRow" && this.rowOf(button) < 0 && !rf.isChosen && !rf.indicator && rf.lastRow > rf.firstRow)
            return alert("Click into the row that is to be deleted, then press this button again.");
        if (button.hasAttribute("rfclientpaging") && rf.xmlRenderer)
            rf.xmlRenderer.turnPage(action);
        else
            rf.press(action, row);
        rf.fire("ButtonClicked", row + 1, name);
    }
};

// The list that a field drops down. Its rows are those of the field's options, in their order.
function HTRF_DropDownFrame(rf, id, rowsName, rowCount) {
    Object.assign(this, {rf, id, rowsName, rowCount, box: document.getElementById(id + "_ddrf")});
    this.box.style.cursor = "default";
    this.box.addEventListener("mousedown", event => event.preventDefault());
    this.box.addEventListener("click", event => {
        var row = event.target.closest('[id^="' + rowsName + '_detail_"]'), field = RF_Page.popUp.field;
        if (row) {
            RF_Page.closePopUp();
            this.pick(field, rf.gobs[field.getAttribute("gobname")], +row.id.split("_").pop());
        }
    });
}
Object.assign(HTRF_DropDownFrame.prototype, {
    indexOf(field, gob) {
        var value = this.rf.rows[RF_Page.number(field, "rowno")][gob.column];
        return gob.options.findIndex(option => RF_IsCodeOf(option[1], value));
    },
    mark(field, gob) {
        var chosen = this.rowsName + "_detail_" + this.indexOf(field, gob);
        for (var row of this.box.querySelectorAll('[id^="' + this.rowsName + '_detail_"]'))
            row.style.backgroundColor = row.id == chosen ? "$#cce4f7" : "";
    },
    toggle(field, gob) {
        if (RF_Page.popUp && RF_Page.popUp.field == field)
            return RF_Page.closePopUp();
        var made = document.getElementById(this.id + "_ddrf_rows");
        if (made)
            made.replaceChildren(...gob.options.map((option, index) => Object.assign(document.createElement("div"),
                {id: this.rowsName + "_detail_" + index, textContent: option[0] || "\u00a0"})));
        field.focus();
        RF_Page.openPopUp(field, this.box);
        this.mark(field, gob);
    },
    pick(field, gob, index) {
        if (gob.options[index] && (!this.rf.typed || this.rf.typed == field))
            this.rf.accept(field, gob.options[index][1], true);
        this.mark(field, gob);
    },
    step(field, gob, by) { this.pick(field, gob, this.indexOf(field, gob) + by); }
});

// The options of a drop-down report; shared, they follow the rows of another report of the page.
function HTRF_DDRFClass(parent, options, dataColumn, displayColumn, name, column) {
    Object.assign(this, {parent, options, dataColumn, displayColumn, name, column});
}
Object.assign(HTRF_DDRFClass.prototype, {
    share(master) {
        if (master)
            (this.master = master).peers.push({acceptTyped: () => true, computedFrom: () => [], showAsBefore: () => {}, showItem: row => this.follow(row)});
    },
    follow(row) {
        var option = this.options[row], cells = this.master.rows[row], oldCode = option && option[1];
        if (!option)
            return;
        option.splice(0, 2, RF_PlainText(cells[this.displayColumn]), RF_PlainText(cells[this.dataColumn]));
        for (var list of this.parent.elementsOf({name: this.name}))
            for (var each of Array.from(list.options || []).filter(each => each.value == oldCode))
                Object.assign(each, {text: option[0], value: option[1]});
        this.parent.rows.forEach((cells, each) => this.parent.showItem(each, this.column));
    }
});
