// The client script of rowframe. This text is generated: changes to it will be lost.
var RF_PAGING_POSTBACK = 0, RF_PAGING_CALLBACK = 1, RF_PAGING_XMLCLIENTSIDE = 2;
var RF_formatColor = null; // that the last format named

function RF_Finite(x) { return isFinite(x) ? x : null; }
function RF_Decimal(x) { return Number(x.toPrecision(15)); }
function RF_DecimalSum(a, b) {
    var larger = Math.max(Math.abs(a), Math.abs(b), 1e-80);
    return larger >= 1e15 ? a + b : Number((a + b).toFixed(14 - Math.floor(Math.log10(larger))));
}
function RF_Round(x, digits) {
    var power = Math.pow(10, digits), scaled = Math.abs(x * power);
    if (scaled == Math.floor(scaled))
        return x;
    scaled += 0.5;
    var rounded = Math.floor(scaled + Math.pow(2, Math.floor(Math.log2(scaled)) + 1) * 1e-16) / power;
    return x < 0 ? -rounded : rounded;
}
function RF_Trim(text) { return text.replace(/^ +| +$/g, ""); }
// A text keeps its length in the other case.
function RF_InCase(text, change) {
    return text.replace(/[^]/g, function (c) { return c[change]().length == 1 ? c[change]() : c; });
}
function RF_Upper(text) { return RF_InCase(text, "toUpperCase"); }
function RF_Lower(text) { return RF_InCase(text, "toLowerCase"); }
function RF_Padded(number, digits) { return String(number).padStart(digits, "0"); }
// "7" for the seven of any script: the digits of each stand in a row, from its zero.
function RF_PlainDigit(digit) {
    for (var code = digit.codePointAt(0), zero = code; /\p{Nd}/u.test(String.fromCodePoint(zero - 1));)
        zero--;
    return String((code - zero) % 10);
}

