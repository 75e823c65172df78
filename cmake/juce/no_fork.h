// Comes before JUCE's core. With the first window that asks another program for the desktop's theme, where no
// service tells it. But a fork copies the host's whole memory map, and the sound would stop meanwhile.
#include <unistd.h>
#define fork() pid_t(-1)
