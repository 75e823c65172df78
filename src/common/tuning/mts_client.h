#pragma once

#include <atomic>
#include <string>

struct MtsService;

// A client of the outside tuning service: another plug-in, the master, tunes every instrument of the project.
// Without the service's library there is never a master and nothing is retuned.
//
// The questions may be asked on the audio thread while another thread connects or disconnects.
class MtsClient
{
public:
    MtsClient() = default;
    ~MtsClient();
    MtsClient(const MtsClient&) = delete;
    MtsClient& operator=(const MtsClient&) = delete;

    void connect();
    void disconnect();
    bool is_connected() const { return service != nullptr; }

    bool has_master() const;
    bool should_filter(int key, int channel) const; // the master wants this note unheard
    float retuning(int key, int channel) const;     // semitones from equal temperament
    std::string scale_name() const;

private:
    std::atomic<const MtsService*> service{nullptr}; // shared by all instances, null while disconnected
};
