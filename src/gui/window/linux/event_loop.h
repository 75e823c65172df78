#pragma once

// What JUCE waits for, which hosts watch for it. The file has another name from version 8 on.
#if __has_include(<juce_events/native/juce_linux_EventLoopInternal.h>)
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#else
#include <juce_events/native/juce_EventLoopInternal_linux.h>
#endif
