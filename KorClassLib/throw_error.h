// Every failure of the driver is an ISIS error code, thrown here as a plain int
#pragma once
#include <source_location>

namespace PixError {
// Of the scanner and its pages
constexpr int NotReady = -4400, NoPage = -4401, ScannerParameter = -4408, TimedOut = -4410, Jam = -4426,
              CoverOpen = -4429, Lamp = -4430, Hardware = -4431, NoConnection = -4437, WrongState = -4438,
              DoubleFeed = -4619, Staple = -4707, ScannerMemoryFull = -4708, OtherFeedError = -4709, Skew = -4710,
              TooManySheets = -4761, TooFewSheets = -4762, NoInk = -4791;
// Of the way to the scanner
constexpr int CommandPending = -4556, CommandAborted = -4557, InvalidRequest = -4558, NoAdapter = -4559,
              NoDevice = -4560, DeviceReserved = -4579, DeviceLocked = -1111;
constexpr int CommandFailed = -4561; // its sense data tell why
// No failures, but the end of a piece of work
constexpr int BatchSeparation = -4464, EndOfZone = -4522, EndOfImage = -4700;
constexpr int EndOfBatch = -4799; // of pages, with sheets in the feeder: the next scan goes on, and no host hears of it
// Of the driver and its host
constexpr int Software = -4433, NoMemory = -4500, Parameter = -4501, NoSuchTag = -4502, Unknown = -4523,
              Cancelled = -4526, DriverBusy = -4539, CancelledAtPanel = -4701, NoLibrary = -4702,
              IllegalLibrary = -4703, NoScanner = -4536,
              PipeMode = -4587; // the pipe may only ask who the driver is
// To the panel on the screen
constexpr int NotSupported = -4403, EmptyImage = -4463, NotStarted = -4519, Refused = -4542;
// Of files
constexpr int NoFile = -4510, CannotWrite = -4512, CannotOpen = -4515, CannotSeek = -4517, CannotRead = -4546,
              PastEnd = -4705;
} // namespace PixError

[[noreturn]] void ThrowError(int code, std::source_location where = std::source_location::current());

// For catch (...) where the host or another thread must learn of any failure: the code of the exception in hand
int CaughtError();

// Told of every throw before it happens; null: nobody. The driver's log listens here.
void SetThrowLog(void (*write)(int code, const std::source_location& where));
