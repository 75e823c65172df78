#pragma once

// What the control of a parameter is like, as bits. Its place in the layout adds some.
namespace control_style
{
enum Bits : int
{
    plain = 0,
    // How a slider looks
    horizontal = 0x1,
    vertical = 0x2,         // as without any
    light = 0x10000,        // the other look of label and handle
    semitones = 0x20000,    // a tray with marks
    short_travel = 0x40000, // of a vertical one
    // What its parameter is
    linked = 0x80000,   // changes what its neighbours do
    primary = 0x100000, // of the two scenes only scene A's, of the effects only the first one's
    effect = 0x200000,
    menu = 0x400000,
};
}
