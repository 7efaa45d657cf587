// The person at the panel on the screen, played by a test. The panel is there after InstallLibrary(korpanel::FileName).
// What reaches the driver comes from a thread of the panel; the caller waits for it.
#pragma once
#include "platform/makers/image_header.h"
#include "platform/makers/korpanel.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace platform::panel {

struct Control {
    std::string label, text;
    int value = 0;
    bool isEnabled = false;
    int minimum = 0, maximum = 0;
    std::vector<std::pair<std::string, int>> choices;
};

struct View {
    HWND window = nullptr; // null: there is no panel
    std::string name;
    unsigned flags = 0;
    int state = 0; // holds the phase
    int buttons = 0;
    bool offersSeparation = false;
    std::map<PanelControl, Control> controls;
    PanelScannerInfo scanner;
    std::vector<PanelNotice> notices; // but those for controls

    PanelPhase Phase() const { return PanelPhase(state & korpanel::PhaseBits); }
};
View Look();
std::vector<std::string> Log(); // the name of its file, then its lines

// PanelStatus bits. Start counts while the driver waits for it, stop until the batch has ended.
void Press(int buttons);

// Each answers as the driver does. A control that is off cannot be touched: ControlIsOff.
constexpr int ControlIsOff = 1;
int Change(PanelControl control, int value);
int Choose(PanelControl list, const std::string& text);
int Send(PanelCommand command, WPARAM w = 0, LPARAM l = 0);
int AskText(PanelTextRequest request); // its driver is filled in

// Acts whenever the driver, waiting for the start button, is about to look at the buttons: 0 the first time of a wait
void WhileWaiting(std::function<void(int poll)> person);

// The prescan viewer with the sheet in it
class Viewer {
public:
    Viewer(void* driver, korpanel::PrescanProc* callback) : m_Driver(driver), m_Callback(callback) {}
    int Call(int phase, WPARAM w = 0, LPARAM l = 0) const;
    int Refresh();             // asks the driver for the picture anew
    int Tick(int& keys) const; // not 0: the driver wants the viewer to close with that code

    IMAGEINFO header; // of the picture; its pixels are the next
    std::vector<unsigned char> pixels;

private:
    void* const m_Driver;
    korpanel::PrescanProc* const m_Callback;
};
// Queued, one for each prescan; answers how the viewer is left (see PrescanA). Without one the first picture is
// accepted.
void UseViewer(std::function<int(Viewer& viewer)> person);

} // namespace platform::panel
