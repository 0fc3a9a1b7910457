#pragma once

// Drivers on Linux keep a list of what they have compiled, a file with holes that they map into
// memory. Where the disk has no room for a hole that they write to, the system ends the app.
namespace DriverCache {

// Before the first window, and before any thread reads the environment: without room the driver
// keeps nothing in this run.
void open_with_room();
// Fills the holes, so that the disk may run full later. Call it again once there is a window: only
// then a new driver has its list. False without room.
bool fill();

}  // namespace DriverCache
