// The common part of the library, which goes on in the next files: first values, patterns and masks.

#s CommonClassHeader
// The client script of rowframe. This text is generated: changes to it will be lost.
#es

#s CommonClass
var RF_PAGING_POSTBACK = 0, RF_PAGING_CALLBACK = 1, RF_PAGING_XMLCLIENTSIDE = 2;
var RF_formatColor = null; // that the last format named

function RF_Finite(x) { return isFinite(x) ? x : null; }
function RF_Integer(x) { return Math.trunc(Math.min(Math.max(x, -0x80000000), 0x7FFFFFFF)); }
function RF_Decimal(x) { return Number.isInteger(x) ? x : Number(x.toPrecision(15)); }
// 3.3 / 3 is 1.1, and 1 / 3 keeps all its digits.
function RF_Quotient(a, b) {
    var rounded = RF_Decimal(a / b);
    return RF_Finite(RF_Decimal(rounded * b) == a ? rounded : a / b);
}
function RF_DecimalSum(a, b) {
    var larger = Math.max(Math.abs(a), Math.abs(b), 1e-80);
    return larger >= 1e15 ? a + b : Number((a + b).toFixed(14 - Math.floor(Math.log10(larger))));
}
function RF_Round(x, digits) {
    var power = Math.pow(10, Math.trunc(digits)), scaled = Math.abs(x * power);
    if (scaled == Math.floor(scaled))
        return x;
    scaled += 0.5;
    var rounded = Math.floor(scaled + Math.pow(2, Math.floor(Math.log2(scaled)) + 1) * 1e-16) / power;
    return x < 0 ? -rounded : rounded;
}
function RF_Trim(text) { return text.replace(/^ +| +$$/g, ""); }
// A text keeps its length in the other case.
function RF_InCase(text, change) {
    var whole = text[change](RF_language);
    return whole.length == text.length ? whole : text.replace(/[^]/g, c => c[change]().length == 1 ? c[change]() : c);
}
function RF_Upper(text) { return RF_InCase(text, "toLocaleUpperCase"); }
function RF_Lower(text) { return RF_InCase(text, "toLocaleLowerCase"); }
function RF_Padded(number, digits) { return String(number).padStart(digits, "0"); }
// "7" for the seven of any script: the digits of each stand in a row, from its zero.
function RF_PlainDigit(digit) {
    for (var code = digit.codePointAt(0), zero = code; /\p{Nd}/u.test(String.fromCodePoint(zero - 1));)
        zero--;
    return String((code - zero) % 10);
}
// What people type, in the signs of a simple keyboard and without marks of direction.
function RF_PlainSigns(text) {
    return text.replace(/[^\x00-\x7f]/gu, c => /\p{Nd}/u.test(c) ? RF_PlainDigit(c) : /\p{Cf}/u.test(c) ? "" :
        c >= "\uff01" && c <= "\uff5e" ? String.fromCharCode(c.charCodeAt(0) - 0xFEE0) : RF_keyboardSigns[c] || c);
}

function RF_WithoutMarks(text) { return text.normalize("NFD").replace(/[\u0300-\u036f\u0653-\u0655\u093c\u09bc\u0a3c]/g, "").normalize(); }

// One blank is as good as another, and so is the keyboard's apostrophe.
function RF_PlainSeparator(c) { return /\s/.test(c) ? " " : c == "\u2019" ? "'" : c; }
function RF_SeparatesThousands(c) { return RF_PlainSeparator(c) == RF_PlainSeparator(RF_thousandsChar); }