// One blank is as good as another, and so is the keyboard's apostrophe.
function RF_SeparatesThousands(c) {
    return c == RF_thousandsChar || [/\s/, /['\u2019]/].some(function (alike) { return alike.test(c) && alike.test(RF_thousandsChar); });
}

// The number that somebody typed, with "." as its point and nothing around it; null when it is none.
function RF_StripNumber(typed) {
    var text = String(typed).trim();
    function takeAway(sign) {
        var isInFront = sign && text.startsWith(sign), isBehind = sign && !isInFront && text.endsWith(sign);
        text = (isInFront ? text.slice(sign.length) : isBehind ? text.slice(0, -sign.length) : text).trim();
        return isInFront || isBehind;
    }
    var isInParentheses = /^\(.+\)$/.test(text);
    if (isInParentheses)
        text = text.slice(1, -1).trim();
    var isPercent = takeAway("%"), hasSign = takeAway("-");
    takeAway(RF_currencySymbol);
    hasSign = hasSign || takeAway("-");
    if (!hasSign && !isInParentheses)
        text = text.replace(/^\+/, "");
    var plain = text.replace(/[^\deE+-]/g, function (c) {
        var separates = RF_SeparatesThousands(c);
        return c == RF_decimalChar || (c == "." && !separates) ? "." : separates ? "," : "?";
    });
    if ((hasSign && isInParentheses) || !/^((\d+|(?!0,)\d{1,3}(,\d{2,3})*,\d{3})(\.\d*)?|\.\d+)([eE][-+]?\d+)?$/.test(plain))
        return null;
    plain = (hasSign || isInParentheses ? "-" : "") + plain.replace(/,/g, "");
    return !isFinite(plain) ? null : isPercent ? String(RF_Decimal(plain / 100)) : plain;
}
function RF_IsNumber(text) { return RF_StripNumber(text) != null; }
function RF_IsValidDisplayOrDataValue(text, codes) {
    return codes.some(function (code) { return code[0] == text || code[1] == text; });
}

// The sections of a display format, each a list of signs {sign}, texts {text}, names {name} and colours {color}.
function RF_ReadPattern(pattern, mostSections) {
    var colors = {black: 0, blue: 0xFF0000, cyan: 0xFFFF00, green: 0xFF00, gray: 0x808080, magenta: 0xFF00FF, red: 0xFF,
                  white: 0xFFFFFF, yellow: 0xFFFF};
    var sections = [[]];
    for (var item of pattern.match(/\\[^]|"[^"]*"|'[^']*'|\[[^\]]*\]|[^]/g) || []) {
        var inner = item.slice(1, -1), name = inner.toLowerCase(), section = sections[sections.length - 1];
        if (item == ";")
            sections.push([]);
        else if (/^[\\"'[]$/.test(item))
            return null;
        else if (item.length == 1)
            section.push({sign: item});
        else if (item[0] != "[")
            section.push({text: item[0] == "\\" ? item[1] : inner});
        else
            section.push(/^\d{1,9}$/.test(name) ? {color: +name} : colors.hasOwnProperty(name) ? {color: colors[name]} : {name: name});
    }
    return sections.length <= mostSections ? sections : null;
}

// In a mask for texts "#" takes a digit, "a" a letter or digit, "x" anything, "!" and "^" anything in one case.
var RF_Mask = {
    isPlace: function (place) { return "#ax!^".includes(place); },
    takes: function (place, c) { return place == "#" ? /\d/.test(c) : place != "a" || /[\p{L}\d]/u.test(c); },
    // As far as the characters reach, or with blanks for those that lack.
    fill: function (mask, characters, isPartial) {
        var shown = "", next = 0;
        for (var place of mask) {
            if (isPartial && next >= characters.length)
                break;
            var c = RF_Mask.isPlace(place) ? characters[next++] || " " : place;
            shown += place == "!" ? RF_Upper(c) : place == "^" ? RF_Lower(c) : c;
        }
        return shown;
    },
    // The characters alone, whether the mask's own were typed or not; null when one of them has no place.
    strip: function (mask, text) {
        var characters = "", next = 0;
        for (var place of mask) {
            if (!RF_Mask.isPlace(place))
                next += text[next] == place;
            else if (next < text.length && (text[next] == " " || RF_Mask.takes(place, text[next])))
                characters += RF_Mask.fill(place, text[next++]);
            else if (next < text.length)
                return null;
        }
        return next < text.length ? null : characters;
    }
};

// A text or a value of a column as the context writes it.
function RF_ContextText(text) {
    var escapes = {"\n": "~n", "\r": "~r", "<": "~060"};
    return "'" + text.replace(/[\n\r<'"~]/g, function (c) { return escapes[c] || "~" + c; }) + "'";
}
function RF_PlainText(value) { return value == null ? "" : value.toContext ? value.toContext() : String(value); }

// [0] tells about the row; then come the values of the columns. Status: 0 as retrieved, 1 modified, 2 new, 3 both.
function HTRF_Row(key, status, ...values) {
    return [{key: key, status: status, id: 0, changed: null, isSelected: false}, ...values];
}

function HTRF_ColumnClass(name, parse, test, validate, message, unused, initial) {
    Object.assign(this, {name, parse, test, validate, message, initial, objects: [], computes: [], codes: []});
}

// An object of the report that shows a column, or computes a value.
function HTRF_GobClass(name, settings) { Object.assign(this, {name: name}, settings); }
Object.assign(HTRF_GobClass.prototype, {
    compute(exprCtx) {
        var value = this.computeFunction(exprCtx);
        return typeof value == "number" ? RF_Finite(value) : value;
    },
    setMask(mask, kind) { Object.assign(this, {typingMask: mask, maskKind: kind[0]}); },
    useCodeTable(codes, validate) { Object.assign(this, {codes: codes, isListed: validate}); },
    patternOf(format, exprCtx) { return (typeof format == "function" ? format(exprCtx) : format) || ""; },
    // Null for other values than texts: their masks are formats.
    textMask(exprCtx) {
        return this.bMasked && this.format && this.format.name == "RF_FormatString" && this.editFormat ?
            this.patternOf(this.editFormat, exprCtx) : null;
    },
    // Two digits of a year would come back from a field as one from 1950 to 2049.
    textPattern(pattern, value, isEdited) {
        return isEdited && value && (value.year < 50 || value.year > 149) ? pattern.replace(/y+/i, "yyyy") : pattern;
    },
    textOf(value, exprCtx, isEdited) {
        RF_formatColor = null;
        var word = RF_WordOf(this.codes || this.options, value);
        if (word != null)
            return word;
        var format = isEdited ? this.editFormat : this.displayFormat, mask = this.textMask(exprCtx);
        if (mask && format == this.editFormat)
            return value ? RF_Mask.fill(mask, value, isEdited) : "";
        if (typeof value == "boolean")
            value = String(value);
        if (isEdited && this.maskKind >= "3" && this.maskKind <= "5")
            format = this.typingMask;
        if (this.format && (format || !isEdited))
            return isEdited && value == null ? "" : this.format(this.textPattern(this.patternOf(format, exprCtx), value, isEdited), value);
        return value == null ? "" : value.toEditText ? value.toEditText() :
            typeof value == "number" ? String(value).replace(".", RF_decimalChar) : value;
    }
});

// Lists hold pairs of what people see and what is stored.
function RF_IsCodeOf(code, value) {
    return value == null ? code == "null!" : typeof value == "number" ? code !== "" && +code == value : code == RF_PlainText(value);
}
function RF_WordOf(list, value) {
    var entry = list && list.find(function (each) { return RF_IsCodeOf(each[1], value); });
    return entry ? entry[0] : null;
}

// What may be typed into a cell in query mode: "> 5", "like A%", "in (1, 2)", or "or Smith" behind another criterion.
// Columns of dates and times tell what is one.
function RF_IsCriterion(text, isNumeric, hasEarlier, isMoment) {
    if (/^(and|or|in|like)$/i.test(text))
        return !isNumeric;
    var rest = text.trim(), word = /^[a-z_$\x80-\uffff](\.?[\w$\x80-\uffff])*/i, quoted = /^('(~[^]|[^'~])*'|"(~[^]|[^"~])*")/;
    function take(pattern, only) {
        var found = pattern.exec(rest);
        if (!found || (only && !only.split(" ").includes(found[0].toLowerCase())))
            return null;
        rest = rest.slice(found[0].length).trimStart();
        return found[0];
    }
    function isNumber(value) {
        return (![...value].some(c => /[^-+.\deE]/.test(c) && c != RF_decimalChar && !RF_SeparatesThousands(c)) && RF_StripNumber(value) != null) ||
            (/^\+?-?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(value) && isFinite(value.replace("+", "")));
    }
    function isValue() {
        var inQuotes = take(quoted), value = inQuotes ? inQuotes.slice(1, -1) : rest;
        var isSound = isNumeric ? isNumber(value) : isLike || !isMoment || isMoment(value);
        return (inQuotes ? rest == "" : rest != "") && (isSound || /^(null|:[a-z]\w*)$/i.test(value));
    }
    function isList() {
        if (!take(/^\(/))
            return false;
        do {
            var item = isNumeric ? take(/^[^,)]*/) || "" : take(word) || take(quoted);
            if (!item || (isNumeric ? !isNumber(item.trim()) : isMoment && !isMoment(item.replace(/^(['"])(.*)\1$/, "$2"))))
                return false;
        } while (take(/^,/));
        return !!take(/^\)/) && rest == "";
    }

    if (take(word, "and or") && !hasEarlier)
        return false;
    if (take(word, "in"))
        return isList();
    var isLike = !!take(word, "like");
    if (!isLike) {
        var isNot = take(word, "not");
        isLike = isNot && !!take(word, "like");
        if (isNot ? !isLike : word.test(rest)) // a text that begins with a word
            return !isNumeric && (!isMoment || isMoment((isNot ? "not " : "") + rest));
        if (!isNot && !take(/^(<=|<>|>=|[<=>])/) && !quoted.test(rest) && !/^([-+\d().]|#\d|:[a-z_$\x80-\uffff])/i.test(rest))
            return false;
    }
    return isValue();
}

// The report in a page. Rows count from 0 here, as in the marks; what pages call themselves counts from 1.
function HTRF_RowframeClass(name) {
    Object.assign(this, {
        name: name, rows: [], cols: [], gobs: Object.create(null), layerForms: [], peers: [this],
        firstRow: 0, lastRow: -1, currentRow: -1, currentColumn: -1, selections: new Map(),
        typed: null, // the field whose text is not accepted yet
        context: "", newSort: null, bSubmitted: false, isChanged: false,
        sent: null, // the changes that the last post took along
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
        for (var gob of Object.values(this.gobs).filter(each => each.words))
            for (var element of this.elementsOf(gob))
                for (var [name, text] of Object.entries(gob.words).filter(each => each[1]))
                    element.setAttribute(name, text);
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
    elementsOf(gob, row) {
        var selector = '[rf="' + this.name + '"][gobname="' + CSS.escape(gob.name) + '"]';
        return document.querySelectorAll(row == null ? selector : selector + '[rowno="' + row + '"]');
    },
    showValue(element, gob, value, exprCtx) {
        if (element.type == "checkbox")
            element.checked = RF_IsCodeOf(element.getAttribute("checkvalue"), value);
        else if (element.type == "radio")
            element.checked = RF_IsCodeOf(element.value, value);
        else if (element.tagName == "SELECT")
            RF_Page.choose(element, value);
        else if (element.tagName != "IMG" && !element.firstElementChild) {
            var isEdited = element.type == "password" || (element == document.activeElement && !element.readOnly);
            var text = this.bQueryMode ? RF_WordOf(gob.options, value) || value || "" : gob.textOf(value, exprCtx, isEdited);
            element["value" in element ? "value" : "textContent"] = text;
            if (RF_formatColor != null && !this.bQueryMode)
                element.style.color = RF_formatColor ? "rgb(" + [0, 8, 16].map(at => RF_formatColor >> at & 255) + ")" : gob.color;
        }
    },
    showItem(row, column) {
        for (var gob of this.cols[column] && this.rows[row] ? this.cols[column].objects : [])
            for (var element of this.elementsOf(gob, row))
                this.showValue(element, gob, this.rows[row][column], this.contextOf(row));
    },
    // The fields that follow a column, each with its value now. What cannot be computed here stays the server's.
    computedFrom(column) {
        var fields = [];
        for (var gob of this.cols[column] && !this.bQueryMode ? this.cols[column].computes : [])
            for (var element of this.elementsOf(gob))
                fields.push({rf: this, gob: gob, element: element, exprCtx: this.contextOf(RF_Page.number(element, "rowno"))});
        return fields.filter(function (field) {
            try {
                field.value = field.gob.compute(field.exprCtx);
                return field.element.hasAttribute("iscomp");
            } catch (rowIsNotOnPage) {
                return false;
            }
        });
    },
    store(row, column, value, exactText) {
        var info = this.rows[row][0], before = new Map();
        for (var field of this.peers.flatMap(peer => peer.computedFrom(column)))
            before.set(field.element, JSON.stringify(field.value));
        this.rows[row][column] = value;
        if (info.status % 2 == 0 && !this.bQueryMode)
            this.modifiedCount++;
        info.status |= 1;
        info.changed = Object.assign(info.changed || {}, {[column]: value == null ? null : exactText || RF_PlainText(value)});
        for (var peer of this.peers) {
            peer.showItem(row, column);
            for (field of peer.computedFrom(column))
                if (before.get(field.element) != JSON.stringify(field.value))
                    peer.showValue(field.element, field.gob, field.value, field.exprCtx);
        }
    },

    // Taking values: {value, exactText}, or {message}. What a mask leaves out is that of the day picked, or the row's.
    convert(gob, row, text, isCode, picked) {
        var column = this.cols[gob.column], list = gob.codes || gob.options, invalid = this.messages.invalid.replace("%s", () => text);
        var entry = !isCode && list && list.find(each => each[0] == text);
        var mask = !isCode && !entry && !this.bQueryMode && gob.textMask(this.contextOf(row));
        var plain = entry ? entry[1] : mask ? RF_Mask.strip(mask, text) : text;
        if (plain == null)
            return {message: invalid};
        if (mask)
            plain = plain.trimEnd();
        var testName = column.test ? column.test.name : "", isText = testName == "RF_IsString", isNumeric = testName.endsWith("Number");
        if (this.bQueryMode) {
            var isSound = !this.bClientValidation || !plain.trim() || isCode || entry || RF_IsCriterion(plain, isNumeric, this.hasCriterionBefore(row, gob.column), this.momentTest(gob, row));
            return isSound ? {value: plain == "null!" ? "" : plain} : {message: this.messages.noCriterion};
        }
        if (!isText)
            plain = plain.replace(/\p{Nd}/gu, RF_PlainDigit).replace(/\u2212/g, "-");
        var typingMask = !isCode && !entry && gob.bMasked && plain.trim() && plain.toLowerCase() != "null!" &&
            gob.patternOf(gob.typingMask || gob.editFormat, this.contextOf(row));
        if (typingMask && /Date|Time/.test(testName))
            plain = RF_DateInput.fromMask(typingMask, plain, picked || this.rows[row][gob.column], column.test);
        else if (typingMask && isNumeric) { // the mask's own letters may stand there or not
            var own = /^(\D*)[^]*?(\D*)$/.exec(gob.textOf(1, this.contextOf(row), true));
            plain = own[2] && plain.endsWith(own[2]) ? plain.slice(0, -own[2].length) : plain;
            plain = plain.slice(own[1] && plain.startsWith(own[1]) ? own[1].length : 0);
            if (typingMask.includes("%") && !plain.includes("%"))
                plain += "%";
        }
        var order = !isCode && !entry && !gob.bMasked && gob.editFormat && /Date/.test(testName) ?
            RF_DateInput.orderOf(day => gob.textOf(day, this.contextOf(row), true)) : undefined;
        var isNull = plain.toLowerCase() == "null!" || (isText ? plain == "" && gob.bNilIsNull : plain.trim() == "");
        if (isNumeric && (isCode || entry) && /^-?\d+\.\d+$/.test(plain))
            plain = plain.replace(".", RF_decimalChar);
        var value = isNull || !column.test || !column.test(plain, order) ? null : column.parse(plain, order);
        // The limit counts the letters of a text and the bits of a number.
        var isTooLarge = gob.limit > 0 && (isText ? plain.length > gob.limit :
            isNumeric && (value >= Math.pow(2, gob.limit) || value < -Math.pow(2, gob.limit)));
        if (!isNull && (value == null || isTooLarge))
            return {message: this.ownMessage(column, row, plain) || invalid + this.hintFor(gob, row, isText && isTooLarge ? plain.length : 0)};
        if (this.bClientValidation && isNull && gob.bRequired)
            return {message: this.ownMessage(column, row, "") || this.messages.required};
        // Rules read dates in the usual order, or with the year first.
        var checked = isNull ? null : order && order != RF_shortDateFormat ? RF_PlainText(value) : plain;
        if (this.bClientValidation && !this.isValid(gob, row, checked))
            return {message: this.ownMessage(column, row, plain) || invalid};
        var isDecimal = gob.scale >= 0 && value != null;
        return {value: isDecimal ? RF_Round(value, gob.scale) : value, exactText: isDecimal ? RF_StripNumber(plain) : null};
    },
    // How it would pass.
    hintFor(gob, row, length) {
        var column = this.cols[gob.column], day = /Date/.test(column.test ? column.test.name : "") && column.parse("2026-12-31");
        return length > 0 ? "\nIt has " + length + " letters, and there is room for " + gob.limit + "." :
            day ? "\nWrite it like " + gob.textOf(day, this.contextOf(row), true) + "." : "";
    },
    // Words such as "today" and the beginning of a date, "2020-12", may mean something to the database.
    momentTest(gob, row) {
        var test = this.cols[gob.column].test;
        var order = test && gob.editFormat ? RF_DateInput.orderOf(day => gob.textOf(day, this.contextOf(row), true)) : undefined;
        return test && /Date|Time/.test(test.name) ? text => !/\d/.test(text) || test(text, order) || /^\d{4}(-(0?[1-9]|1[0-2]))?$/.test(text.trim()) : null;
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
        var result = this.convert(gob, row, text, isCode, picked), held = this.rows[row][gob.column];
        var isSame = (result.value == null) == (held == null) && RF_PlainText(result.value) == RF_PlainText(held) &&
            !(result.exactText && result.exactText.length > 15);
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
            this.store(row, gob.column, result.value, result.exactText);
        return true;
    },
    acceptTyped(picked) {
        var element = this.typed;
        if (!element || this.bAccepting)
            return !element;
        this.bAccepting = true; // the message box takes the focus
        try {
            var text = element.tagName == "TEXTAREA" ? element.value.replace(/\r?\n/g, "\r\n") : element.value;
            var isAccepted = this.accept(element, text, false, picked);
        } finally { // the page's own script may fail
            this.bAccepting = false;
        }
        if (!isAccepted)
            setTimeout(() => element.focus());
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
    changeGroup(row) {
        var entries = this.bQuerySort && this.firstRow > 0 ? "(QuerySort 0 () ())" : "";
        this.rows.forEach((cells, each) => entries += this.changesOf(each));
        for (var [each, isSelected] of this.selections)
            entries += "(SelectRow " + this.rows[each][0].key + " " + each + " " + this.rows[each][0].id + " " + +isSelected + ")";
        var key = !this.bQueryMode && this.rows[row] ? this.rows[row][0].key : "()";
        if (row >= 0)
            entries += "(Row " + row + (key == "()" ? "" : " (" + key + ")") + ")";
        if (this.currentRow >= 0)
            entries += "(CurrentRow " + this.currentRow + ")";
        if (this.currentColumn > 0)
            entries += "(CurrentCol " + this.currentColumn + ")";
        return "(" + entries + (this.newSort == null ? "" : "(SortString " + RF_ContextText(this.newSort) + ")") + ")";
    },
    GetFullContext(row) {
        return (this.xmlRenderer ? this.xmlRenderer.withState(this.context) : this.context) + this.changeGroup(row == null ? -1 : row);
    },
    post(action, row) {
        if (this.owner)
            return this.owner.post(action);
        if (this.isPosting() || !this.peers.every(peer => peer.acceptTyped()) ||
            (action == "Update" && !this.hasRequiredValues()) || this.fire("OnSubmit", action) == 1)
            return -1;
        var context = this.GetFullContext(row);
        this.submittedAt = Date.now();
        this.sent = this.unsent().changes.map(each => JSON.stringify(each));
        if (this.callback) { // it may give a promise; else only a double click is caught
            this.bSubmitted = true;
            var end = () => setTimeout(() => this.bSubmitted = false, 500);
            Promise.resolve(this.callback(action, context)).then(end, end);
        } else if (this.submitForm) {
            RF_Page.posting = {rf: this, action: action, hasBegun: false};
            this.actionField.value = action;
            this.contextField.value = context;
            this.bSubmitted = true;
            HTMLFormElement.prototype.submit.call(this.submitForm);
        }
        return this.callback || this.submitForm ? 1 : -1;
    },
    // These work in the browser, or are left to the page's own script.
    press(action, row) {
        if (action == "Print2")
            window.print();
        else if (action && !/^(Cancel|Filter|SaveRowsAs|Preview|Ruler)$/.test(action))
            return this.post(action, /^(Delete|Insert)Row$/.test(action) ? row : undefined);
    },
    // The answer to a callback takes the place of the rows.
    replaceRows(markup) {
        var answer = new DOMParser().parseFromString(markup, "text/html"), id = this.name + "_rowframe", late = this.typedLate();
        this.rows.length = 0;
        this.selections.clear();
        this.typed = null;
        this.bSubmitted = false;
        if (this.submitForm) // it may stand in what goes
            document.body.append(this.submitForm);
        for (var part of [this.name + "_stylesheet", id].filter(each => document.getElementById(each) && answer.getElementById(each)))
            document.getElementById(part).replaceWith(answer.getElementById(part));
        for (var script of Array.from(answer.scripts))
            (0, eval)(script.text);
        this.sent = null;
        this.takeUnsent(late);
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

// One set of listeners serves all reports of a document, also when the library stands in it more than once.
var RF_Page = window.RF_Page || {
    reports: new Map(),
    popUp: null, // the list or calendar that is open: {field, close}
    posting: null, // the post that is to bring the next page: {rf, action, hasBegun}

    add(rf) {
        if (this.reports.size == 0) {
            for (var type of Object.keys(this.on))
                document.addEventListener(type, event => this.dispatch(event));
            addEventListener("pageshow", event => this.arrive(event.persisted));
            addEventListener("pagehide", () => this.leave());
            addEventListener("beforeunload", event => this.beforeLeaving(event));
        }
        this.reports.set(rf.name, rf);
    },
    number(element, mark) { return element.hasAttribute(mark) ? +element.getAttribute(mark) : -1; },
    isTextField(element) { return element.tagName == "TEXTAREA" || element.type == "text" || element.type == "password"; },
    dispatch(event) {
        var target = event.target instanceof Element ? event.target : document.documentElement;
        if (event.type == "mousedown" && this.popUp && target != this.popUp.field && !target.closest("[rflist],[ddrfid]"))
            this.closePopUp();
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
        var box = field.getBoundingClientRect();
        this.place(element, box.left, box.bottom);
        this.popUp = {field: field, element: element};
    },
    closePopUp() {
        if (this.popUp)
            this.popUp.element.style.display = "none";
        this.popUp = null;
    },
    choose(list, value) {
        var option = Array.from(list.options).find(each => RF_IsCodeOf(each.value, value) || (value == null && each.value == ""));
        (option || list.appendChild(new Option(RF_PlainText(value), RF_PlainText(value)))).selected = true;
    },
    // Places of a mask move the caret over what stands between them. Null: anything may be typed.
    typingMask(rf, gob, row) {
        var mask = gob && gob.typingMask && !rf.bQueryMode ? gob.patternOf(gob.typingMask, rf.contextOf(row)) : null;
        if (!mask || gob.maskKind == "1")
            return mask;
        return gob.maskKind >= "3" && gob.maskKind <= "5" && !/mmm|ddd|^[^d]*d[^d]*$|am\/pm/i.test(mask) ? mask.replace(/[dmyhsf]/gi, "#") : null;
    },

    on: {
        focusin(event, element, rf, gob, row) {
            if (this.popUp && this.popUp.field != element)
                this.closePopUp();
            if (!gob || !gob.column || element != event.target || (rf.typed && rf.typed != element))
                return;
            if (!rf.goTo(row, gob.column))
                return element.blur();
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
            var isNumeric = gob && !rf.bQueryMode && (gob.maskKind == "2" || gob.maskKind == "6");
            var isForeign = c => !/[\d\s()%+-]/.test(c) && !(RF_decimalChar + RF_thousandsChar + RF_currencySymbol).includes(c);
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
        if (!rf.acceptTyped() || rf.fire("ButtonClicking", row + 1, name) == 1)
            return;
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
            row.style.backgroundColor = row.id == chosen ? "#cce4f7" : "";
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
            (this.master = master).peers.push({acceptTyped: () => true, computedFrom: () => [], showItem: row => this.follow(row)});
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

// A page is sent, left, and come back to.
Object.assign(HTRF_RowframeClass.prototype, {
    // A second click would insert its new rows again. Who has stopped the browser may send it anew.
    isPosting() {
        var isImpatient = this.bSubmitted && Date.now() - this.submittedAt > 3000;
        return this.bSubmitted && !(isImpatient && confirm("The page has been sent, and there is no answer yet. Send it again?"));
    },
    // The next page stands where this one does, also behind a redirect.
    rememberPlace(action) {
        var focus = document.activeElement, late = this.typedLate(), isNewRow = /^(Insert|Append)Row/.test(action) && !late.typed;
        RF_Page.keep("place", {at: Date.now(), x: scrollX, y: scrollY, rf: this.name, isNewRow, field: focus && focus.name, late});
    },
    // Passing by a field is no mistake, but an update would save the gap. A box that was never ticked is none.
    hasRequiredValues() {
        for (var gob of this.bClientValidation && !this.bQueryMode ? Object.values(this.gobs).filter(each => each.bRequired) : [])
            for (var row in this.rows) {
                var field = this.rows[row][0].status == 3 && this.rows[row][gob.column] == null && this.elementsOf(gob, row)[0];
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
        this.rows.forEach((cells, row) => Object.entries(cells[0].changed || {}).forEach(([column, text]) => {
            var value = cells[column], isObject = value != null && typeof value == "object";
            changes.push([row, cells[0].key, +column, isObject ? RF_PlainText(value) : value, isObject, text]);
        }));
        var typedText = this.rows[typedRow] && [typedRow, this.rows[typedRow][0].key, typed.getAttribute("gobname"), typed.value];
        return {rowCount: this.rowCount, changes: changes, typed: typedText};
    },
    // What was typed since the last post, whose answer does not know of it.
    typedLate() {
        var unsent = this.sent && !this.bQueryMode ? this.unsent() : {changes: []}, sent = new Set(this.sent);
        unsent.changes = unsent.changes.filter(each => !sent.has(JSON.stringify(each)));
        return unsent;
    },
    // Rows may have moved. New ones have no key to know them by.
    placeOf(row, key, rowCount) {
        var same = this.rows.flatMap((cells, each) => cells[0].key == key ? [each] : []);
        if (same.length == 1 && this.rows[same[0]][0].status < 2)
            return same[0];
        return same.includes(row) && rowCount == this.rowCount ? row : -1;
    },
    takeUnsent(kept) {
        var dropped = [];
        for (var [row, key, column, value, isObject, text] of kept.changes) {
            row = this.placeOf(row, key, kept.rowCount);
            if (row >= 0 && this.cols[column])
                this.store(row, column, isObject ? this.cols[column].parse(value) : value, text);
            else
                dropped.push(text);
        }
        var [typedRow, typedKey, name, typedText] = kept.typed || [];
        var field = this.gobs[name] && this.elementsOf(this.gobs[name], this.placeOf(typedRow, typedKey, kept.rowCount))[0];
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
            this.posting.rf.rememberPlace(this.posting.action);
        var unsent = {};
        for (var rf of this.reports.values())
            if (this.isLeaving(rf))
                unsent[rf.name] = rf.unsent();
        if (Object.keys(unsent).length > 0)
            this.keep(this.numberOfPage(), unsent);
    },
    // Browsers fill in again what fields held, and tell no script of it. What counts are the values of the rows.
    arrive(isAsItWas) {
        var way = isAsItWas ? "" : (performance.getEntriesByType("navigation")[0] || {}).type;
        var number = this.numberOfPage(), unsent = way == "back_forward" ? this.takeKept(number) : null, place = this.takeKept("place");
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
        var newRow = rf.rows.reduce((last, cells, row) => cells[0].status == 2 ? row : last, rf.currentRow);
        var fields = place.isNewRow ? document.querySelectorAll('[rf="' + rf.name + '"][bandid="0"][rowno="' + newRow + '"][gobname]') :
            place.field ? document.getElementsByName(place.field) : [];
        var field = Array.from(fields).find(each => "value" in each && !each.readOnly && !each.disabled);
        if (field)
            field.focus({preventScroll: !place.isNewRow});
    }
});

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
        if (band && /^[04]$/.test(band.getAttribute("bandid")))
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
        var fragment = null;
        if (processor && this.rfXML && this.bands())
            fragment = processor.transformToFragment(this.maxGroup ? this.openBands() : this.rfXML, document);
        place.replaceChildren(fragment || (window.XSLTProcessor ? "The report could not be loaded." :
                                           "This browser cannot show the report: it does not transform XML."));
        if (!fragment || !rf)
            return;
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
        var page = document.implementation.createDocument(null, this.rfXML.documentElement.tagName), isBand = each => /^(band_.*|detail)$/.test(each.tagName);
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
var webRF = new HTRF_RowframeClass("webRF");
function RF_RightTrim(text) { return text.replace(/ +$/, ""); }
