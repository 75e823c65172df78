#pragma once

// How many requests JUCE has sent to the X server up to now.
unsigned long requests_to_screen();
