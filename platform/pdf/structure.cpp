/*
 * Gathers elements and the marks of pages, and writes them as a tree once all are known. Elements
 * have to be added before the pages that name them, and parents before their children. write()
 * first decides which elements get an object and hangs each into its parent's list, then writes
 * their bodies and the way back from marks to elements. Places in m_elements serve as links
 * because the vector grows. As the lists of kids are extended on the way, write() is meant for one
 * call at the end.
 */
#include "platform/pdf/structure.h"

namespace cvpdf {
namespace {

std::string nameOf(const CVElement& element) {
    switch (element.kind) {
    case CVElementKind::section:
        return "Sect";
    case CVElementKind::heading:
        // PDF has headings down to H6, so a level of 8 becomes H6.
        return "H" + std::to_string(std::min(element.level, 6));
    case CVElementKind::paragraph:
        return "P";
    case CVElementKind::span:
        return "Span";
    case CVElementKind::picture:
        return "Figure";
    case CVElementKind::table:
        return "Table";
    case CVElementKind::row:
        return "TR";
    case CVElementKind::headerCell:
    case CVElementKind::lineHeaderCell:
        return "TH";
    case CVElementKind::cell:
        return "TD";
    }
    return "P";
}

// Also cells that are empty keep the others in their columns.
bool isCell(const CVElement& element) {
    return element.kind == CVElementKind::cell || element.kind == CVElementKind::headerCell ||
           element.kind == CVElementKind::lineHeaderCell;
}

std::string_view scopeOf(const CVElement& element) {
    return element.kind == CVElementKind::headerCell       ? "/Scope/Column"
           : element.kind == CVElementKind::lineHeaderCell ? "/Scope/Row"
                                                           : "";
}

} // namespace

std::size_t Structure::add(const CVElement& element, std::size_t parent) {
    m_elements.push_back({element, parent});
    return m_elements.size() - 1;
}

void Structure::addElements(std::span<const CVElement> elements) {
    // Number 0 is the document, so the first element added is number 1. Entered one at a time, an
    // element can be the parent of a later one in the same span.
    for (const CVElement& element : elements)
        m_numbered.push_back(add(element, m_numbered[std::size_t(element.parent)]));
}

void Structure::addPage(int page, std::span<const int> markedElements) {
    std::vector<std::size_t>& marked = m_pages.emplace_back();
    // 0 means not made yet: that place belongs to the document, so no paragraph can have it.
    std::size_t whole = 0;
    for (const int number : markedElements) {
        if (number == kWholePage && whole == 0)
            whole = add({}, 0);
        const std::size_t place = number == kWholePage ? whole : m_numbered[std::size_t(number)];
        // Taken only now, since add may have moved the elements.
        Element& element = m_elements[place];
        const std::string mark = std::to_string(marked.size());
        // The first page with a mark becomes the element's own, and marks on it are plain numbers.
        // Those on later pages have to name their page: mark 3 on page object 12 and mark 0 on 15
        // give a 3, then a dictionary with 15 and 0.
        element.page = element.page > 0 ? element.page : page;
        element.kids +=
            element.page == page ? mark + " " : "<< /Type /MCR /Pg " + reference(page) + " /MCID " + mark + " >> ";
        marked.push_back(place);
    }
}

// Parents stand before their children, and those in the order of reading.
void Structure::giveObjects(Objects& objects) {
    // Going backwards meets all children before their parent, so one pass carries marks up to the
    // document. Words without any mark do not keep an element.
    std::vector<bool> speaks(m_elements.size());
    for (std::size_t i = m_elements.size(); i-- > 0;) {
        speaks[i] = speaks[i] || !m_elements[i].kids.empty();
        if (speaks[i])
            speaks[m_elements[i].parent] = true;
    }
    m_elements[0].object = objects.reserve();
    // Going forwards gives a parent its object before its children ask for it. An empty cell stays
    // only if its row does, and a row of nothing but empty cells goes. The end is the old size, as
    // join appends parts that have their objects already.
    for (std::size_t i = 1; i < speaks.size(); ++i)
        if (speaks[i] || (isCell(m_elements[i].told) && m_elements[m_elements[i].parent].object > 0))
            join(i, objects);
}

void Structure::join(std::size_t place, Objects& objects) {
    std::size_t parent = m_elements[place].parent;
    const std::size_t before = m_elements[parent].children++;
    // The first children stand in the parent's own list. After that, each full count opens a new
    // part: with a limit of 100, child 100 opens one that takes 100 to 199.
    if (before >= kLongestList) {
        if (before % kLongestList == 0) {
            const int part = objects.reserve();
            m_elements[parent].kids += reference(part) + " ";
            m_elements[parent].lastPart = m_elements.size();
            // May move all elements, which is why this works with places and not with references.
            m_elements.push_back({.parent = parent, .object = part, .isPart = true});
        }
        // The child's parent changes as well, so that its body points to the part that lists it.
        parent = m_elements[place].parent = m_elements[parent].lastPart;
    }
    m_elements[place].object = objects.reserve();
    m_elements[parent].kids += reference(m_elements[place].object) + " ";
}

std::string Structure::bodyOf(const Element& element) const {
    const CVElement& told = element.told;
    // Few blanks: a long list has a hundred thousand cells.
    std::string body =
        "<</S/" + (element.isPart ? "NonStruct" : nameOf(told)) + "/P " + reference(m_elements[element.parent].object);
    if (element.page > 0)
        body += "/Pg " + reference(element.page);
    // Words describe a picture, but replace the text of other elements.
    if (!told.words.empty())
        body += (told.kind == CVElementKind::picture ? "/Alt" : "/ActualText") + textString(told.words);
    // Only cells with a scope or several columns need attributes: a column header over three gets
    // /Scope/Column/ColSpan 3.
    if (const std::string_view scope = scopeOf(told); !scope.empty() || told.columns > 1)
        body.append("/A<</O/Table")
            .append(scope)
            .append(told.columns > 1 ? "/ColSpan " + std::to_string(told.columns) : "")
            .append(">>");
    if (!element.kids.empty())
        body += "/K[" + element.kids + "]";
    return body + ">>";
}

std::string Structure::writeMarks(Objects& objects) const {
    constexpr std::size_t kPages = 1000; // of a branch
    std::string branches;
    // 2500 pages make branches for 0 to 999, 1000 to 1999 and 2000 to 2499.
    for (std::size_t first = 0; first < m_pages.size(); first += kPages) {
        const std::size_t end = std::min(first + kPages, m_pages.size());
        std::string marks;
        for (std::size_t page = first; page < end; ++page) {
            marks += std::to_string(page) + " [";
            // The position in this list is the number of the mark, as addPage counted them.
            // Elements with marks always have an object by now.
            for (const std::size_t element : m_pages[page])
                marks += reference(m_elements[element].object) + " ";
            marks += "] ";
        }
        const std::string limits = std::to_string(first) + " " + std::to_string(end - 1);
        branches += reference(objects.add("<< /Limits [" + limits + "] /Nums [" + marks + "] >>")) + " ";
    }
    return "<< /Kids [" + branches + "] >>";
}

std::string Structure::write(Objects& objects) {
    // Has to come first: bodies and marks refer to the objects given here.
    giveObjects(objects);
    // The size is read after giveObjects, so the parts are written too. The document is left to
    // the end because its parent is the root.
    for (std::size_t i = 1; i < m_elements.size(); ++i)
        if (m_elements[i].object > 0)
            objects.write(m_elements[i].object, bodyOf(m_elements[i]));
    const std::string marks = writeMarks(objects);
    const int root = objects.reserve(), document = m_elements[0].object;
    objects.write(document, "<< /S /Document /P " + reference(root) + " /K [" + m_elements[0].kids + "] >>");
    objects.write(root, "<< /Type /StructTreeRoot /K " + reference(document) + " /ParentTree " + marks +
                            " /ParentTreeNextKey " + std::to_string(m_pages.size()) + " >>");
    return " /StructTreeRoot " + reference(root) +
           " /MarkInfo << /Marked true >> /ViewerPreferences << /DisplayDocTitle true >>";
}

} // namespace cvpdf
