// Which groups of a tree are folded, and which node is selected. The groups are the levels 0 to n - 1 and every row is
// a leaf at level n. Rows and levels count from 0.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

struct RFInstance;
struct RFRowsEvent;

struct RFTreeNode {
    int level = 0;
    int row = 0, endRow = 0; // its first row, and the one behind its last
    bool isCollapsed = false;

    bool operator==(const RFTreeNode& other) const { return level == other.level && row == other.row; }
};

class RFTreeNodes {
public:
    using Node = std::optional<RFTreeNode>;

    // For the rows as they are now. Null for a report without a tree, and while it shows criteria.
    static RFTreeNodes* of(RFInstance&);

    int leafLevel() const { return m_leafLevel; }
    bool hasBranches() const { return !m_levels.empty(); } // only a tree by groups has any
    Node nodeOf(int row, int level) const;                 // the one that holds the row
    Node parentOf(const RFTreeNode& node) const { return nodeOf(node.row, node.level - 1); }
    // The level of the deepest node of the row that can be seen: the first collapsed one, else the leaf.
    int shownLevel(int row) const;
    bool isShown(int row, int level) const { return level <= shownLevel(row); }
    // In the order in which they are seen. Nothing at the ends, and for a node that is folded away.
    Node NextShownNode(const RFTreeNode&) const;
    Node PreviousShownNode(const RFTreeNode&) const;

    // All branches from one level to another that hold any of the rows.
    void setCollapsed(bool isCollapsed, int firstLevel, int lastLevel, int firstRow, int endRow);
    Node selected() const { return nodeOf(m_selectedRow, m_selectedLevel); }
    void select(const Node&);

    // Branches stay open or closed when rows come, go, move or change. After a retrieve they are as the definition
    // says, and after sorting as well, unless people expect to find their branches as they left them.
    void rowsChanged(const RFInstance&, const RFRowsEvent&);
    void markStale() { m_isStale = true; }

private:
    struct Branch {
        int row;
        bool isCollapsed;
        bool wasSet = false; // by a user or the host; otherwise it is as the definition says
    };
    using Branches = std::vector<Branch>;

    void rebuild(RFInstance&);
    void openAround(int row);
    static size_t indexOf(const Branches&, int row);
    Node outermostFrom(int row) const;

    std::vector<Branches> m_levels;
    std::vector<int32_t> m_rowIds; // of the rows that the branches were found for
    int m_leafLevel = 0, m_firstCollapsedLevel = 0;
    int m_selectedRow = -1, m_selectedLevel = 0;
    bool m_isStale = true;
};

// The marked node holds others: the arrow keys open and close it.
bool rfTreeHasMarkedBranch(RFInstance&);
// True for every row of a report that is no tree.
bool rfTreeIsRowShown(RFInstance&, int row);
// Opens the branches around the row, so that people see it, unless the host refuses.
void rfOpenBranchesAround(RFInstance&, int row);
