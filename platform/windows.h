// The part of the Windows interface that this system uses. Paths keep their Windows form; the folder that stands
// for the machine's drives is named by PLATFORM_ROOT (see testing.h).
#pragma once
#include <pthread.h>

#include <cstddef>
#include <cstdint>

#define WINAPI
#define CALLBACK
// Macros, because the headers of codecs define the same two names when nobody else has.
#ifndef TRUE
#define TRUE 1
#endif
#ifndef FALSE
#define FALSE 0
#endif

// ---- Types ----
using BOOL = int;
using INT = int;
using UINT = unsigned int;
using BYTE = unsigned char;
using WORD = unsigned short;
using SHORT = short;
using LONG = int;
using ULONG = unsigned;
using DWORD = unsigned;
using LONGLONG = long long;
using HRESULT = int;
using LRESULT = intptr_t;
using LPARAM = intptr_t;
using WPARAM = uintptr_t;
using ATOM = WORD;
using COLORREF = DWORD;
using WCHAR = char16_t;
using LPSTR = char*;
using LPCSTR = const char*;
using LPWSTR = WCHAR*;
using LPCWSTR = const WCHAR*;
using LPVOID = void*;
static_assert(sizeof(LONG) == 4, "numbers have 32 bits, whatever an address has");

using HANDLE = void*;
using HGLOBAL = void*;
using HGDIOBJ = void*;
using HKEY = struct RegistryKeyHandle*;
using HINSTANCE = struct ModuleHandle*;
using HMODULE = HINSTANCE;
using HRSRC = struct ResourceHandle*;
using HWND = struct WindowHandle*;
using HMENU = struct MenuHandle*;
using HDC = struct DeviceContextHandle*;
using HPEN = struct PenHandle*;
using HBRUSH = struct BrushHandle*;
using HBITMAP = struct BitmapHandle*;
using HICON = struct IconHandle*;
using HCURSOR = HICON;

using FARPROC = void (*)(); // cast to the function's real type
using WNDPROC = LRESULT (*)(HWND, UINT, WPARAM, LPARAM);
using TIMERPROC = void (*)(HWND window, UINT message, UINT id, DWORD tick);

struct POINT {
    LONG x, y;
};
struct SIZE {
    LONG cx, cy;
};
struct RECT {
    LONG left, top, right, bottom;
};
struct LARGE_INTEGER {
    LONGLONG QuadPart;
};
struct FILETIME {
    DWORD dwLowDateTime, dwHighDateTime;
};
struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};
struct GUID {
    DWORD Data1;
    WORD Data2, Data3;
    BYTE Data4[8];
};
using CLSID = GUID;
using IID = GUID;
struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;
};

// ---- Errors ----
constexpr DWORD ERROR_SUCCESS = 0, ERROR_FILE_NOT_FOUND = 2, ERROR_PATH_NOT_FOUND = 3, ERROR_ACCESS_DENIED = 5,
                ERROR_INVALID_HANDLE = 6, ERROR_NOT_ENOUGH_MEMORY = 8, ERROR_NO_MORE_FILES = 18,
                ERROR_SHARING_VIOLATION = 32, ERROR_LOCK_VIOLATION = 33, ERROR_FILE_EXISTS = 80,
                ERROR_INVALID_PARAMETER = 87, ERROR_DISK_FULL = 112, ERROR_INSUFFICIENT_BUFFER = 122,
                ERROR_INVALID_NAME = 123, ERROR_MOD_NOT_FOUND = 126, ERROR_PROC_NOT_FOUND = 127, ERROR_NOT_LOCKED = 158,
                ERROR_ALREADY_EXISTS = 183, ERROR_MORE_DATA = 234, ERROR_NO_MORE_ITEMS = 259,
                ERROR_INVALID_ADDRESS = 487, ERROR_TOO_MANY_POSTS = 298, ERROR_CANCELLED = 1223,
                ERROR_INVALID_WINDOW_HANDLE = 1400, ERROR_INVALID_MENU_HANDLE = 1401, ERROR_INVALID_THREAD_ID = 1444,
                ERROR_RESOURCE_NAME_NOT_FOUND = 1814;
