// Dates and times. Years count from 1900 and months from 0, as in the engine; what a value lacks is undefined.

#s DatetimeManagement
function RF_DateClass(year, month, day) { Object.assign(this, {year, month, day}); }
function RF_TimeClass(hour, min, sec, microseconds) { Object.assign(this, {hour, min, sec, microseconds}); }
// Of seven numbers, or of a date and perhaps a time.
function RF_DatetimeClass(year, month, day, hour, min, sec, microseconds) {
    var date = year instanceof Object ? year : {year, month, day};
    var time = year instanceof Object ? month || {} : {hour, min, sec, microseconds};
    RF_DateClass.call(this, date.year, date.month, date.day);
    RF_TimeClass.call(this, time.hour || 0, time.min || 0, time.sec || 0, time.microseconds || 0);
}
RF_DateClass.prototype = RF_TimeClass.prototype = RF_DatetimeClass.prototype = {
    hasDate() { return this.year != null; },
    hasTime() { return this.hour != null; },
    dayNumber() { return Math.round(new Date(0).setUTCFullYear(this.year + 1900, this.month, this.day) / 864e5); },
    weekday() { return (this.dayNumber() % 7 + 11) % 7; },
    seconds() { return this.hasTime() ? (this.hour * 60 + this.min) * 60 + this.sec : 0; },
    instant() { return this.seconds() * 1e6 + (this.microseconds || 0); },
    clock(separator) { return [this.hour, this.min, this.sec].map(part => RF_Padded(part, 2)).join(separator); },
    // TODAY is a day only where it stands itself.
    asMoment() { return this.isToday ? new RF_DatetimeClass(this, this) : this; },
    toContext() {
        var date = this.hasDate() && [RF_Padded(this.year + 1900, 4), RF_Padded(this.month + 1, 2), RF_Padded(this.day, 2)].join("-");
        return [date, this.hasTime() && this.clock(":") + ":" + RF_Padded(this.microseconds, 6)].filter(Boolean).join(" ");
    },
    // With all its digits, in the order of the region.
    toEditText() {
        var parts = {d: RF_Padded(this.day, 2), m: RF_Padded(this.month + 1, 2), y: RF_Padded(this.year + 1900, 4)};
        var date = this.hasDate() && RF_shortDateFormat.replace(/d+|m+|y+/gi, run => parts[run[0].toLowerCase()]);
        var fraction = this.microseconds ? "." + RF_Padded(this.microseconds, 6) : "";
        return [date, this.hasTime() && (!date || this.instant()) && this.clock(RF_dateNames.timeSeparator) + fraction].filter(Boolean).join(" ");
    },
    toString() { return window.RF_FormatDate ? RF_FormatDate("[general]", this) : this.toEditText(); }
};

function RF_DateOfDay(dayNumber) {
    var at = new Date(dayNumber * 864e5), year = at.getUTCFullYear();
    return year >= 1 && year <= 9999 ? new RF_DateClass(year - 1900, at.getUTCMonth(), at.getUTCDate()) : null;
}
function RF_CheckedDate(year, month, day) {
    var date = new RF_DateClass(Math.trunc(year) - 1900, Math.trunc(month) - 1, Math.trunc(day)), real = RF_DateOfDay(date.dayNumber());
    return real && real.toContext() == date.toContext() ? date : null;
}
// What the server's clock shows, wherever the browser is.
function RF_Today() {
    var now = new Date(Date.now() + RF_minutesOfZone * 6e4);
    // A date, unless a format or another time asks for its time.
    return Object.assign(new RF_DatetimeClass(now.getUTCFullYear() - 1900, now.getUTCMonth(), now.getUTCDate(), now.getUTCHours(),
                                              now.getUTCMinutes(), now.getUTCSeconds(), now.getUTCMilliseconds() * 1000), {isToday: true});
}
function RF_Now() {
    var now = RF_Today();
    return new RF_TimeClass(now.hour, now.min, now.sec, now.microseconds);
}

