// Numbers. Each function gives what the engine's gives.

#s NumberManagement
function RF_FloatParse(text, digitsKept) {
    var number = RF_StripNumber(text, digitsKept);
    return number == null ? null : RF_Exact(number);
}
function RF_IntParse(text) {
    var number = RF_FloatParse(text, 0);
    return Number.isInteger(number) && number >= -0x80000000 && number <= 0xFFFFFFFF ? number : null;
}
function RF_IsNonNegativeNumber(text) { return RF_IsNumber(text, 0) && RF_FloatParse(text, 0) >= 0; }
// A text that only begins with a number counts as that number, unless all of it must be one; any other as 0. What stands
// behind a blank is another one, "2 500 ml", and of a date only the first number counts.
function RF_ParseFloatString(text, isWhole) {
    var number = RF_NumberIn(text), begin = /^[\d.,'\u2019\u066b\u066ce+-]*\d/i.exec(RF_PlainSigns(text).trim().slice(0, 100));
    if (number == null && begin && !isWhole)
        number = RF_NumberIn(begin[0]) || RF_NumberIn((/^[+-]*\d*/.exec(begin[0]))[0]);
    return RF_Exact(number || "0") || 0;
}
function RF_ParseIntString(text, isShort) {
    var number = RF_NumberIn(text) || "0";
    if (/[.eE]/.test(number))
        return null;
    return isShort && (number < -32768 || number > 32767) ? 0 : RF_Integer(+number);
}
function RF_Rgb(...parts) { return parts.reduceRight((color, part) => color * 256 + (RF_Integer(part) & 255), 0); }
function RF_Power(base, exponent) {
    var isOddRoot = base < 0 && exponent > 0 && exponent < 1 && (1 / exponent) % 2 == 1;
    return RF_Finite(isOddRoot ? -Math.pow(-base, exponent) : Math.pow(base, exponent));
}
function RF_DecimalMod(a, b) { return b == 0 ? null : RF_DecimalSum(a, -RF_Decimal(Math.trunc(RF_Decimal(a / b)) * b)); }
#es

#s RF_FormatNumber
// The digits of a number without zeros around them, and how many of them stand before the point.
function RF_Digits(number) {
    var [mantissa, exponent] = Math.abs(number).toExponential().split("e"), exact = number && number.digits;
    this.digits = exact ? exact.replace(/^[-0.]+|\D|0+$$/g, "") : +number ? mantissa.replace(".", "") : "";
    var wholeDigits = exact ? exact.replace(/\..*|^-?0*/g, "").length : 0; // the exponent may be that of a rounded number
    this.whole = wholeDigits || (+number ? +exponent + 1 : 0);
}
RF_Digits.prototype = {
    at(place) { return this.digits[this.whole - 1 - place] || "0"; },
    roundTo(behindPoint) {
        var kept = this.whole + behindPoint, head = this.digits.slice(0, Math.max(kept, 0));
        if (kept >= this.digits.length)
            return;
        var rounded = kept >= 0 && this.digits[kept] >= "5" ? String(BigInt("0" + head) + BigInt(1)) : head;
        this.digits = rounded.replace(/0+$$/, "");
        this.whole = this.digits ? this.whole + rounded.length - head.length : 0;
    },
    wholeText(section) {
        var text = "", insets = section.insets.slice();
        for (var place = Math.max(this.whole, section.wholeDigits); place > 0; place--) {
            while (insets.length && section.wholePlaces - insets[0].place >= place)
                text += insets.shift().text;
            text += this.at(place - 1) + (section.isGrouped && place > 3 && (place - 4) % RF_farGroupDigits == 0 ? RF_thousandsChar : "");
        }
        return text + insets.map(inset => inset.text).join("");
    },
    fractionText(least, most) {
        var count = Math.min(Math.max(this.digits.length - this.whole, least), Math.max(least, most));
        return count > 0 ? RF_decimalChar + Array.from({length: count}, (unused, place) => this.at(-1 - place)).join("") : "";
    },
    generalText() {
        if (this.digits.length > Math.max(this.whole, 15))
            this.roundTo(15 - this.whole);
        if (this.whole <= 21 && this.whole >= -6)
            return this.wholeText({insets: [], wholeDigits: 1}) + this.fractionText(0, Infinity);
        var exponent = this.whole - 1;
        this.whole = 1;
        return this.at(0) + this.fractionText(0, Infinity) + (exponent < 0 ? "E" : "E+") + exponent;
    }
};

// Null when the items are no section of a format for numbers.
function RF_NumberSection(items) {
    var section = {before: "", after: "", insets: [], wholePlaces: 0, wholeDigits: 0, least: 0, most: 0, exponentDigits: 0, color: 0};
    var signs = items.map(item => item.sign || "\0").join(""), isBehindPoint = false;
    var takeWaiting = () => [section.after, section.after = ""][0];
    for (var at = 0; at < items.length; at++) {
        var item = items[at], c = item.sign, isGeneralWord = /^general/i.test(signs.slice(at));
        var exponent = section.hasDigits && !section.exponentDigits && /^[eE]([-+])#*(0*)/.exec(signs.slice(at));
        if (item.name == "general" || isGeneralWord) {
            Object.assign(section, {isGeneral: true, before: takeWaiting()});
            at += isGeneralWord ? 6 : 0;
        } else if (item.name != null || ((c == "#" || c == "0") && (section.exponentDigits || (isBehindPoint && section.after)))) {
            return null;
        } else if (item.color != null) {
            section.color = item.color;
        } else if ((c == "#" || c == "0") && isBehindPoint) {
            section.hasDigits = ++section.most;
            section.least = c == "0" ? section.most : section.least;
        } else if (c == "#" || c == "0") {
            if (section.wholePlaces == 0)
                section.before = takeWaiting();
            else if (section.after)
                section.insets.push({place: section.wholePlaces, text: takeWaiting()});
            section.hasDigits = ++section.wholePlaces;
            section.wholeDigits += c == "0" || section.wholeDigits > 0;
        } else if (c == "," && section.hasDigits && !isBehindPoint) {
            section.isGrouped = true;
        } else if (c == "." && !isBehindPoint && !section.isGeneral) {
            isBehindPoint = true;
            section.before = section.wholePlaces ? section.before : takeWaiting();
        } else if (exponent) {
            Object.assign(section, {exponentSign: c, showsPlus: exponent[1] == "+", exponentDigits: exponent[2].length || 1});
            at += exponent[0].length - 1;
        } else {
            section.isPercent = section.isPercent || c == "%";
            section.hasWords = section.hasWords || /[a-z]/i.test(c || "");
            section.after += c || item.text;
        }
    }
    return section;
}
function RF_NumberSections(format) {
    var plain = text => text.replace(/[^]/g, c => c == RF_decimalChar ? "." : c == RF_thousandsChar ? "," : c);
    var symbol = RF_currencySymbol.replace(/[.,]/g, c => c == "." ? RF_decimalChar : RF_thousandsChar);
    var money = pattern => format.replace(/\[currency[^\]]*\]/gi, () => pattern.split(symbol || "\0")
        .map(part => part.replace(/[#0].*[#0]/, plain)).join('"' + RF_currencySymbol + '"'));
    var positive = money(RF_posCurrencyFormat);
    var items = RF_ReadPattern(positive == format || positive.includes(";") ? positive : positive + ";" + money(RF_negCurrencyFormat), 4);
    var sections = format && items && items.map(RF_NumberSection), first = sections && sections[0];
    return first && sections.every(Boolean) && (first.hasDigits || first.isGeneral || !first.hasWords) ? sections : RF_NumberSections("[general]");
}
function RF_ShowsZero(section, value) {
    var digits = new RF_Digits(value);
    digits.whole += section.isPercent ? 2 : 0;
    digits.roundTo(section.most);
    return section.hasDigits && !section.exponentDigits && !digits.digits;
}
function RF_FormatNumber(format, value) {
    var sections = RF_NumberSections(format);
    var isDebt = value < 0 && sections[1] && !RF_ShowsZero(sections[1], value);
    var section = value == null ? sections[3] : (value == 0 && sections[2]) || (isDebt && sections[1]) || sections[0];
    RF_formatColor = sections.some(each => each.color) ? (section ? section.color : 0) : null;
    if (!section || value == null || !isFinite(value) || !(section.hasDigits || section.isGeneral))
        return section ? section.before + section.after : "";
    var digits = new RF_Digits(value), exponent = 0, places = Math.max(section.wholePlaces, 1), tail = "";
    digits.whole += section.isPercent && value ? 2 : 0;
    if (section.exponentDigits && value)
        digits.whole -= exponent = Math.floor((digits.whole - 1) / places) * places;
    if (!section.isGeneral) {
        if (15 - digits.whole > section.most && !value.digits) // what a calculation leaves behind the last digit rounds nothing
            digits.roundTo(15 - digits.whole);
        digits.roundTo(section.most);
    }
    if (section.exponentDigits) {
        if (digits.whole > places)
            digits.whole -= places, exponent += places;
        tail = section.exponentSign + (exponent < 0 ? "-" : section.showsPlus ? "+" : "") + RF_Padded(Math.abs(exponent), section.exponentDigits);
    }
    return (value < 0 && section == sections[0] && digits.digits ? "-" : "") + section.before +
        (section.isGeneral ? digits.generalText() : digits.wholeText(section) + digits.fractionText(section.least, section.most)) + tail + section.after;
}
#es

#s RF_Fact
function RF_Fact(n) { return !Number.isInteger(n) || n < 1 || n > 170 ? null : n == 1 ? 1 : RF_Fact(n - 1) * n; }
#es

#s RF_LogTen
function RF_LogTen(x) { return Math.log10(x); }
#es

#s RF_Sign
function RF_Sign(x) { return x < 0 ? -1 : x > 0 ? 1 : 0; }
#es

#s RF_Truncate
function RF_Truncate(x, digits) {
    var power = Math.pow(10, Math.trunc(digits)), scaled = Math.abs(x * power);
    if (scaled == Math.floor(scaled) || Math.round(scaled) / power == Math.abs(x)) // 4.35 * 100 is a little less than 435
        return x;
    var cut = Math.floor(scaled + 5e-15) / power;
    return x < 0 ? -cut : cut;
}
#es