constexpr HRESULT S_OK = 0, S_FALSE = 1, E_FAIL = -2147467259;
constexpr HRESULT REGDB_E_CLASSNOTREG = -2147221164, CO_E_NOTINITIALIZED = -2147221008;

DWORD GetLastError();
void SetLastError(DWORD error);
constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000, FORMAT_MESSAGE_IGNORE_INSERTS = 0x200;
DWORD FormatMessageA(DWORD flags, const void* source, DWORD error, DWORD language, LPSTR text, DWORD size, void*);

// ---- Memory ----
constexpr UINT GMEM_FIXED = 0, GMEM_MOVEABLE = 2, GMEM_ZEROINIT = 0x40, GHND = 0x42, GPTR = 0x40;
HGLOBAL GlobalAlloc(UINT flags, std::size_t size);
void* GlobalLock(HGLOBAL block);
BOOL GlobalUnlock(HGLOBAL block);
HGLOBAL GlobalFree(HGLOBAL block); // null: released
UINT GlobalFlags(HGLOBAL block);

constexpr DWORD MEM_COMMIT = 0x1000, MEM_RESERVE = 0x2000, MEM_DECOMMIT = 0x4000, MEM_RELEASE = 0x8000;
constexpr DWORD PAGE_NOACCESS = 1, PAGE_READWRITE = 4;
void* VirtualAlloc(void* address, std::size_t size, DWORD type, DWORD protection);
BOOL VirtualFree(void* address, std::size_t size, DWORD type);
BOOL IsBadReadPtr(const void* address, std::size_t size);
BOOL IsBadWritePtr(void* address, std::size_t size);
BOOL IsBadStringPtrA(LPCSTR text, std::size_t limit);

// Called with the size of a failed `new` of the module, before std::bad_alloc is thrown.
using NewHandler = int (*)(std::size_t size);
NewHandler _set_new_handler(NewHandler handler);

// ---- Files and paths ----
constexpr DWORD MAX_PATH = 260;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(-1);
constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF, INVALID_FILE_SIZE = 0xFFFFFFFF;
constexpr DWORD GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000, GENERIC_ALL = 0x10000000;
constexpr DWORD FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2, FILE_SHARE_DELETE = 4;
constexpr DWORD CREATE_NEW = 1, CREATE_ALWAYS = 2, OPEN_EXISTING = 3, OPEN_ALWAYS = 4;
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10, FILE_ATTRIBUTE_NORMAL = 0x80, FILE_ATTRIBUTE_TEMPORARY = 0x100,
                FILE_FLAG_SEQUENTIAL_SCAN = 0x08000000, FILE_FLAG_DELETE_ON_CLOSE = 0x04000000;
constexpr DWORD FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2;

struct WIN32_FIND_DATAA {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow, dwReserved0, dwReserved1;
    char cFileName[MAX_PATH];
    char cAlternateFileName[14];
};

DWORD GetTempPathA(DWORD size, LPSTR path);
UINT GetTempFileNameA(LPCSTR folder, LPCSTR prefix, UINT unique, LPSTR path);
HANDLE CreateFileA(LPCSTR path, DWORD access, DWORD share, void* security, DWORD disposition, DWORD flags,
                   HANDLE pattern);
BOOL ReadFile(HANDLE file, void* data, DWORD size, DWORD* count, void* overlapped);
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* count, void* overlapped);
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* high, DWORD origin);
BOOL SetEndOfFile(HANDLE file);
DWORD GetFileSize(HANDLE file, DWORD* high);
BOOL FlushFileBuffers(HANDLE file);
BOOL GetFileTime(HANDLE file, FILETIME* created, FILETIME* read, FILETIME* written);
BOOL FileTimeToSystemTime(const FILETIME* file, SYSTEMTIME* system);
BOOL LockFile(HANDLE file, DWORD offset, DWORD offsetHigh, DWORD size, DWORD sizeHigh);
BOOL UnlockFile(HANDLE file, DWORD offset, DWORD offsetHigh, DWORD size, DWORD sizeHigh);
BOOL DeleteFileA(LPCSTR path);
BOOL MoveFileA(LPCSTR from, LPCSTR to);
BOOL CreateDirectoryA(LPCSTR path, void* security);
HANDLE FindFirstFileA(LPCSTR pattern, WIN32_FIND_DATAA* found);
BOOL FindClose(HANDLE search);
UINT GetWindowsDirectoryA(LPSTR path, UINT size);
UINT GetSystemDirectoryA(LPSTR path, UINT size);
constexpr int CSIDL_LOCAL_APPDATA = 0x1C; // for SHGetFolderPathA of SHFolder.dll, found with GetProcAddress
BOOL CloseHandle(HANDLE handle);