// What a text may mean as a number, with "." as its point and nothing around it. The ways to write numbers come from the
// region; runtime/text/number_input.cpp reads them as this does.
function RF_NumbersMeant(typed, digitsKept, ways = RF_numberWays) {
    var text = RF_PlainSigns(String(typed)).trim();
    function takeAway(sign) {
        var isIt = part => sign && part.toLowerCase() == sign.toLowerCase(), isInFront = isIt(text.slice(0, sign.length));
        var isBehind = !isInFront && isIt(text.slice(-sign.length));
        text = (isInFront ? text.slice(sign.length) : isBehind ? text.slice(0, -sign.length) : text).trim();
        return isInFront || isBehind;
    }
    var isInParentheses = /^\(.+\)$$/.test(text);
    if (isInParentheses)
        text = text.slice(1, -1).trim();
    // "19,-" is a whole price, as "500/-": what stands behind the point is no sign, but for the cents.
    function takeDashForCents() { text = text.replace(/(\d)[.,/][-\u2013\u2014]+$$/, "$$1"); }
    var isPercent = takeAway("%");
    takeDashForCents();
    var hasSign = takeAway("-");
    [...RF_currencies, RF_PlainSigns(RF_currencySymbol)].some(takeAway);
    takeDashForCents();
    hasSign = hasSign || takeAway("-");
    if (hasSign && isInParentheses)
        return [];
    if (!hasSign && !isInParentheses)
        text = text.replace(/^\+/, "");
    function readIn(way) {
        var plain = text.replace(/[^\deE+-]/g, c => RF_PlainSeparator(c) == RF_PlainSeparator(way[1]) ? "," : c == way[0] ? "." : "?");
        // Separators stand behind every three digits, or where the region has them.
        var whole = "\\d+|(?!0)\\d{1,3}(,\\d{3})+" + (RF_farGroupDigits == 2 ? "|(?!0)\\d{1,2}(,\\d\\d)*,\\d{3}" : "");
        if (!new RegExp("^((" + whole + ")(\\.\\d*)?|\\.\\d+)([eE][-+]?\\d+)?$$").test(plain))
            return [];
        plain = (hasSign || isInParentheses ? "-" : "") + plain.replace(/,/g, "");
        return !isFinite(plain) ? [] : [isPercent ? String(RF_Decimal(plain / 100)) : plain];
    }
    var behindPoint = number => (number.split(".")[1] || "").length, own = readIn(ways[0]);
    var hasOwnWay = ways[0][0] != "," || !ways.some(way => way.join("") == ".,");
    if (own.length && hasOwnWay)
        return digitsKept == 0 && ways[0][0] == "," && behindPoint(own[0]) == 3 ? own.concat(readIn([".", ","])) : own;
    var numbers = Array.from(new Set(ways.flatMap(readIn)));
    return numbers.length > 1 && digitsKept >= 0 && digitsKept < 3 ? numbers.filter(each => behindPoint(each) <= digitsKept) : numbers;
}
function RF_StripNumber(typed, digitsKept) {
    var numbers = RF_NumbersMeant(typed, digitsKept);
    return numbers.length == 1 ? numbers[0] : null;
}
// Who sees per cents types 18 for 18%. Below 1, "0.5" may be half a per cent, and half of all.
function RF_PercentsMeant(typed, digitsKept) {
    var share = RF_StripNumber(typed), size = Math.abs(share);
    if (share == null || size == 0 || typed.includes("%"))
        return [typed];
    var isTooFine = digitsKept >= 0 && RF_Round(share / 100, digitsKept) != RF_Decimal(share / 100);
    var ofAll = String(RF_Decimal(share * 100)).replace(".", RF_decimalChar) + "%";
    return size >= 1 ? [typed + "%"] : isTooFine ? [typed] : [typed + "%", ofAll];
}
// A number with more digits than the script calculates with. It keeps them.
var RF_ExactNumber = class extends Number {
    constructor(digits) { super(digits), this.digits = digits; }
    toContext() { return this.digits; }
    toJSON() { return this.digits; }
    toEditText() { return this.digits.replace(".", RF_decimalChar); }
};
function RF_Exact(digits) {
    digits = digits.replace(/^(-?)0+(?=\d)/, "$$1").replace(/(\.\d*?)0+$$/, "$$1").replace(/\.$$/, "");
    return digits.replace(/\D/g, "").length > 15 && !/e/i.test(digits) ? new RF_ExactNumber(digits) : +digits;
}
// The number in a text of an expression, as the region writes it. Otherwise its fraction may follow a point or a comma, if
// only one of them makes sense; or it has the plain form of programs.
function RF_NumberIn(text) {
    var number = RF_StripNumber(text), isPlain = /^ *[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)? *$$/i.test(text);
    var readWith = point => RF_NumbersMeant(text, -1, [point == "." ? "," : ".", " ", "'"].map(group => [point, group]))[0];
    if (number != null)
        return number;
    var withPoint = readWith("."), withComma = readWith(",");
    var isDoubtful = withPoint && withComma && withPoint != withComma && RF_decimalChar != "." && !isPlain;
    return isDoubtful ? null : withPoint || withComma || null;
}
function RF_IsNumber(text, digitsKept) { return RF_StripNumber(text, digitsKept) != null; }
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
        else if (/^[\\"'[]$$/.test(item))
            return null;
        else if (item.length == 1)
            section.push({sign: item});
        else if (item[0] != "[")
            section.push({text: item[0] == "\\" ? item[1] : inner});
        else
            section.push(/^\d{1,9}$$/.test(name) ? {color: +name} : colors.hasOwnProperty(name) ? {color: colors[name]} : {name: name});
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
    Object.assign(this, {name, parse, test, validate, message, initial, objects: [], computes: [], serverComputes: [], codes: []});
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
    writerOf(format, exprCtx) { return value => this.format(this.textPattern(this.patternOf(format, exprCtx), value, true), value); },
    // In which days are typed: that in which the item shows them, unless it has a format for editing.
    dateOrder(exprCtx) {
        var format = this.editFormat || this.displayFormat;
        return this.format && format && !this.bMasked ? RF_DateInput.orderOf(this.writerOf(format, exprCtx)) : undefined;
    },
    // Nothing of a value may get lost: what the item leaves out is written with the year first, which reads the same in any order.
    textAsShown(value, exprCtx) {
        var order = value && value.hasDate && value.hasDate() && this.dateOrder(exprCtx);
        if (!order || order == RF_shortDateFormat)
            return null;
        var text = this.writerOf(this.displayFormat, exprCtx)(value), read = RF_DateInput.read(text, order);
        var isWhole = read && new RF_DatetimeClass(...read).toContext() == new RF_DatetimeClass(value, value).toContext();
        return isWhole ? text : RF_PlainText(value);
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
        var shown = isEdited && !format && this.textAsShown(value, exprCtx);
        if (shown)
            return shown;
        if (this.format && (format || !isEdited))
            return isEdited && value == null ? "" : this.format(this.textPattern(this.patternOf(format, exprCtx), value, isEdited), value);
        return value == null ? "" : value.toEditText ? value.toEditText() :
            typeof value == "number" ? String(value).replace(".", RF_decimalChar) : value;
    }
});

