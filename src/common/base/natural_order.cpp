#include "common/base/natural_order.h"

namespace
{
bool is_space(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
bool is_digit(char c)
{
    return c >= '0' && c <= '9';
}
char upper(char c)
{
    return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
}

// Two numbers: the longer is larger, else the first digit that differs decides. With a leading zero they are
// fractions or counters of fixed width, and their digits are compared from the left.
int compare_numbers(const char* a, const char* b)
{
    const bool from_left = *a == '0' || *b == '0';
    int difference = 0;
    for (;; ++a, ++b) {
        if (!is_digit(*a) && !is_digit(*b)) return difference;
        if (!is_digit(*a)) return -1;
        if (!is_digit(*b)) return 1;
        if (difference == 0 && *a != *b) difference = *a < *b ? -1 : 1;
        if (from_left && difference != 0) return difference;
    }
}
}

int natural_order_compare(const char* a, const char* b, bool fold_case)
{
    for (;; ++a, ++b) {
        while (is_space(*a)) ++a;
        while (is_space(*b)) ++b;
        if (is_digit(*a) && is_digit(*b)) {
            if (const int order = compare_numbers(a, b)) return order;
        }
        // Bytes above 127 come first, whatever the sign of char: lists keep their order between systems.
        const auto x = static_cast<signed char>(fold_case ? upper(*a) : *a);
        const auto y = static_cast<signed char>(fold_case ? upper(*b) : *b);
        if (x != y) return x < y ? -1 : 1;
        if (x == 0) return 0;
    }
}