constexpr DWORD OFN_HIDEREADONLY = 4, OFN_PATHMUSTEXIST = 0x800, OFN_FILEMUSTEXIST = 0x1000;
struct OPENFILENAMEA {
    DWORD lStructSize;
    HWND hwndOwner;
    HINSTANCE hInstance;
    LPCSTR lpstrFilter;
    LPSTR lpstrCustomFilter;
    DWORD nMaxCustFilter, nFilterIndex;
    LPSTR lpstrFile;
    DWORD nMaxFile;
    LPSTR lpstrFileTitle;
    DWORD nMaxFileTitle;
    LPCSTR lpstrInitialDir, lpstrTitle;
    DWORD Flags;
    WORD nFileOffset, nFileExtension;
    LPCSTR lpstrDefExt;
    LPARAM lCustData;
    void* lpfnHook;
    LPCSTR lpTemplateName;
};
BOOL GetOpenFileNameA(OPENFILENAMEA* request);

// ---- Ini files ----
DWORD GetPrivateProfileStringA(LPCSTR section, LPCSTR key, LPCSTR fallback, LPSTR text, DWORD size, LPCSTR file);
UINT GetPrivateProfileIntA(LPCSTR section, LPCSTR key, INT fallback, LPCSTR file);
BOOL WritePrivateProfileStringA(LPCSTR section, LPCSTR key, LPCSTR text, LPCSTR file);
DWORD GetPrivateProfileSectionA(LPCSTR section, LPSTR text, DWORD size, LPCSTR file);
BOOL WritePrivateProfileSectionA(LPCSTR section, LPCSTR lines, LPCSTR file);

// ---- Registry: results are error codes ----
inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(0x80000000);
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(0x80000001);
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(0x80000002);
constexpr DWORD REG_NONE = 0, REG_SZ = 1, REG_EXPAND_SZ = 2, REG_BINARY = 3, REG_DWORD = 4;
constexpr DWORD REG_OPTION_NON_VOLATILE = 0, REG_CREATED_NEW_KEY = 1, REG_OPENED_EXISTING_KEY = 2;
constexpr DWORD KEY_QUERY_VALUE = 1, KEY_SET_VALUE = 2, KEY_CREATE_SUB_KEY = 4, KEY_ENUMERATE_SUB_KEYS = 8,
                KEY_READ = 0x20019, KEY_WRITE = 0x20006, KEY_ALL_ACCESS = 0xF003F;
using REGSAM = DWORD;

LONG RegCreateKeyExA(HKEY parent, LPCSTR path, DWORD reserved, LPSTR type, DWORD options, REGSAM access, void* security,
                     HKEY* key, DWORD* disposition);
