// The four edges of paper that lies crooked, in pixels from the image's top left corner
#pragma once

namespace platform {

struct SlantedEdges {
    float slope = 0;           // clockwise; 0: the paper is upright, and the rest tells nothing
    float left = 0, right = 0; // x = left - slope * y
    float top = 0, bottom = 0; // y = top + slope * x
};

} // namespace platform
