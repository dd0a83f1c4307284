// Text fields, lists and boxes of dialogs, as screen readers need them.
#pragma once

class QComboBox;
class QDialog;
class QLineEdit;

// Qt describes the attributes of a field letter by letter, so that readers leave out its last one.
void cvSpeakWholeText(QLineEdit&);
// Qt tells the label of a list, but neither its choice nor a new one.
void cvSpeakChoice(QComboBox&);
// A box that comes without the keys is silent, unless it is a notification.
void cvSpeakOnceShown(QDialog&);