// Databases fill up columns of a fixed width with blanks, which belong to no code.
function RF_WithoutPadding(text) {
    return String(text).replace(/ +$$/, "");
}
// Lists hold pairs of what people see and what is stored.
function RF_IsCodeOf(code, value) {
    if (value == null)
        return code == "null!";
    return typeof value == "number" ? code !== "" && +code == value : RF_WithoutPadding(code) == RF_WithoutPadding(RF_PlainText(value));
}
function RF_WordOf(list, value) {
    var entry = list && list.find(function (each) { return RF_IsCodeOf(each[1], value); });
    return entry ? entry[0] : null;
}
// "y" is enough for "Yes" when no other word begins so.
function RF_EntryMeant(list, text) {
    var typed = RF_Lower(text.trim()), fitting = list.filter(each => /^\p{L}/u.test(typed) && RF_Lower(each[0]).startsWith(typed));
    return list.find(each => RF_Lower(each[0]) == typed) || (fitting.length == 1 ? fitting[0] : undefined);
}

// What may be typed into a cell in query mode: "> 5", "like A%", "in (1, 2)", "is null", or "or Smith" behind another
// criterion. Columns of dates and times tell what is one.
function RF_IsCriterion(text, isNumeric, hasEarlier, isMoment, digitsKept) {
    if (/^(and|or|in|like)$$/i.test(text))
        return !isNumeric;
    var rest = text.trim(), word = /^[a-z_$$\x80-\uffff](\.?[\w$$\x80-\uffff])*/i;
    var quoted = /^('(~[^]|''|[^'~])*'|"(~[^]|""|[^"~])*")/;
    function take(pattern, only) {
        var found = pattern.exec(rest);
        if (!found || (only && !only.split(" ").includes(found[0].toLowerCase())))
            return null;
        rest = rest.slice(found[0].length).trimStart();
        return found[0];
    }
    function isNumber(value) {
        var numbers = RF_NumbersMeant(value, digitsKept);
        return numbers.length == 1 || (!numbers.length && /^\+?-?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$$/i.test(value) && isFinite(value.replace("+", "")));
    }
    function isValue(isPattern) {
        var inQuotes = take(quoted), value = inQuotes ? inQuotes.slice(1, -1) : rest;
        var isSound = isNumeric ? isNumber(value) : isPattern || !isMoment || isMoment(value);
        return (inQuotes ? rest == "" : rest != "") && (isSound || /^:[a-z]\w*$$/i.test(value));
    }
    function isList() {
        take(/^\(/);
        do {
            var item = (!isNumeric && take(quoted)) || (take(/^[^,)]+/) || "").trim();
            if (!item || (isNumeric ? !isNumber(item) : isMoment && !isMoment(item.replace(/^(['"])(.*)\1$$/, "$$2"))))
                return false;
        } while (take(/^,/));
        return !!take(/^\)/) && rest == "";
    }

    if (take(word, "and or") && !hasEarlier)
        return false;
    if (/^is\s+(not\s+)?null$$/i.test(rest) || (isNumeric && isNumber(rest)))
        return true;
    var whole = rest;
    take(word, "not");
    if (take(word, "like"))
        return isValue(true);
    if (/^in\s*\(/i.test(rest))
        return take(word), isList();
    if (word.test(whole)) // a text that begins with a word
        return !isNumeric && (!isMoment || isMoment(whole));
    var operator = take(/^(<=|<>|>=|[<=>])/);
    if (!operator && !quoted.test(rest) && !/^([-+\d().]|#\d|:[a-z_$$\x80-\uffff])/i.test(rest))
        return false;
    return (/^(=|<>)$$/.test(operator) && /^null$$/i.test(rest)) || isValue();
}
