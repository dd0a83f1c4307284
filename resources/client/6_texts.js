// Texts. Places count from 1, and each function gives what the engine's gives.

#s StringManagement
function RF_StringParse(text) { return text; }
function RF_IsString(text) { return typeof text == "string"; }
function RF_Char(code) { return RF_Integer(code) & 0xFFFF ? String.fromCharCode(RF_Integer(code)) : ""; }
function RF_Pos(text, wanted, start) { return wanted ? text.indexOf(wanted, Math.min(Math.max(start || 1, 1), 32767) - 1) + 1 : 0; }
function RF_LastPos(text, wanted, end) { return wanted ? text.substring(0, end).lastIndexOf(wanted) + 1 : 0; }
// Blanks at the end do not count.
function RF_TextCompare(a, b) {
    [a, b] = [a, b].map(text => text.replace(/ +$$/, ""));
    return a == b ? 0 : a.localeCompare(b, RF_language) || (a < b ? -1 : 1);
}
// Patterns know . [] * + ? and the signs of beginning and end; a backslash takes the meaning from one of them.
function RF_ConvertMatch(pattern) {
    var letter = c => "\\u" + RF_Padded(c.charCodeAt(c.length - 1).toString(16), 4), isPattern = true;
    var source = pattern.replace(/^\^|\$$$$|(?:\[(\^?)(\\?[^](?:\\[^]|[^\\\]])*)\]|(\\?[^]))([*+?]?)/g, function (all, not, set, c, repeated) {
        isPattern = isPattern && !/^[*+?[\\]$$/.test(c);
        return set ? "[" + not + set.replace(/\\?[^]/g, each => each == "-" ? each : letter(each)) + "]" + repeated :
            c ? (c == "." ? c : letter(c)) + repeated : all;
    });
    return isPattern ? new RegExp(source, "s") : /[]/;
}
#es

#s RF_FormatString
// Every "@" takes a character, the last one all that are left.
function RF_FormatString(format, value) {
    var sections = format ? RF_ReadPattern(format, 2) : null, isPlace = item => item.sign == "@" || item.name == "general";
    var places = sections ? sections[0].filter(isPlace).length : 0;
    var isSound = sections && sections.flat().every(item => item.name == null || isPlace(item)) &&
        (places || !sections[0].some(item => /[a-z0#]/i.test(item.sign || "")));
    var items = !isSound ? [{sign: "@"}] : sections[value == null ? 1 : 0] || [], next = 0;
    RF_formatColor = isSound && sections.flat().some(item => item.color) ? (items.find(item => item.color) || {color: 0}).color : null;
    return items.map(item => !isPlace(item) ? item.sign || item.text || "" : value == null ? "" :
        ++next >= places || !isSound ? value.slice(next - 1) : value[next - 1] || " ").join("");
}
#es

#s RF_LeftTrim
function RF_LeftTrim(text) { return text.replace(/^ +/, ""); }
#es

#s RF_RightTrim
function RF_RightTrim(text) { return text.replace(/ +$$/, ""); }
#es

#s RF_ConvertLike
// "%" stands for any characters and "_" for one. Two runs side by side, or an escape at the end, fit nothing.
function RF_ConvertLike(pattern, escape) {
    var source = "";
    escape = (escape || "")[0];
    for (var at = 0; at < pattern.length; at++) {
        var isEscaped = pattern[at] == escape, c = pattern[at += isEscaped];
        if (c == null || (!isEscaped && c == "%" && source.endsWith("*")))
            return /[]/;
        source += !isEscaped && c == "%" ? ".*" : !isEscaped && c == "_" ? "." : "\\u" + RF_Padded(c.charCodeAt(0).toString(16), 4);
    }
    return new RegExp("^" + source + "$$", "s");
}
#es

#s RF_Fill
function RF_Fill(pattern, count) { return count <= -1 || count >= 32001 ? null : "".padEnd(count, pattern); }
#es

#s RF_Mid
function RF_Mid(text, start, count) { return text.substring(start - 1).substring(0, count); }
#es

#s RF_Replace
function RF_Replace(text, start, count, replacement) {
    return text.substring(0, start - 1) + replacement + text.substring(start - 1).substring(count);
}
#es

#s RF_Right
function RF_Right(text, count) { return count <= -1 ? text : text.substring(text.length - Math.trunc(count)); }
#es

#s RF_Space
function RF_Space(count) { return count > 1e7 ? null : " ".repeat(Math.max(count, 1)); }
#es

#s RF_WordCap
function RF_WordCap(text) {
    var capitals = RF_Upper(text);
    return RF_Lower(text).replace(/(?<![^ ])[^ ]/g, (c, at) => capitals[at]);
}
#es
