/*
 * Sets the processor's floating-point mode for a scope, and spreads numbered pieces of work over
 * threads. The mode belongs to a thread, so a FlushDenormals must end on the thread where it
 * began.
 */
#include "platform/threads.h"

#include <atomic>
#include <chrono>
#include <system_error>
#include <thread>
#include <vector>

// The floating-point mode belongs to the processor, not to the system.
#if defined(__SSE__) || defined(_M_X64)
#include <xmmintrin.h>

static constexpr unsigned flush_results_and_inputs = 0x8040;
static constexpr unsigned no_exceptions_trap = 0x1F80;

FlushDenormals::FlushDenormals() : previous(_mm_getcsr())
{
    // Replaces the whole register, so the host's rounding mode is put aside too until the
    // destructor.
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

// Returns when all pieces are done. The work must bear being called from several threads at once.
void platform::share_work(std::size_t count, const std::function<void(std::size_t)>& work)
{
    std::size_t most_helpers = 31;
    constexpr std::chrono::milliseconds patience(5);
    const auto begin = std::chrono::steady_clock::now();
    std::atomic<std::size_t> next{0};
    const auto work_on = [&](const auto& after_each) {
        // Each index goes to one thread, whichever takes it first.
        for (std::size_t i = next++; i < count; i = next++) {
            work(i);
            after_each();
        }
    };
    // Declared last of what they share, so they are joined before the counter goes.
    std::vector<std::jthread> helpers; // ends before what they use
    const auto help = [&] {
        begin_background_thread("ovrin helper");
        work_on([] {});
    };
    work_on([&] {
        // Work that is done within 5 ms never pays for starting threads.
        const bool is_slow = std::chrono::steady_clock::now() - begin > patience;
        try {
            while (is_slow && next < count && helpers.size() < most_helpers) helpers.emplace_back(help);
        } catch (const std::system_error&) {
            // Lowering the limit stops further attempts; those already running and the caller
            // finish the rest.
            most_helpers = helpers.size(); // the host has used up what the system allows
        }
    });
}
