/*
 * Reads a host's stream to its end into memory, and writes a block whole or reports failure.
 */
#include "vst3/stream.h"

#include <algorithm>
#include <limits>

namespace vst3
{
using namespace Steinberg;

std::optional<std::vector<std::byte>> read_all(IBStream& stream)
{
    std::vector<std::byte> data;
    for (;;) {
        constexpr int32 step = 1 << 20;
        const std::size_t end = data.size();
        data.resize(end + step);
        int32 count = 0;
        const tresult result = stream.read(data.data() + end, step, &count);
        // Shrinks the buffer to what arrived; the clamp keeps a negative or oversized count within
        // this step.
        data.resize(end + std::size_t(std::clamp(count, 0, step)));
        // A failure after some data counts as the end. An empty stream that reads successfully
        // gives an empty vector, not none.
        if (result != kResultOk && data.empty()) return {};
        if (result != kResultOk || count <= 0) return data; // hosts report the end in either way
    }
}

bool write_all(IBStream& stream, std::span<const std::byte> data)
{
    if (data.size() > std::size_t(std::numeric_limits<int32>::max())) return false;
    const auto size = int32(data.size());
    // Preset to the full size, so a host that leaves it untouched passes.
    int32 written = size; // not every host reports it
    return stream.write(const_cast<std::byte*>(data.data()), size, &written) == kResultOk && written == size;
}
}
