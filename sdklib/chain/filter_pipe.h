// The last module of a filter chain: it turns what the chain puts out into messages for the driver's queue.
#pragma once
#include "sdklib/dispatch/module_record.h"

// The host system's runtime hands the driver over with message PixDrv::StartDriver.
int FiltMini(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);
