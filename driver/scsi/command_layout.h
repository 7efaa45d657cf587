// Commands and their data as named fields, most significant byte first
#pragma once

class SDKCmdC;
