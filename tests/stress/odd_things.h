#pragma once

#include "dice.h"

#include <cstddef>
#include <span>
#include <string>
#include <vector>

// What musicians and other programs may hand to us, although nobody would expect it.

std::string odd_scale(Dice&);            // as a .scl file
std::string odd_keyboard_mapping(Dice&); // as a .kbm file

// A project that is nearly right: some numbers of its patch are others.
std::vector<std::byte> with_odd_numbers(const std::vector<std::byte>& project, Dice&);

void damage(std::span<std::byte> file, Dice&); // other bytes here and there
