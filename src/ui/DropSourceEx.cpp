#include "ui/DropSourceEx.h"

TDragResult TDropFileSource::Execute() {
    return drCancel;
}
