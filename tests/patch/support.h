/*
 * Gives tests a patch built on a null pointer, its parameters by exact storage name, and text as
 * bytes.
 */
#pragma once

#include "common/patch/patch.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

inline std::unique_ptr<OvrinPatch> new_patch()
{
    return std::make_unique<OvrinPatch>(nullptr);
}

inline Parameter& parameter(OvrinPatch& patch, const std::string& storage_name)
{
    for (Parameter* candidate : patch.param_ptr)
        if (candidate->storage_name == storage_name) return *candidate;
    throw std::runtime_error("no parameter " + storage_name);
}

/* A view and not a copy, so the text must outlive it. */
inline std::span<const std::byte> bytes_of(std::string_view text)
{
    return std::as_bytes(std::span(text));
}