LONG RegOpenKeyExA(HKEY parent, LPCSTR path, DWORD options, REGSAM access, HKEY* key);
LONG RegCloseKey(HKEY key);
LONG RegQueryValueExA(HKEY key, LPCSTR name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LONG RegSetValueExA(HKEY key, LPCSTR name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LONG RegDeleteValueA(HKEY key, LPCSTR name);
LONG RegDeleteKeyA(HKEY parent, LPCSTR path);
LONG RegQueryInfoKeyA(HKEY key, LPSTR type, DWORD* typeSize, DWORD* reserved, DWORD* subkeys, DWORD* longestSubkey,
                      DWORD* longestType, DWORD* values, DWORD* longestName, DWORD* longestValue, DWORD* securitySize,
                      FILETIME* written);
LONG RegEnumKeyExA(HKEY key, DWORD index, LPSTR name, DWORD* size, DWORD* reserved, LPSTR type, DWORD* typeSize,
                   FILETIME* written);

// ---- Threads, events, locks ----
constexpr DWORD INFINITE = 0xFFFFFFFF, WAIT_OBJECT_0 = 0, WAIT_TIMEOUT = 0x102, WAIT_FAILED = 0xFFFFFFFF;
constexpr DWORD DUPLICATE_SAME_ACCESS = 2, MUTEX_ALL_ACCESS = 0x1F0001;
constexpr int THREAD_PRIORITY_NORMAL = 0, THREAD_PRIORITY_TIME_CRITICAL = 15;

std::uintptr_t _beginthreadex(void* security, unsigned stack, unsigned (*start)(void*), void* argument, unsigned flags,
                              unsigned* id);
DWORD GetCurrentThreadId();
HANDLE GetCurrentThread();
HANDLE GetCurrentProcess();
BOOL DuplicateHandle(HANDLE fromProcess, HANDLE from, HANDLE toProcess, HANDLE* to, DWORD access, BOOL inherit,
                     DWORD options);
BOOL SetThreadPriority(HANDLE thread, int priority);

HANDLE CreateEventA(void* security, BOOL manualReset, BOOL signalled, LPCSTR name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);
HANDLE CreateSemaphoreA(void* security, LONG count, LONG maximum, LPCSTR name);
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous);
HANDLE CreateMutexA(void* security, BOOL owned, LPCSTR name);
HANDLE OpenMutexA(DWORD access, BOOL inherit, LPCSTR name);
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);

struct CRITICAL_SECTION {
    pthread_mutex_t mutex;
};
void InitializeCriticalSection(CRITICAL_SECTION* section);
void EnterCriticalSection(CRITICAL_SECTION* section);
void LeaveCriticalSection(CRITICAL_SECTION* section);
void DeleteCriticalSection(CRITICAL_SECTION* section);

constexpr UINT PM_NOREMOVE = 0, PM_REMOVE = 1;
BOOL PostThreadMessageA(DWORD thread, UINT message, WPARAM w, LPARAM l);
BOOL GetMessageA(MSG* message, HWND window, UINT first, UINT last);
BOOL PeekMessageA(MSG* message, HWND window, UINT first, UINT last, UINT remove);
void PostQuitMessage(int code);

// ---- Time ----
DWORD GetTickCount();
BOOL QueryPerformanceCounter(LARGE_INTEGER* count);
BOOL QueryPerformanceFrequency(LARGE_INTEGER* frequency);
void GetLocalTime(SYSTEMTIME* time);
void GetSystemTime(SYSTEMTIME* time);
void Sleep(DWORD milliseconds);
UINT SetTimer(HWND window, UINT id, UINT milliseconds, TIMERPROC procedure);
BOOL KillTimer(HWND window, UINT id);
constexpr DWORD LOCALE_SYSTEM_DEFAULT = 0x800, LOCALE_USER_DEFAULT = 0x400;
constexpr DWORD DATE_SHORTDATE = 1, LOCALE_NOUSEROVERRIDE = 0x80000000;
int GetDateFormatA(DWORD locale, DWORD flags, const SYSTEMTIME* time, LPCSTR format, LPSTR text, int size);
int GetTimeFormatA(DWORD locale, DWORD flags, const SYSTEMTIME* time, LPCSTR format, LPSTR text, int size);

// ---- Libraries, resources, versions, processes ----
inline LPCSTR MAKEINTRESOURCEA(WORD id) { return reinterpret_cast<LPCSTR>(static_cast<std::uintptr_t>(id)); }
inline const LPCSTR RT_DIALOG = MAKEINTRESOURCEA(5);
constexpr UINT IMAGE_ICON = 1, LR_DEFAULTCOLOR = 0;

