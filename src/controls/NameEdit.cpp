#include "controls/NameEdit.h"

TNameColor RecentColors[RecentCount], RecentNames[RecentCount];
String PresetsFileName;

bool ShowNameEdit(int, int, const String&, String&, int, int) {
    return false;
}
bool ShowNameEditColor(int, int, const String&, String&, int&, int, int) {
    return false;
}
bool ShowNameEditEx(int, int, const String&, String&, int&, int&, int&, int, int) {
    return false;
}
double EditAutomationValue(double value) {
    return value;
}
