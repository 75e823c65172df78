#pragma once

// How often this thread has allocated or freed memory.
extern thread_local int memory_calls;
