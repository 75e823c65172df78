#pragma once

// How often this thread has allocated or freed memory. Whoever includes this gets the operators that count.
extern thread_local int memory_calls;
