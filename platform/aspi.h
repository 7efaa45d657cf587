// ASPI for Win32: the request blocks that wnaspi32.dll takes, and its functions, found with GetProcAddress.
#pragma once
#include <cstddef>

#include "platform/windows.h"

constexpr BYTE SC_HA_INQUIRY = 0, SC_EXEC_SCSI_CMD = 2, SC_ABORT_SRB = 3, SC_RESCAN_SCSI_BUS = 7,
               SC_GETSET_TIMEOUTS = 8;
constexpr BYTE SS_PENDING = 0, SS_COMP = 1, SS_ABORTED = 2, SS_ERR = 4, SS_INVALID_CMD = 0x80, SS_INVALID_HA = 0x81,
               SS_NO_DEVICE = 0x82, SS_INVALID_SRB = 0xE0, SS_BUFFER_TO_BIG = 0xE6;
constexpr BYTE SRB_DIR_IN = 0x08, SRB_DIR_OUT = 0x10, SRB_EVENT_NOTIFY = 0x40;
constexpr BYTE TARGET_GOOD = 0, TARGET_CHECK = 2, TARGET_BUSY = 8, TARGET_RESERVED = 0x18;

// Every block begins like this one. The status is SS_PENDING until the request has ended.
struct SRB_Header {
    BYTE SRB_Cmd, SRB_Status, SRB_HaId, SRB_Flags;
    DWORD SRB_Hdr_Reserved;
};

struct SRB_HAInquiry {
    BYTE SRB_Cmd, SRB_Status, SRB_HaId, SRB_Flags;
    DWORD SRB_Hdr_Reserved;
    BYTE HA_Count;
    BYTE HA_SCSI_ID; // 0xFF: there is no such adapter
    char HA_ManagerId[16];
    char HA_Identifier[16];
    BYTE HA_Unique[16]; // little-endian: [0-1] alignment mask, [4-7] largest transfer, [8-11] pages of 4096 and one
    BYTE HA_Reserved[2];
};

struct SRB_ExecSCSICmd {
    BYTE SRB_Cmd, SRB_Status, SRB_HaId, SRB_Flags;
    DWORD SRB_Hdr_Reserved;
    BYTE SRB_Target, SRB_Lun;
    WORD SRB_Reserved1;
    DWORD SRB_BufLen;
    BYTE* SRB_BufPointer;
    BYTE SRB_SenseLen, SRB_CDBLen, SRB_HaStat, SRB_TargStat;
    HANDLE SRB_PostProc; // the event to signal, with SRB_EVENT_NOTIFY
    BYTE SRB_Reserved2[20];
    BYTE CDBByte[16];
    BYTE SenseArea[32];
};

struct SRB_GetSetTimeouts {
    BYTE SRB_Cmd, SRB_Status, SRB_HaId, SRB_Flags;
    DWORD SRB_Hdr_Reserved;
    BYTE SRB_Target, SRB_Lun;
    WORD SRB_Reserved1;
    DWORD SRB_Timeout; // seconds
};

struct SRB_Abort {
    BYTE SRB_Cmd, SRB_Status, SRB_HaId, SRB_Flags;
    DWORD SRB_Hdr_Reserved;
    void* SRB_ToAbort; // the request block of the command
};

using SRB_RescanPort = SRB_Header;

static_assert(sizeof(SRB_HAInquiry) == 60 && offsetof(SRB_HAInquiry, HA_SCSI_ID) == 9 &&
              offsetof(SRB_HAInquiry, HA_Identifier) == 26 && offsetof(SRB_HAInquiry, HA_Unique) == 42);
static_assert(sizeof(void*) != 4 ||
              (sizeof(SRB_ExecSCSICmd) == 96 && offsetof(SRB_ExecSCSICmd, SRB_BufLen) == 12 &&
               offsetof(SRB_ExecSCSICmd, SRB_SenseLen) == 20 && offsetof(SRB_ExecSCSICmd, SRB_PostProc) == 24 &&
               offsetof(SRB_ExecSCSICmd, CDBByte) == 48 && offsetof(SRB_ExecSCSICmd, SenseArea) == 64));

using GetASPI32SupportInfoFunction = DWORD (*)(); // adapters in the low byte, SS_COMP in the next one
using SendASPI32CommandFunction = DWORD (*)(void* request);

// Memory that the layer lends for large transfers. Not every version exports GetASPI32Buffer and FreeASPI32Buffer.
struct ASPI32BUFF {
    BYTE* pointer;
    DWORD length, zeroFill, reserved;
};
static_assert(sizeof(void*) != 4 || sizeof(ASPI32BUFF) == 16);

using ASPI32BufferFunction = BOOL (*)(ASPI32BUFF* buffer);