HMODULE LoadLibraryExA(LPCSTR name, HANDLE reserved, DWORD flags);
HMODULE LoadLibraryA(LPCSTR name);
BOOL FreeLibrary(HMODULE module);
HMODULE GetModuleHandleA(LPCSTR name); // null: the host program
DWORD GetModuleFileNameA(HMODULE module, LPSTR path, DWORD size);
FARPROC GetProcAddress(HMODULE module, LPCSTR name);
int LoadStringA(HINSTANCE module, UINT id, LPSTR text, int size);
HRSRC FindResourceExA(HMODULE module, LPCSTR type, LPCSTR name, WORD language);
HANDLE LoadImageA(HINSTANCE module, LPCSTR name, UINT type, int width, int height, UINT flags);
HICON LoadIconA(HINSTANCE module, LPCSTR name);
inline const LPCSTR IDC_WAIT = MAKEINTRESOURCEA(32514);
HCURSOR LoadCursorA(HINSTANCE module, LPCSTR name);
HICON CreateIcon(HINSTANCE module, int width, int height, BYTE planes, BYTE bitsPerPixel, const BYTE* mask,
                 const BYTE* colours);
BOOL DestroyIcon(HICON icon);

constexpr DWORD VER_PLATFORM_WIN32s = 0, VER_PLATFORM_WIN32_WINDOWS = 1, VER_PLATFORM_WIN32_NT = 2;
struct OSVERSIONINFOA {
    DWORD dwOSVersionInfoSize, dwMajorVersion, dwMinorVersion, dwBuildNumber, dwPlatformId;
    char szCSDVersion[128];
};
struct VS_FIXEDFILEINFO {
    DWORD dwSignature, dwStrucVersion, dwFileVersionMS, dwFileVersionLS, dwProductVersionMS, dwProductVersionLS,
        dwFileFlagsMask, dwFileFlags, dwFileOS, dwFileType, dwFileSubtype, dwFileDateMS, dwFileDateLS;
};
BOOL GetVersionExA(OSVERSIONINFOA* version);
DWORD GetFileVersionInfoSizeA(LPCSTR file, DWORD* reserved);
BOOL GetFileVersionInfoA(LPCSTR file, DWORD reserved, DWORD size, void* data);
BOOL VerQueryValueA(const void* data, LPCSTR path, void** value, UINT* size);

constexpr DWORD STILL_ACTIVE = 259, NORMAL_PRIORITY_CLASS = 0x20;
struct STARTUPINFOA {
    DWORD cb;
    LPSTR lpReserved, lpDesktop, lpTitle;
    DWORD dwX, dwY, dwXSize, dwYSize, dwXCountChars, dwYCountChars, dwFillAttribute, dwFlags;
    WORD wShowWindow, cbReserved2;
    BYTE* lpReserved2;
    HANDLE hStdInput, hStdOutput, hStdError;
};
struct PROCESS_INFORMATION {
    HANDLE hProcess, hThread;
    DWORD dwProcessId, dwThreadId;
};
BOOL CreateProcessA(LPCSTR program, LPSTR commandLine, void* security, void* threadSecurity, BOOL inherit, DWORD flags,
                    void* environment, LPCSTR folder, STARTUPINFOA* startup, PROCESS_INFORMATION* process);
BOOL GetExitCodeProcess(HANDLE process, DWORD* code);

// ---- Text ----
constexpr UINT CP_ACP = 0;
constexpr DWORD LOCALE_SDECIMAL = 0x0E, CT_CTYPE1 = 1, NORM_IGNORECASE = 1, NORM_IGNOREWIDTH = 0x20000;
constexpr WORD C1_SPACE = 8, C1_CNTRL = 0x20, C1_BLANK = 0x40;
constexpr int CSTR_LESS_THAN = 1, CSTR_EQUAL = 2, CSTR_GREATER_THAN = 3;

