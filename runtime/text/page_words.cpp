/*
 * Answers two questions from one fixed table with a row for each language: which row serves a
 * locale, and whether a word from a page is a yes or a no. The first cuts the locale down to its
 * language, renames a few codes and looks for that row; the second goes through the rows until one
 * matches. Fields are filled by their place, so the order within a row must stay that of
 * ShrPageWords, and a row may stop before totalBehind, which is then empty. The table is constant,
 * so references to its rows last as long as the program.
 */
#include "runtime/text/page_words.h"

#include "runtime/text/folding.h"

#include <unicode/uloc.h>

#include <algorithm>
#include <string>

namespace {

// Behind a colon a heading needs no case of its own: "Summe: Betrag", "Suma: Kwota".
constexpr ShrPageWords kWords[] = {
    {u"en", u"Yes", u"No", u"Total", u"Grand Total", u"Page # of #", u"# rows", u"Sum of ", u"Average of ",
     u"Count of ", u"Sums", u"Averages", u"Number of rows", u"in millions"},
    {u"de", u"Ja", u"Nein", u"Summe", u"Gesamtsumme", u"Seite # von #", u"Zeilen: #", u"Summe: ", u"Durchschnitt: ",
     u"Anzahl: ", u"Summen", u"Durchschnitte", u"Anzahl der Zeilen", u"in Millionen"},
    {u"fr", u"Oui", u"Non", u"Total", u"Total général", u"Page # sur #", u"Lignes : #", u"Somme : ", u"Moyenne : ",
     u"Nombre : ", u"Sommes", u"Moyennes", u"Nombre de lignes", u"en millions"},
    {u"es", u"Sí", u"No", u"Total", u"Total general", u"Página # de #", u"Filas: #", u"Suma: ", u"Promedio: ",
     u"Cantidad: ", u"Sumas", u"Promedios", u"Número de filas", u"en millones"},
    {u"it", u"Sì", u"No", u"Totale", u"Totale generale", u"Pagina # di #", u"Righe: #", u"Somma: ", u"Media: ",
     u"Numero: ", u"Somme", u"Medie", u"Numero di righe", u"in milioni"},
    {u"pt", u"Sim", u"Não", u"Total", u"Total geral", u"Página # de #", u"Linhas: #", u"Soma: ", u"Média: ",
     u"Contagem: ", u"Somas", u"Médias", u"Número de linhas", u"em milhões"},
    {u"nl", u"Ja", u"Nee", u"Totaal", u"Eindtotaal", u"Pagina # van #", u"Rijen: #", u"Som: ", u"Gemiddelde: ",
     u"Aantal: ", u"Sommen", u"Gemiddelden", u"Aantal rijen", u"in miljoenen"},
    {u"sv", u"Ja", u"Nej", u"Summa", u"Totalsumma", u"Sida # av #", u"Rader: #", u"Summa: ", u"Medelvärde: ",
     u"Antal: ", u"Summor", u"Medelvärden", u"Antal rader", u"i miljoner"},
    {u"da", u"Ja", u"Nej", u"I alt", u"Total i alt", u"Side # af #", u"Rækker: #", u"Sum: ", u"Gennemsnit: ",
     u"Antal: ", u"Summer", u"Gennemsnit", u"Antal rækker", u"i millioner", u"i alt"},
    {u"nb", u"Ja", u"Nei", u"Sum", u"Totalsum", u"Side # av #", u"Rader: #", u"Sum: ", u"Gjennomsnitt: ", u"Antall: ",
     u"Summer", u"Gjennomsnitt", u"Antall rader", u"i millioner"},
    {u"fi", u"Kyllä", u"Ei", u"Yhteensä", u"Kaikki yhteensä", u"Sivu # / #", u"Rivejä: #", u"Summa: ", u"Keskiarvo: ",
     u"Määrä: ", u"Summat", u"Keskiarvot", u"Rivien määrä", u"miljoonina", u"yhteensä"},
    {u"pl", u"Tak", u"Nie", u"Razem", u"Suma końcowa", u"Strona # z #", u"Wiersze: #", u"Suma: ", u"Średnia: ",
     u"Liczba: ", u"Sumy", u"Średnie", u"Liczba wierszy", u"w milionach"},
    {u"cs", u"Ano", u"Ne", u"Celkem", u"Celkový součet", u"Strana # z #", u"Řádky: #", u"Součet: ", u"Průměr: ",
     u"Počet: ", u"Součty", u"Průměry", u"Počet řádků", u"v milionech"},
    {u"sk", u"Áno", u"Nie", u"Spolu", u"Celkový súčet", u"Strana # z #", u"Riadky: #", u"Súčet: ", u"Priemer: ",
     u"Počet: ", u"Súčty", u"Priemery", u"Počet riadkov", u"v miliónoch"},
    {u"hu", u"Igen", u"Nem", u"Összesen", u"Végösszeg", u"Oldal: # / #", u"Sorok: #", u"Összeg: ", u"Átlag: ",
     u"Darab: ", u"Összegek", u"Átlagok", u"Sorok száma", u"millióban", u"összesen"},
    {u"ro", u"Da", u"Nu", u"Total", u"Total general", u"Pagina # din #", u"Rânduri: #", u"Sumă: ", u"Medie: ",
     u"Număr: ", u"Sume", u"Medii", u"Număr de rânduri", u"în milioane"},
    {u"tr", u"Evet", u"Hayır", u"Toplam", u"Genel Toplam", u"Sayfa # / #", u"Satır: #", u"Toplam: ", u"Ortalama: ",
     u"Adet: ", u"Toplamlar", u"Ortalamalar", u"Satır sayısı", u"milyon", u"toplamı"},
    {u"el", u"Ναι", u"Όχι", u"Σύνολο", u"Γενικό σύνολο", u"Σελίδα # από #", u"Γραμμές: #", u"Άθροισμα: ",
     u"Μέσος όρος: ", u"Πλήθος: ", u"Αθροίσματα", u"Μέσοι όροι", u"Πλήθος γραμμών", u"σε εκατομμύρια"},
    {u"ru", u"Да", u"Нет", u"Итого", u"Общий итог", u"Страница # из #", u"Строки: #", u"Сумма: ", u"Среднее: ",
     u"Количество: ", u"Суммы", u"Средние", u"Количество строк", u"в миллионах"},
    {u"uk", u"Так", u"Ні", u"Разом", u"Загальний підсумок", u"Сторінка # з #", u"Рядки: #", u"Сума: ", u"Середнє: ",
     u"Кількість: ", u"Суми", u"Середні", u"Кількість рядків", u"у мільйонах"},
    {u"he", u"כן", u"לא", u"סה״כ", u"סה״כ כללי", u"עמוד # מתוך #", u"שורות: #", u"סכום: ", u"ממוצע: ", u"מספר: ",
     u"סכומים", u"ממוצעים", u"מספר השורות", u"במיליונים"},
    {u"ja", u"はい", u"いいえ", u"合計", u"総計", u"# / # ページ", u"# 行", u"合計: ", u"平均: ", u"個数: ", u"合計",
     u"平均", u"行数", u"百万単位", u"合計"},
    {u"zh", u"是", u"否", u"合计", u"总计", u"第 # 页，共 # 页", u"# 行", u"求和: ", u"平均值: ", u"计数: ", u"合计",
     u"平均值", u"行数", u"百万", u"合计"},
    {u"ko", u"예", u"아니요", u"합계", u"총합계", u"# / # 페이지", u"# 행", u"합계: ", u"평균: ", u"개수: ", u"합계",
     u"평균", u"행 수", u"백만 단위", u"합계"},
    {u"zh-Hant", u"是", u"否", u"合計", u"總計", u"第 # 頁，共 # 頁", u"# 列", u"加總: ", u"平均值: ", u"計數: ",
     u"合計", u"平均值", u"列數", u"百萬", u"合計"},
    {u"bg", u"Да", u"Не", u"Общо", u"Общ сбор", u"Страница # от #", u"Редове: #", u"Сума: ", u"Средно: ", u"Брой: ",
     u"Суми", u"Средни стойности", u"Брой редове", u"в милиони"},
    {u"hr", u"Da", u"Ne", u"Ukupno", u"Sveukupno", u"Stranica # od #", u"Redci: #", u"Zbroj: ", u"Prosjek: ", u"Broj: ",
     u"Zbrojevi", u"Prosjeci", u"Broj redaka", u"u milijunima"},
    {u"sl", u"Da", u"Ne", u"Skupaj", u"Skupna vsota", u"Stran # od #", u"Vrstice: #", u"Vsota: ", u"Povprečje: ",
     u"Število: ", u"Vsote", u"Povprečja", u"Število vrstic", u"v milijonih"},
    {u"lt", u"Taip", u"Ne", u"Iš viso", u"Bendroji suma", u"Puslapis # iš #", u"Eilutės: #", u"Suma: ", u"Vidurkis: ",
     u"Kiekis: ", u"Sumos", u"Vidurkiai", u"Eilučių skaičius", u"milijonais"},
    {u"lv", u"Jā", u"Nē", u"Kopā", u"Pavisam kopā", u"Lapa # no #", u"Rindas: #", u"Summa: ", u"Vidēji: ", u"Skaits: ",
     u"Summas", u"Vidējās vērtības", u"Rindu skaits", u"miljonos"},
    {u"et", u"Jah", u"Ei", u"Kokku", u"Kõik kokku", u"Lehekülg # / #", u"Ridu: #", u"Summa: ", u"Keskmine: ", u"Arv: ",
     u"Summad", u"Keskmised", u"Ridade arv", u"miljonites", u"kokku"},
    {u"ca", u"Sí", u"No", u"Total", u"Total general", u"Pàgina # de #", u"Files: #", u"Suma: ", u"Mitjana: ",
     u"Nombre: ", u"Sumes", u"Mitjanes", u"Nombre de files", u"en milions"},
    {u"vi", u"Có", u"Không", u"Tổng", u"Tổng cộng", u"Trang # / #", u"Số dòng: #", u"Tổng: ", u"Trung bình: ",
     u"Số lượng: ", u"Tổng", u"Trung bình", u"Số dòng", u"triệu"},
    {u"id", u"Ya", u"Tidak", u"Total", u"Total keseluruhan", u"Halaman # dari #", u"Baris: #", u"Jumlah: ",
     u"Rata-rata: ", u"Banyaknya: ", u"Jumlah", u"Rata-rata", u"Jumlah baris", u"dalam jutaan"},
    {u"ar", u"نعم", u"لا", u"المجموع", u"المجموع الكلي", u"صفحة # من #", u"الصفوف: #", u"مجموع: ", u"متوسط: ", u"عدد: ",
     u"المجاميع", u"المتوسطات", u"عدد الصفوف", u"بالملايين"},
};

} // namespace

