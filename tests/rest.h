// What the driver's threads have done by the time they rest does not depend on their speed.
#pragma once

void AwaitRest(); // until each other thread of this process waits for something