int lstrlenA(LPCSTR text);
LPSTR lstrcpyA(LPSTR to, LPCSTR from);
LPSTR lstrcatA(LPSTR to, LPCSTR from);
LPSTR lstrcpynA(LPSTR to, LPCSTR from, int size); // at most size - 1 characters, always the zero
int lstrcmpA(LPCSTR left, LPCSTR right);
int lstrcmpiA(LPCSTR left, LPCSTR right);
LPSTR CharNextA(LPCSTR at);
LPSTR CharPrevA(LPCSTR start, LPCSTR at);
BOOL IsDBCSLeadByte(BYTE character);
int GetLocaleInfoA(DWORD locale, DWORD what, LPSTR text, int size);
BOOL GetStringTypeExA(DWORD locale, DWORD kind, LPCSTR text, int length, WORD* types);
int CompareStringA(DWORD locale, DWORD flags, LPCSTR left, int leftLength, LPCSTR right, int rightLength);
int MultiByteToWideChar(UINT codePage, DWORD flags, LPCSTR text, int length, LPWSTR wide, int size);
int WideCharToMultiByte(UINT codePage, DWORD flags, LPCWSTR wide, int length, LPSTR text, int size, LPCSTR fallback,
                        BOOL* usedFallback);

// ---- Message boxes and keyboard ----
constexpr UINT MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3, MB_YESNO = 4,
               MB_RETRYCANCEL = 5, MB_ICONERROR = 0x10, MB_ICONSTOP = 0x10, MB_ICONQUESTION = 0x20,
               MB_ICONWARNING = 0x30, MB_ICONEXCLAMATION = 0x30, MB_ICONINFORMATION = 0x40, MB_DEFBUTTON2 = 0x100,
               MB_SYSTEMMODAL = 0x1000, MB_TASKMODAL = 0x2000, MB_SETFOREGROUND = 0x10000, MB_TOPMOST = 0x40000;
constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;
constexpr int VK_LBUTTON = 1, VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12;
int MessageBoxA(HWND owner, LPCSTR text, LPCSTR caption, UINT style);
SHORT GetAsyncKeyState(int key);

// ---- Windows ----
constexpr UINT WM_DESTROY = 2, WM_PAINT = 0xF, WM_CLOSE = 0x10, WM_QUIT = 0x12, WM_INITDIALOG = 0x110,
               WM_COMMAND = 0x111, WM_TIMER = 0x113, WM_MOUSEMOVE = 0x200, WM_LBUTTONDOWN = 0x201, WM_LBUTTONUP = 0x202,
               WM_USER = 0x400, WM_APP = 0x8000, EM_REPLACESEL = 0xC2, EM_LIMITTEXT = 0xC5, STM_SETICON = 0x170;
constexpr UINT WM_NULL = 0, WM_KILLFOCUS = 8, WM_HSCROLL = 0x114;
constexpr WORD LOWORD(WPARAM both) { return static_cast<WORD>(both); }
constexpr WORD HIWORD(WPARAM both) { return static_cast<WORD>(both >> 16); }
constexpr WPARAM MAKEWPARAM(intptr_t low, intptr_t high) { return LOWORD(low) | WPARAM{LOWORD(high)} << 16; }
constexpr DWORD WS_CHILD = 0x40000000, WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000;
constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOW = 5, SW_SHOWNA = 8;
constexpr int GWL_WNDPROC = -4, GWL_HINSTANCE = -6, GWL_ID = -12, GWL_STYLE = -16;
constexpr UINT GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_CHILD = 5;
constexpr UINT SWP_NOSIZE = 1, SWP_NOMOVE = 2, SWP_NOZORDER = 4, SWP_NOACTIVATE = 0x10, SWP_SHOWWINDOW = 0x40;
constexpr UINT HELP_CONTEXT = 1, HELP_QUIT = 2, HELP_FINDER = 0xB;
constexpr UINT SPI_GETSCREENREADER = 0x46;
constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CYCAPTION = 4, SM_CXBORDER = 5, SM_CYBORDER = 6, SM_CXEDGE = 45,
              SM_CYEDGE = 46;
struct WINDOWPLACEMENT {
    UINT length, flags, showCmd;
    POINT ptMinPosition, ptMaxPosition;
    RECT rcNormalPosition;
};

