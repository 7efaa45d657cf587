// Who the driver is. It opens before the driver has started, too.
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

static constexpr std::array Items{Label("Orvik Electronics Inc."), Text("#0"), Ok, Cancel};

constinit const DriverDialog dialogs::About{{"ABOUTDIALOG", "About", Items}, StartPlain<DialogId::About>};
