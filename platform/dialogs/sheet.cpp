/*
 * Wraps a tabbed dialog whose page changes, OK and Apply are put to an owner object. Pages are
 * added first; then running the sheet enters the first page and blocks until the dialog closes.
 * The current page must hand over its entries before another page, OK or Apply goes ahead, and a
 * refusal keeps the user on it.
 */
#include "platform/dialogs/sheet.h"

#include "platform/dialogs/modal.h"
#include "resources/dialogs/template.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QTabWidget>

class CVSheet::Frame : public QDialog {
public:
    Frame(CVSheetOwner& owner, bool hasHelp) : m_owner(owner) {
        auto* whole = new QVBoxLayout(this);
        tabs->setObjectName(QString::number(kSheetTabs));
        whole->addWidget(tabs);
        whole->addLayout(m_foot);
        m_foot->addStretch();
        addButton(kOkButton, u"OK", [this] {
            if (apply())
                accept();
        })->setDefault(true);
        addButton(kCancelButton, u"Cancel", [this] { reject(); });
        applyButton = addButton(kApplyButton, u"&Apply", [this] { apply(); });
        applyButton->setEnabled(false);
        if (hasHelp)
            addButton(kSheetHelpButton, u"&Help", [this] { m_owner.help(m_page); });
        connect(tabs, &QTabWidget::currentChanged, this, [this](int page) {
            // Qt also reports the first tab that is added, before the sheet is visible, and the
            // index that enter() sets, when m_page already equals it. If page 1 refuses to give
            // way to 2, the index goes back to 1, and that asks nobody again.
            if (isVisible() && page != m_page)
                m_owner.takeEntries(m_page) ? enter(page) : tabs->setCurrentIndex(m_page);
        });
    }

    void enter(int page) {
        // Set before the index changes, so that the handler above stays quiet. Page 7 of three
        // tabs becomes 2; without tabs it is 0.
        m_page = std::clamp(page, 0, std::max(tabs->count() - 1, 0));
        tabs->setCurrentIndex(m_page);
        m_owner.entered(m_page);
    }

    QTabWidget* const tabs = new QTabWidget;
    QPushButton* applyButton;

private:
    QPushButton* addButton(int id, std::u16string_view text, std::function<void()> action) {
        auto* button = new QPushButton(cvQtText(text));
        button->setObjectName(QString::number(id));
        m_foot->addWidget(button);
        connect(button, &QPushButton::clicked, this, std::move(action));
        return button;
    }

    bool apply() {
        if (!m_owner.takeEntries(m_page) || !m_owner.apply())
            return false;
        applyButton->setEnabled(false);
        return true;
    }

    CVSheetOwner& m_owner;
    QHBoxLayout* const m_foot = new QHBoxLayout;
    int m_page = 0;
};

CVSheet::CVSheet(std::u16string_view title, CVSheetOwner& owner, bool hasHelp)
    : m_frame(std::make_unique<Frame>(owner, hasHelp)) {
    m_frame->setWindowTitle(cvQtText(title));
}

CVSheet::~CVSheet() = default;

CVParent CVSheet::addPage(std::u16string_view title) {
    auto* page = new QWidget;
    m_frame->tabs->addTab(page, cvQtText(title));
    return CVParent::ofWidget(page);
}

void CVSheet::setChanged(bool isChanged) {
    m_frame->applyButton->setEnabled(isChanged);
}

bool CVSheet::run(int firstPage, const CVParent& owner) {
    m_frame->enter(firstPage);
    // Cancel gives false even if Apply has succeeded before.
    return cvRunModal(*m_frame, owner) == QDialog::Accepted;
}