// The standard controls: their classes, their messages, and what they tell their parent with WM_COMMAND or WM_HSCROLL
inline constexpr char WC_STATICA[] = "STATIC", WC_BUTTONA[] = "BUTTON", WC_EDITA[] = "EDIT",
                      WC_COMBOBOXA[] = "COMBOBOX", TRACKBAR_CLASSA[] = "TRACKBAR";
constexpr UINT STM_GETICON = 0x171, BM_GETCHECK = 0xF0, BM_SETCHECK = 0xF1, BM_CLICK = 0xF5, EM_SETSEL = 0xB1,
               EM_GETMODIFY = 0xB8, EM_SETMODIFY = 0xB9, CB_ADDSTRING = 0x143, CB_GETCOUNT = 0x146,
               CB_GETCURSEL = 0x147, CB_GETLBTEXT = 0x148, CB_GETLBTEXTLEN = 0x149, CB_RESETCONTENT = 0x14B,
               CB_SETCURSEL = 0x14E, TBM_GETPOS = WM_USER, TBM_SETPOS = WM_USER + 5, TBM_SETRANGEMAX = WM_USER + 8;
constexpr int BN_CLICKED = 0, CBN_SELCHANGE = 1, EN_KILLFOCUS = 0x200, TB_ENDTRACK = 8, CB_ERR = -1;

struct WNDCLASSA {
    WNDPROC lpfnWndProc;
    HINSTANCE hInstance;
    LPCSTR lpszClassName;
};
ATOM RegisterClassA(const WNDCLASSA* type); // 0: the name is taken
BOOL UnregisterClassA(LPCSTR name, HINSTANCE module);
BOOL GetClassInfoA(HINSTANCE module, LPCSTR name, WNDCLASSA* type);

HWND CreateWindowExA(DWORD extendedStyle, LPCSTR type, LPCSTR text, DWORD style, int x, int y, int width, int height,
                     HWND parent, HMENU menuOrId, HINSTANCE module, void* parameter);
BOOL DestroyWindow(HWND window);
BOOL IsWindow(HWND window);
BOOL IsWindowVisible(HWND window);
HWND GetActiveWindow();
HWND GetForegroundWindow();
BOOL SetForegroundWindow(HWND window);
DWORD GetWindowThreadProcessId(HWND window, DWORD* process);
BOOL AttachThreadInput(DWORD thread, DWORD other, BOOL attach);
HWND FindWindowA(LPCSTR type, LPCSTR text);
BOOL ShowWindow(HWND window, int command);
BOOL EnableWindow(HWND window, BOOL enable);
BOOL IsWindowEnabled(HWND window);
HWND GetDlgItem(HWND dialog, int id);
HWND GetParent(HWND window);
HWND GetWindow(HWND window, UINT which);
BOOL SetWindowTextA(HWND window, LPCSTR text);
int GetWindowTextA(HWND window, LPSTR text, int size);
int GetWindowTextLengthA(HWND window);
HWND SetFocus(HWND window);
HWND GetFocus();
BOOL GetWindowRect(HWND window, RECT* rectangle);
BOOL GetClientRect(HWND window, RECT* rectangle);
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);
BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
HANDLE GetPropA(HWND window, LPCSTR name);
BOOL SetPropA(HWND window, LPCSTR name, HANDLE value);
intptr_t GetWindowLongA(HWND window, int index);
intptr_t SetWindowLongA(HWND window, int index, intptr_t value);
LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM w, LPARAM l);
LRESULT SendMessageA(HWND window, UINT message, WPARAM w, LPARAM l);
BOOL PostMessageA(HWND window, UINT message, WPARAM w, LPARAM l);
BOOL GetCursorPos(POINT* point);
HCURSOR SetCursor(HCURSOR cursor);
int GetSystemMetrics(int index);
BOOL SystemParametersInfoA(UINT action, UINT parameter, void* value, UINT update);
BOOL WinHelpA(HWND owner, LPCSTR file, UINT command, DWORD data);
void OutputDebugStringA(LPCSTR text);

