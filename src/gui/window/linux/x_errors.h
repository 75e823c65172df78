#pragma once

// The X library ends the whole process at any error, and one comes already when a host destroys our parent
// window before us. Errors of JUCE's connection are ignored from here on; all others go where they went
// before.
void ignore_x_errors_of_ours(bool);
