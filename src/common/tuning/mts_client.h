#pragma once

#include <memory>
#include <string>

// A client of the outside tuning service. Without its library there is never a master and nothing is retuned.
class MtsClient
{
public:
    MtsClient();
    ~MtsClient();
    MtsClient(const MtsClient&) = delete;

    bool has_master() const;
    bool should_filter(int key, int channel) const;
    float retuning(int key, int channel) const; // semitones
    std::string scale_name() const;

private:
    void* client = nullptr;
};