constexpr UINT MIIM_ID = 2, MIIM_TYPE = 0x10, MIIM_DATA = 0x20, MFT_STRING = 0, TPM_RETURNCMD = 0x100,
               TPM_LEFTALIGN = 0, TPM_RIGHTALIGN = 8, TPM_NONOTIFY = 0x80, TPM_LEFTBUTTON = 0;
struct MENUITEMINFOA {
    UINT cbSize, fMask, fType, fState, wID;
    HMENU hSubMenu;
    HBITMAP hbmpChecked, hbmpUnchecked;
    uintptr_t dwItemData;
    LPSTR dwTypeData;
    UINT cch;
};
constexpr UINT SC_CLOSE = 0xF060, MF_BYCOMMAND = 0;
HMENU GetSystemMenu(HWND window, BOOL revert);
BOOL DeleteMenu(HMENU menu, UINT item, UINT flags);
HMENU CreatePopupMenu();
BOOL InsertMenuItemA(HMENU menu, UINT item, BOOL byPosition, const MENUITEMINFOA* info);
BOOL GetMenuItemInfoA(HMENU menu, UINT item, BOOL byPosition, MENUITEMINFOA* info);
BOOL TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND window, const RECT* area);
BOOL DestroyMenu(HMENU menu);

// A dialog's procedure gets the parameter with WM_INITDIALOG. -1 or null: the module has no such dialog.
using DLGPROC = WNDPROC;
int DialogBoxParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter);
HWND CreateDialogParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter);
BOOL EndDialog(HWND dialog, int result);

// ---- Drawing: recorded, never painted ----
constexpr int COLOR_WINDOW = 5, COLOR_WINDOWTEXT = 8, COLOR_BTNFACE = 15, COLOR_BTNSHADOW = 16, COLOR_BTNTEXT = 18;
constexpr int PS_SOLID = 0, PS_DASH = 1, PS_DOT = 2, PS_NULL = 5;
constexpr UINT BS_SOLID = 0, BS_HOLLOW = 1, BS_HATCHED = 2;
constexpr DWORD SRCCOPY = 0x00CC0020;
constexpr COLORREF RGB(BYTE red, BYTE green, BYTE blue) { return red | green << 8 | blue << 16; }
struct LOGBRUSH {
    UINT lbStyle;
    COLORREF lbColor;
    LONG lbHatch;
};
struct BITMAP {
    LONG bmType, bmWidth, bmHeight, bmWidthBytes;
    WORD bmPlanes, bmBitsPixel;
    void* bmBits;
};
struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase;
    RECT rcPaint;
    BOOL fRestore, fIncUpdate;
    BYTE rgbReserved[32];
};

HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC context);
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);
HPEN CreatePen(int style, int width, COLORREF colour);
HBRUSH CreateBrushIndirect(const LOGBRUSH* brush);
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);
HBITMAP CreateBitmapIndirect(const BITMAP* bitmap);
HBITMAP CreateCompatibleBitmap(HDC context, int width, int height);
HGDIOBJ SelectObject(HDC context, HGDIOBJ object);
BOOL DeleteObject(HGDIOBJ object);
DWORD GetSysColor(int index);
int FillRect(HDC context, const RECT* area, HBRUSH brush);
BOOL Rectangle(HDC context, int left, int top, int right, int bottom);
BOOL Ellipse(HDC context, int left, int top, int right, int bottom);
BOOL Chord(HDC context, int left, int top, int right, int bottom, int x1, int y1, int x2, int y2);
BOOL MoveToEx(HDC context, int x, int y, POINT* previous);
BOOL LineTo(HDC context, int x, int y);
COLORREF SetPixel(HDC context, int x, int y, COLORREF colour);
BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation);

// ---- COM: no class is registered ----
constexpr DWORD CLSCTX_INPROC_SERVER = 1, CLSCTX_INPROC_HANDLER = 2, CLSCTX_LOCAL_SERVER = 4;
HRESULT CoInitialize(void* reserved);
void CoUninitialize();
HRESULT CoCreateInstance(const CLSID& type, void* outer, DWORD context, const IID& face, void** object);
