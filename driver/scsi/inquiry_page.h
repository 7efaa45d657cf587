// The maker's own page of INQUIRY, as the driver keeps it
#pragma once
#include "driver/scsi/command_set.h"
#include "driver/scsi/inquiry_info.h"

InquiryInfo DecodeInquiryPage(const Command<InquiryPageF0Data>& page); // without the flags that a family derives
