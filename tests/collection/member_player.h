/*
 * Builds a member from its data sheet, sets its controls and runs it over frames that a function
 * supplies. Later plays go on with the same member, so what still sounds in it carries over.
 */
#pragma once

#include "common/effects/collection/registry.h"

#include <functional>
#include <initializer_list>
#include <vector>

// Plays one member of the collection, with its initial values unless others are given.
class MemberPlayer
{
public:
    explicit MemberPlayer(const DataSheet& sheet, std::initializer_list<float> values = {},
                          double rate = 44100)
        : member(sheet.create(rate))
    {
        int index = 0;
        for (float value : values) member->set_parameter(index++, value);
    }

    struct Frame
    {
        float left, right;
        bool operator==(const Frame&) const = default;
    };
    std::vector<Frame> play(int frames, const std::function<Frame(int)>& input)
    {
        std::vector<Frame> output;
        // A member takes four frames at a time and changes them in place, so the length is rounded
        // up: 6 frames asked for give 8. The input is called in order, with numbers that start at
        // 0 in each play.
        for (int start = 0; start < frames; start += 4) {
            float left[4], right[4];
            for (int i = 0; i < 4; ++i) {
                const Frame in = input(start + i);
                left[i] = in.left;
                right[i] = in.right;
            }
            member->process_float(left, right);
            for (int i = 0; i < 4; ++i) output.push_back({left[i], right[i]});
        }
        return output;
    }
    std::vector<Frame> play_constant(int frames, float value)
    {
        return play(frames, [=](int) { return Frame{value, value}; });
    }

    std::unique_ptr<StrandelBaseClass> member;
};