// The language of the page is not known here, so the rows are tried in the order of the table and
// the first match decides: "Nej" passes seven rows before the Swedish one makes it a no.
std::optional<bool> shrAnswerOnPages(std::u16string_view word) {
    // isYes keeps which of the two comparisons hit, while the condition holds for both. So one
    // return gives true for a yes and false for a no, and within a row yes is asked first.
    for (const ShrPageWords& words : kWords)
        if (const bool isYes = shrIsSameText(word, words.yes); isYes || shrIsSameText(word, words.no))
            return isYes;
    // No answer is something else than a no: shrReadYesOrNo goes on to further words when it gets
    // nothing here, but would stop at false.
    return std::nullopt;
}

// The language alone picks the row, so "de_AT" and "de_CH" share the German one; just Chinese
// looks at script and place as well. Case counts: "DE_de" matches no row and ends in English. The
// result refers to the table and not to the locale's text, which may go away after the call.
const ShrPageWords& shrPageWords(std::string_view locale) {
    // Ends before the first "_" or "-": "de_DE" gives "de", and a name without either stays whole.
    // Each char is widened by itself, which is enough for the ASCII of locale names. An empty name
    // gives an empty language, which no row has.
    std::u16string language(locale.begin(), std::ranges::find_if(locale, [](char c) { return c == '_' || c == '-'; }));
    // Both are codes for Norwegian, the second for Nynorsk, and the table has one Norwegian row,
    // under "nb". Without this step they would get English words.
    if (language == u"no" || language == u"nn")
        language = u"nb";
    // Searches the whole locale, since the language has already lost its script and place. It
    // finds them at any position, as in "zh_Hant_HK" and "zh-TW".
    const auto isOf = [&](std::string_view place) { return locale.find(place) != locale.npos; };
    // Traditional characters are told by their script or by the places that write them. The cut
    // above stops at a hyphen, so no locale gives "zh-Hant" by itself: this is the one way to that
    // row. "zh_CN" and "zh_SG" keep the plain "zh".
    if (language == u"zh" && (isOf("Hant") || isOf("TW") || isOf("HK") || isOf("MO")))
        language = u"zh-Hant";
    // Compares the language field of each row, so a new language needs nothing but its row, with
    // the code in the form that the steps above produce.
    const auto* const known = std::ranges::find(kWords, language, &ShrPageWords::language);
    // The row for unknown languages is found by its place, so English must stay the first of the
    // table.
    return known == std::end(kWords) ? kWords[0] : *known;
}

// Asks ICU at each call and keeps nothing, so a changed default locale shows in the next call.
const ShrPageWords& shrPageWords() {
    // ICU writes its names with underscores, like "de_DE", which the cut at the language
    // understands. The name is read just during this call.
    return shrPageWords(uloc_getDefault());
}
