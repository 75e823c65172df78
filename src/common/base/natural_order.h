#pragma once

// The order in which people expect names: numbers by their value ("Pad 9" before "Pad 10"), blanks don't
// count. Texts are UTF-8. Negative when a comes first, 0 when nothing decides, positive otherwise.
int natural_order_compare(const char* a, const char* b, bool fold_case);

inline int natural_order_compare_nocase(const char* a, const char* b)
{
    return natural_order_compare(a, b, true);
}
