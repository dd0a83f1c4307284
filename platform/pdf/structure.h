// The tree of what a document says, for readers that do not go by places on the paper. Each element knows the marked
// parts of the pages' content that belong to it.
#pragma once

#include "platform/draw/structure.h"
#include "platform/pdf/objects.h"

#include <span>
#include <vector>

namespace cvpdf {

class Structure {
public:
    // Stands for an element where the painter of a page tells none: all of its text is one paragraph then.
    static constexpr int kWholePage = -1;

    void addElements(std::span<const CVElement> elements);
    // Which element each of the marks in the page's content belongs to.
    void addPage(int page, std::span<const int> markedElements);
    std::string write(Objects& objects); // gives entries of the catalog

private:
    struct Element {
        CVElement told;
        std::size_t parent = 0;
        int page = 0;     // where it begins
        int object = 0;   // none: it says nothing, and is left out
        std::string kids; // its marks, then the elements in it
        std::size_t children = 0;
        std::size_t lastPart = 0; // of more children than a list may hold
        bool isPart = false;      // such a part, through which readers look
    };

    std::size_t add(const CVElement& element, std::size_t parent);
    void giveObjects(Objects& objects);
    void join(std::size_t place, Objects& objects);
    std::string writeMarks(Objects& objects) const; // a tree: who owns the marks of each page
    std::string bodyOf(const Element& element) const;

    std::vector<Element> m_elements{1};            // the document itself is the first
    std::vector<std::size_t> m_numbered{0};        // the places of those that painters know by number
    std::vector<std::vector<std::size_t>> m_pages; // the elements of their marks
};

} // namespace cvpdf
