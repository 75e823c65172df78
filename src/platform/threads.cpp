#include "platform/threads.h"

// The floating-point mode belongs to the processor, not to the system.
#if defined(__SSE__) || defined(_M_X64)
#include <xmmintrin.h>

static constexpr unsigned flush_results_and_inputs = 0x8040;
static constexpr unsigned no_exceptions_trap = 0x1F80;

FlushDenormals::FlushDenormals() : previous(_mm_getcsr())
{
    _mm_setcsr(flush_results_and_inputs | no_exceptions_trap);
}

FlushDenormals::~FlushDenormals()
{
    _mm_setcsr(unsigned(previous));
}

#elif defined(__aarch64__)

static constexpr unsigned long long flush_to_zero = 1ull << 24;

FlushDenormals::FlushDenormals()
{
    asm volatile("mrs %0, fpcr" : "=r"(previous));
    asm volatile("msr fpcr, %0" : : "r"(flush_to_zero));
}

FlushDenormals::~FlushDenormals()
{
    asm volatile("msr fpcr, %0" : : "r"(previous));
}

#else
#error "How does this processor flush denormal numbers?"
#endif
