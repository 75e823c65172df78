/*
 * Answers questions about an outside tuning through functions that are looked up by name in the
 * service's library. One MtsService, built at the first connect, is shared by the clients; each
 * holds an atomic pointer to it, null while disconnected. A question loads that pointer once,
 * makes sure that there is a master, and otherwise answers as for plain equal temperament.
 */
#include "common/tuning/mts_client.h"

#include "platform/library.h"

#include <array>
#include <cmath>

// The service as its library offers it; what is missing there is null here.
struct MtsService
{
    static constexpr int channels = 16;

    MtsService() : library("MTS")
    {
        library.bind(register_client, "MTS_RegisterClient");
        library.bind(deregister_client, "MTS_DeregisterClient");
        library.bind(has_master, "MTS_HasMaster");
        library.bind(should_filter_note, "MTS_ShouldFilterNote");
        library.bind(should_filter_note_of_channel, "MTS_ShouldFilterNoteMultiChannel");
        library.bind(is_channel_tuned, "MTS_UseMultiChannelTuning");
        library.bind(scale_name, "MTS_GetScaleName");

        // Only the table's address is fetched, once; retuning reads the current values through it.
        const double* (*table)() = nullptr;
        library.bind(table, "MTS_GetTuningTable");
        if (table) frequencies = table();
        const double* (*table_of_channel)(char channel) = nullptr;
        library.bind(table_of_channel, "MTS_GetMultiChannelTuningTable");
        if (table_of_channel)
            for (int channel = 0; channel < channels; ++channel)
                channel_frequencies[channel] = table_of_channel(char(channel));

        // Kept as periods so that retuning multiplies instead of dividing: key 69 gets 1 / 440,
        // key 81 gets 1 / 880.
        for (int key = 0; key < 128; ++key) equal_periods[key] = 1. / (440. * std::exp2((key - 69) / 12.));
    }

    bool tunes_channel(int channel) const
    {
        // The range check comes first, as retuning uses a channel that passes as an index into
        // channel_frequencies.
        return channel >= 0 && channel < channels && is_channel_tuned && is_channel_tuned(char(channel));
    }

    platform::Library library;
    void (*register_client)();
    void (*deregister_client)();
    bool (*has_master)();
    bool (*should_filter_note)(char key, char channel);
    bool (*should_filter_note_of_channel)(char key, char channel);
    bool (*is_channel_tuned)(char channel);
    const char* (*scale_name)();

    // Hz for each key; the master writes them
    const double* frequencies = nullptr;
    std::array<const double*, channels> channel_frequencies{};

    std::array<double, 128> equal_periods; // 1 / Hz in equal temperament
};

namespace
{
const MtsService& shared_service()
{
    static const MtsService& service = *new MtsService; // never destroyed: the last notes may still ask it
    return service;
}

// Takes the pointer that the caller has loaded, so a disconnect in between can't make it null.
// True also promises that frequencies isn't null, which retuning relies on.
bool has_master_now(const MtsService* service)
{
    return service && service->frequencies && service->has_master && service->has_master();
}
}

MtsClient::~MtsClient()
{
    disconnect();
}

void MtsClient::connect()
{
    const MtsService& found = shared_service();
    // Only the call that replaces a null registers, so connecting twice registers once.
    if (!service.exchange(&found) && found.register_client) found.register_client();
}

void MtsClient::disconnect()
{
    // A question that has already loaded the pointer may go on, since the service is never
    // destroyed.
    const MtsService* left = service.exchange(nullptr);
    if (left && left->deregister_client) left->deregister_client();
}

bool MtsClient::has_master() const
{
    return has_master_now(service);
}

bool MtsClient::should_filter(int key, int channel) const
{
    const MtsService* asked = service;
    if (!has_master_now(asked)) return false;
    const auto filter =
        asked->tunes_channel(channel) ? asked->should_filter_note_of_channel : asked->should_filter_note;
    return filter && filter(char(key & 127), char(channel));
}

float MtsClient::retuning(int key, int channel) const
{
    const MtsService* asked = service;
    if (!has_master_now(asked)) return 0.f;
    const double* own_table = asked->tunes_channel(channel) ? asked->channel_frequencies[channel] : nullptr;
    const double frequency = (own_table ? own_table : asked->frequencies)[key & 127];
    // 880 Hz on key 69 is 880 / 440 = 2, one octave, so 12 semitones. Zero or less has no usable
    // logarithm and leaves the key alone.
    return frequency > 0. ? float(12. * std::log2(frequency * asked->equal_periods[key & 127])) : 0.f;
}

std::string MtsClient::scale_name() const
{
    const MtsService* asked = service;
    const char* name = has_master_now(asked) && asked->scale_name ? asked->scale_name() : nullptr;
    return name ? name : "12-TET";
}