// Reading what people type, as runtime/text/datetime_input.cpp does, by the words and orders of the region.
var RF_DateInput = {
    // A sign for each word: "12 G 2026 14h05" for "12 juillet 2026 à 14 h 05". Null when one belongs to no date or time.
    signsOf(typed) {
        var text = RF_WithoutMarks(RF_PlainSigns(typed).trim().toLowerCase()), signs = "", other = "[\\p{L}\\p{M}]";
        this.words = this.words || RF_words.map(([letters, sign]) => {
            var last = letters[letters.length - 1], end = /\d/.test(last) ? "(?!\\d)" : last == last.toUpperCase() ? "" : "(?!" + other + ")";
            return {letters, sign, pattern: new RegExp("^" + letters.replace(/.(?!$$|(?<=\d)\d)/gu, "$$&[. -]*") + end, "u")};
        });
        while (text) {
            var run = new RegExp("^" + other + "+", "u").exec(text), length = 1, sign = /\s/.test(text[0]) ? " " : text[0];
            if (run) {
                length = 0;
                for (var word of this.words) {
                    var found = word.pattern.exec(text);
                    if (found && found[0].length > length)
                        length = found[0].length, sign = word.sign;
                }
                // Three letters are enough for the name of a month or a day, if they begin no other one.
                var begun = length ? [] : this.words.filter(each => /[A-Lw]/.test(each.sign) && each.letters.startsWith(run[0])).map(each => each.sign);
                if (!length && (run[0].length < 3 || new Set(begun).size != 1))
                    return null;
                [length, sign] = length ? [length, sign] : [run[0].length, begun[0]];
            }
            signs += sign;
            text = text.slice(length);
        }
        return signs.replace(/\(([w ])\)/, " $$1 ");
    },
    timeIn(signs, isTyped) { // into a field for times people also type "14.05"
        var separator = "\\" + RF_dateNames.timeSeparator, point = "\\" + RF_decimalChar;
        var parts = signs != null && new RegExp("^[ t.]*([ap]?)[ .]*(\\d\\d?)(?: *[:h" + (isTyped ? "." : "") + separator + "] *(\\d\\d|\\d(?= *m))(?: *[:m" + separator + "] *(\\d\\d|\\d(?= *s))" +
            "(?:[.,:" + point + "](\\d+))?)?)? *([hms]?)[ .]*([ap]?)[ .]*$$").exec(signs);
        if (!parts)
            return null;
        var hour = +parts[2], half = parts[1] || parts[7];
        if (half ? hour > 12 || (parts[1] && parts[7]) : !parts[3] && parts[6] != "h")
            return null;
        var time = new RF_TimeClass(half ? hour % 12 + (half == "p" ? 12 : 0) : hour, +(parts[3] || 0), +(parts[4] || 0),
                                    +(parts[5] || "").padEnd(6, "0").slice(0, 6));
        return time.hour < 24 && time.min < 60 && time.sec < 60 ? time : null;
    },
    time(text, isTyped) { return this.timeIn(this.signsOf(text), isTyped); },
    lettersOf(pattern) {
        return Array.from(new Set((pattern.match(/d+|m+|y+/gi) || []).filter(run => !/^d{3}/i.test(run)).map(run => run[0].toLowerCase()))).join("");
    },
    ownOrder(pattern) { return this.lettersOf(pattern).length == 3 ? this.lettersOf(pattern) : "mdy"; },
    // In which orders a date of numbers may be meant, by the sign between them. A pattern without signs leaves nothing open.
    ordersFor(sign, hasYearAtEnd, pattern) {
        var own = this.ownOrder(pattern), isOwnSign = sign == " " || pattern.includes(sign);
        if (/^[dmy]+$$/i.test(pattern) || (own[0] != "y" && !(own[0] == "m" && sign == "." && !isOwnSign)))
            return [own];
        var isAlwaysYearFirst = this.lettersOf(RF_longDateFormat)[0] == "y";
        if (own[0] != "m" && !hasYearAtEnd && RF_hasBritishWays)
            return ["dmy", own];
        if (own[0] == "m" || hasYearAtEnd || !(isOwnSign || isAlwaysYearFirst))
            return own[0] == "m" || sign == "." || !(isAlwaysYearFirst || RF_hasBothOrders) ? ["dmy"] : ["dmy", "mdy"];
        return [own];
    },
    // All days that the text may be.
    datesIn(signs, pattern, mayLackYear) {
        var gap = "([\\/., -]*)", item = "(\\d+(?!\\d)|[A-L])", compact = /^(\d{4})(\d\d)(\d\d)(?!\d)([ .]*)$$/.exec(signs);
        var found = new RegExp("^(?:w[\\/., -]*)?" + item + gap + item + gap + "(?:" + item + "[ .]*)?(?:[, ]*w)?$$").exec(signs);
        if (!found && !compact)
            return [];
        var items = compact ? compact.slice(1, 4) : [found[1], found[3], found[5]], isShort = !items[2];
        if (isShort && !mayLackYear)
            return [];
        var sign = (compact ? "" : (found[2] + found[4]).trim())[0] || " ", hasYearAtEnd = !isShort && /^\d{4}$$/.test(items[2]);
        var orders = this.ordersFor(sign, hasYearAtEnd, pattern), own = this.ownOrder(pattern);
        if (isShort) {
            orders = orders.map(order => order.replace("y", "") + "y");
            items[2] = String(RF_Today().year + 1900);
        }
        var name = items.findIndex(each => /[A-L]/.test(each)), isJoint = gap => /^[\/.-]$$/.test(gap);
        var beginsWithYear = /^\d{4}$$/.test(items[0]);
        var isYearFirst = beginsWithYear || (!isShort && !hasYearAtEnd && this.lettersOf(RF_longDateFormat)[0] == "y");
        if ((name == 2 && !isYearFirst) || (name == 0 && !hasYearAtEnd && isJoint(found[4]) && !isJoint(found[2]))) // "Tue 12/05"
            return [];
        if (beginsWithYear && name < 0) {
            orders = ["ymd"];
        } else if (name >= 0) { // only day and year are left
            var rest = isYearFirst ? "yd" : "dy";
            orders = [rest.slice(0, name) + "m" + rest.slice(name)];
        }
        var dayIn = function (order) {
            var [year, month, day] = [..."ymd"].map(part => items[order.indexOf(part)]), named = /[A-L]/.test(month) && month.charCodeAt(0) - 64;
            return /^(\d\d){1,2}$$/.test(year) && /^\d\d?$$/.test(day) && (named || /^\d\d?$$/.test(month)) ?
                RF_CheckedDate(year.length == 4 ? +year : +year + (year < 50 ? 2000 : 1900), named || +month, +day) : null;
        };
        // 12.05.1448 is a day of 2026 in Saudi Arabia, and none of the Middle Ages.
        var isMeant = day => day && !(RF_otherYear && Math.abs(day.year + 1900 - RF_otherYear) <= 100);
        var days = orders.map(dayIn).filter(isMeant);
        days = days.length ? days : [dayIn(isShort ? own.replace("y", "") + "y" : own)].filter(isMeant); // 3.14.2026 has no day in front
        return days.filter((day, at) => !at || day.dayNumber() != days[0].dayNumber());
    },
    // The same with words that are the name of a month or of a weekday, each of them once read as the weekday. "mar 12"
    // alone is no day in March.
    daysIn(signs, pattern, mayLackYear) {
        var toMonth = sign => String.fromCharCode(sign.charCodeAt(0) - 13), months = signs.trim().replace(/[N-Y]/g, toMonth);
        var others = [...signs.trim().matchAll(/[N-Y]/g)].map(({index}) => months.slice(0, index) + "w" + months.slice(index + 1));
        var asMonths = this.datesIn(months, pattern, mayLackYear && !/^[N-Y]/.test(signs.trim()));
        return [...asMonths, ...others.flatMap(each => this.datesIn(each, pattern, mayLackYear))];
    },
    // [date, time], the time null when there is none; or null, also for what may be two days.
    read(typed, pattern = RF_shortDateFormat, mayLackYear = false) {
        var signs = this.signsOf(typed), days = signs == null ? [] : this.daysIn(signs, pattern, mayLackYear), time = null;
        for (var isTimeFirst of days.length || !signs ? [] : [false, true]) // as in Vietnam
            for (var gap = /[ ,t]+/g, at; !days.length && (at = gap.exec(signs));) {
                var parts = [signs.slice(0, at.index), signs.slice(gap.lastIndex)], [date, clock] = isTimeFirst ? parts.reverse() : parts;
                days = (time = this.timeIn(clock)) ? this.daysIn(date, pattern, mayLackYear) : [];
            }
        return days.length == 1 ? [days[0], time] : null;
    },
    // What people type into a field as its value. Neither the day nor the time may get lost.
    typed(text, test, pattern) {
        var parts = test == RF_IsTime ? null : this.read(text, pattern, true);
        return test == RF_IsTime ? this.time(text, true) : !parts ? null : test == RF_IsDatetime ? new RF_DatetimeClass(parts[0], parts[1]) :
            parts[1] && parts[1].instant() ? null : parts[0];
    },
    monthOf(word) {
        var sign = this.signsOf(word);
        return /^[A-LN-Y]$$/.test(sign) ? (sign.charCodeAt(0) - 65) % 13 + 1 : 0;
    },
    // What is typed into a mask stands in its order, not in the region's. Gives the year first, or "?" for no value. As in
    // a window, what the mask leaves out stays, and so does the century of a year that is typed again.
    fromMask(mask, text, held, test) {
        mask = mask.replace(/^\[(short)?date\]$$/i, () => RF_shortDateFormat);
        var hasDate = !!held && held.hasDate(), now = Object.assign(RF_Today(), {day: 1, hour: 0, min: 0, sec: 0, microseconds: 0}, held);
        var parts = {y: now.year + 1900, m: now.month + 1, d: now.day, h: now.hour, i: now.min, s: now.sec, f: now.microseconds, a: null};
        var rest = text, runs = mask.match(/am\/pm|a\/p|([a-z])\1*/gi) || [], letters = runs.map(run => run[0].toLowerCase());
        if (/[\[\]'"\\]/.test(mask) || letters.some(letter => !"dmyhsfa".includes(letter)))
            return text;
        var inOtherOrder = () => this.withWholeYear(text, test == RF_IsDate ? null : new RF_TimeClass(now.hour, now.min, now.sec, now.microseconds));
        if (test != RF_IsTime && this.dotsTurnOrder(text, mask))
            return inOtherOrder();
        var first = /^\s*(\d+)\D/.exec(text), isYear = first && first[1].length == 4;
        if (first && (letters[0] == "y" ? !isYear && runs[0].length > 2 && !/^y/i.test(RF_shortDateFormat) : isYear && "dm".includes(letters[0])))
            return inOtherOrder();
        for (var at = 0; at < runs.length; at++) {
            var letter = letters[at] == "m" && runs[at].length < 3 && (letters[at - 1] == "h" || letters[at + 1] == "s") ? "i" : letters[at];
            rest = rest.replace(/^[\s\/.,:-]+/, "");
            var found = letter == "d" && runs[at].length > 2 ? /^[^\d\s]*/.exec(rest) : letter == "a" ? /^[^\d\s]+/.exec(rest) :
                letter == "y" ? /^(\d{4}|\d\d?)(?!\d)/.exec(rest) || new RegExp("^\\d{" + runs[at].length + "}").exec(rest) :
                letter == "f" ? /^\d{1,6}/.exec(rest) : /^\d\d?/.exec(rest) || (letter == "m" && /^[^\d\s\/.,:-]+/.exec(rest));
            if (!found && "dmy".includes(letter) && (letter != "y" || rest))
                return inOtherOrder();
            var word = found ? found[0] : letter == "y" ? String(RF_Today().year + 1900) : "";
            rest = rest.slice(word.length);
            if (letter == "a")
                parts.a = word && (word[0].toLowerCase() == "p" || word.toLowerCase() == RF_dateNames.pm.toLowerCase());
            else if (letter == "f")
                parts.f = +word.padEnd(6, "0");
            else if (letter == "y")
                parts.y = word.length > 2 ? +word : hasDate && +word == parts.y % 100 ? parts.y : +word + (word < 50 ? 2000 : 1900);
            else if (letter != "d" || runs[at].length < 3)
                parts[letter] = +word || (letter == "m" && this.monthOf(word)) || 0;
        }
        if (parts.a != null)
            parts.h = parts.h % 12 + (parts.a ? 12 : 0);
        var isLeft = rest.trim() && rest.trim() != mask.replace(/^[^]*[a-z]/i, "").trim();
        if (test != RF_IsTime && (isLeft || !RF_CheckedDate(parts.y, parts.m, parts.d)))
            return inOtherOrder();
        var date = [RF_Padded(parts.y, 4), RF_Padded(parts.m, 2), RF_Padded(parts.d, 2)].join("-");
        var time = [parts.h, parts.i, parts.s].map(part => RF_Padded(part, 2)).join(":") + (parts.f ? "." + RF_Padded(parts.f, 6) : "");
        if (test == RF_IsTime && isLeft) { // "14h05"
            var typed = this.time(text, true);
            return typed ? typed.toContext() : "?";
        }
        return test == RF_IsDate ? date : test == RF_IsTime ? time : date + " " + time;
    },
    // The date with the year first, or "?". Four digits are a year, first or last; day and month must tell themselves apart
    // then, or stand as the region has them.
    withWholeYear(text, time) {
        var [dayFirst, monthFirst] = ["dmy", "mdy"].map(order => /\d{4}/.test(text) ? this.read(text, order) : null);
        var isClear = !dayFirst || !monthFirst || dayFirst[0].dayNumber() == monthFirst[0].dayNumber();
        var isOfRegion = text.includes(RF_shortDateFormat.replace(/[dmy]/gi, "")[0]) || this.dotsTurnOrder(text, RF_shortDateFormat);
        var read = isClear ? dayFirst || monthFirst : isOfRegion ? this.read(text) : null;
        read = read || (this.read(text) ? null : this.read(text, RF_shortDateFormat, true));
        return !read ? "?" : [read[0], time && (read[1] || time)].filter(Boolean).map(part => part.toContext()).join(" ");
    },
    dotsTurnOrder(typed, pattern) { return /^[^.\/-]*\./.test(typed) && !pattern.includes(".") && this.lettersOf(pattern)[0] == "m"; },
    // The pattern in which a column's own text for a day is that day again.
    orderOf(write) {
        var day = new RF_DatetimeClass(101, 1, 3, 4, 5, 6), text = write(day);
        text = text.replace(RF_dateNames.months[1], "2").replace(RF_dateNames.shortMonths[1], "2"); // a name tells no order
        var sign = (/\d(\D)/.exec(text) || [])[1] || " ";
        return [RF_shortDateFormat, ...["dmy", "mdy", "ymd", "ydm"].map(order => [...order].join(sign))].find(order => {
            var read = this.read(text, order);
            return read && !this.dotsTurnOrder(text, order) && read[0].dayNumber() == day.dayNumber();
        });
    }
};
function RF_DateParse(text, order) { return (RF_DateInput.read(text, order) || [null])[0]; }
function RF_TimeParse(text) { return RF_DateInput.time(text) || (RF_DateInput.read(text) || [null, null])[1]; }
function RF_DatetimeParse(text, order) {
    var parts = RF_DateInput.read(text, order);
    return parts && new RF_DatetimeClass(parts[0], parts[1]);
}
function RF_IsDate(text, order) { return RF_DateParse(text, order) != null; }
function RF_IsTime(text) { return RF_TimeParse(text) != null; }
function RF_IsDatetime(text, order) { return RF_DatetimeParse(text, order) != null; }

// A month below a field, drawn into the page's frame for it.
var RF_Calendar = {
    open(rf, field, gob, row) {
        var frame = document.getElementById(rf.name + "_calFrame");
        if (!frame || !gob || !rf.rows[row])
            return;
        var held = rf.convert(gob, row, field.value).value || rf.rows[row][gob.column];
        frame.style.position = "fixed"; // a grid hides what reaches beyond it
        frame.title = "Calendar";
        RF_Page.openPopUp(field, frame);
        this.draw(frame.contentDocument, held && held.hasDate() ? held : RF_Today(), held, function (date) {
            RF_Page.closePopUp();
            var picked = held && held.hasTime() ? new RF_DatetimeClass(date, held) : date;
            rf.typed = field;
            field.value = gob.textOf(picked, rf.contextOf(row), true);
            field.focus();
            rf.acceptTyped(picked);
        });
    },
    draw(page, month, held, pick) {
        var table = page.createElement("table"), first = new RF_DateClass(month.year, month.month, 1);
        function cell(line, text, style, onClick) {
            var made = Object.assign(line.insertCell(), {textContent: text, onclick: onClick || null});
            made.style.cssText = style + (onClick ? ";cursor:pointer" : "");
            return made;
        }
        var turn = days => () => this.draw(page, RF_DateOfDay(first.dayNumber() + days) || month, held, pick);
        var line = table.insertRow(), head = "background:$#33619e;color:white;font-weight:bold";
        cell(line, "\u2039", head, turn(-1));
        cell(line, RF_dateNames.months[month.month] + " " + (month.year + 1900), head).colSpan = 5;
        cell(line, "\u203a", head, turn(31));
        line = table.insertRow();
        for (var weekday = 0; weekday < 7; weekday++)
            cell(line, RF_dateNames.shortDays[(RF_firstDayOfWeek + weekday) % 7].slice(0, 2), "color:$#595959");
        for (let place = 0; place < 42; place++) {
            let date = RF_DateOfDay(first.dayNumber() - (first.weekday() + 7 - RF_firstDayOfWeek) % 7 + place);
            line = place % 7 ? line : table.insertRow();
            var look = !date || date.month != month.month ? "color:$#767676" : held && date.dayNumber() == held.dayNumber() ? head : "";
            cell(line, date ? date.day : "", look, date && (() => pick(date)));
        }
        table.style.cssText = "width:100%;height:100vh;border:1px solid gray;border-spacing:0;background:white;font:11px sans-serif;text-align:center";
        table.onmousedown = event => event.preventDefault();
        page.body.style.margin = 0;
        page.body.replaceChildren(table);
    }
};
#es

#s RF_FormatDate
// The pieces of a format: texts, and runs of one letter. Null when it is no format for dates.
function RF_DatePieces(items, value, pieces) {
    var signsAt = (at, count) => items.slice(at, at + count).map(item => item.sign || "\0").join("").toLowerCase();
    for (var at = 0; at < items.length; at++) {
        var item = items[at], letter = signsAt(at, 1), last = pieces[pieces.length - 1], count = 1;
        if (item.name != null) {
            var general = !value.hasDate() ? RF_timeFormat : RF_shortDateFormat + (value.instant() && !value.isToday ? " " + RF_timeFormat : "");
            var named = new Map([["time", RF_timeFormat], ["longdate", RF_longDateFormat], ["shortdate", RF_shortDateFormat],
                                 ["date", RF_shortDateFormat], ["general", general]]).get(item.name);
            if (item.name == "time" && last && value.hasDate() && !value.hasTime()) {
                if (last == " ")
                    pieces.pop();
                return pieces;
            }
            if (!named || !RF_DatePieces(RF_ReadPattern(named, 1)[0], value, pieces))
                return null;
        } else if (item.color != null) {
            pieces.color = item.color;
        } else if (signsAt(at, 5) == "am/pm" || signsAt(at, 3) == "a/p") {
            pieces.push({letter: "a", count: count = signsAt(at, 3) == "a/p" ? 3 : 5, isLower: item.sign == "a"});
        } else if (/[a-z]/.test(letter) && !(item.sign == "T" && last) || (letter == "0" && last == "." && (pieces.at(-2) || {}).letter == "s")) {
            while (signsAt(at + count, 1) == letter)
                count++;
            if (!"dmyhsf0".includes(letter) || count > (letter == "f" || letter == "0" ? 6 : 4))
                return null;
            pieces.push({letter: letter == "0" ? "f" : letter, count: count});
        } else {
            pieces.push(item.sign || item.text);
        }
        at += count - 1;
    }
    return pieces;
}
function RF_FormatDate(format, value) {
    var sections = format ? RF_ReadPattern(format, 2) : null, hasColors = !!sections && sections.flat().some(item => item.color != null);
    if (value == null) {
        var items = (sections && sections[1]) || [];
        RF_formatColor = hasColors ? (items.find(item => item.color != null) || {color: 0}).color : null;
        return items.map(item => item.sign || item.text || "").join("");
    }
    var pieces = sections && RF_DatePieces(sections[0], value, []), parts = (pieces || []).filter(piece => piece.letter);
    if (!pieces || (!parts.length && /[#0@]/.test(format)))
        return RF_FormatDate(!value.hasDate() ? "[time]" : value.hasTime() && !value.isToday ? "[shortdate] [time]" : "[shortdate]", value);
    RF_formatColor = hasColors ? pieces.color || 0 : null;
    var hour = value.hour || 0, names = RF_dateNames;
    return pieces.map(function (piece) {
        var count = piece.count, index = parts.indexOf(piece), number = part => RF_Padded(part || 0, Math.min(count, 2));
        var isMinute = count <= 2 && ((parts[index - 1] || {}).letter == "h" || (parts[index + 1] || {}).letter == "s");
        if (!piece.letter || (!value.hasDate() && ("dy".includes(piece.letter) || (piece.letter == "m" && !isMinute))))
            return piece.letter ? "" : piece;
        switch (piece.letter) {
        case "d": return count <= 2 ? number(value.day) : (count == 3 ? names.shortDays : names.days)[value.weekday()];
        case "m": return count <= 2 ? number(isMinute ? value.min : value.month + 1) : (count == 3 ? names.shortMonths : names.months)[value.month];
        case "y": return count <= 2 ? RF_Padded((value.year + 1900) % 100, 2) : RF_Padded(value.year + 1900, 4);
        case "h": return number(parts.some(part => part.letter == "a") ? (hour + 11) % 12 + 1 : hour);
        case "s": return number(value.sec);
        case "f": return RF_Padded(value.microseconds || 0, 6).slice(0, count);
        }
        var half = (hour < 12 ? names.am : names.pm).slice(0, count == 3 ? 1 : undefined);
        return piece.isLower ? half.toLowerCase() : half;
    }).reduce((text, part, at) => text + (part == "." && text.endsWith(".") && pieces[at - 1].letter ? "" : part), ""); // after "Jan."
}
#es

#s RF_DaysAfter
function RF_DaysAfter(from, to) { return to.dayNumber() - from.dayNumber(); }
#es

#s RF_SecondsAfter
function RF_SecondsAfter(from, to) { return to.seconds() - from.seconds(); }
#es

#s RF_DatetimeToDate
function RF_DatetimeToDate(value) { return new RF_DateClass(value.year, value.month, value.day); }
#es

#s RF_DatetimeToTime
function RF_DatetimeToTime(value) { return value.hasTime() ? new RF_TimeClass(value.hour, value.min, value.sec, value.microseconds) : null; }
#es

#s RF_RelativeDate
function RF_RelativeDate(value, days) {
    var moved = RF_DateOfDay(value.dayNumber() + Math.trunc(days));
    return moved && value.hasTime() ? Object.assign(new RF_DatetimeClass(moved, value), {isToday: value.isToday}) : moved;
}
#es

#s RF_RelativeTime
function RF_RelativeTime(value, seconds) {
    var total = value.seconds() + Math.trunc(seconds);
    return total >= 0 && total < 86400 ? new RF_TimeClass(Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60, value.microseconds) : null;
}
#es

#s RF_DatetimeCompare
function RF_DatetimeCompare(a, b) {
    var areDays = (a.isToday && !b.hasTime()) || (b.isToday && !a.hasTime());
    return Math.sign(a.dayNumber() - b.dayNumber() || (areDays ? 0 : a.instant() - b.instant()));
}
#es

#s RF_DateCompare
function RF_DateCompare(a, b) { return Math.sign(a.dayNumber() - b.dayNumber()); }
#es

#s RF_TimeCompare
function RF_TimeCompare(a, b) { return Math.sign(a.instant() - b.instant()); }
#es

#s RF_DayNumber
function RF_DayNumber(value) { return value.weekday() + 1; }
#es

#s RF_DayName
function RF_DayName(value) { return RF_dateNames.days[value.weekday()]; }
#es
