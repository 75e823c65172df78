/*
 * Defines the program's texts from macros of the build, which must be string literals, because
 * program_build joins three of them with its own words at compile time.
 */
#include "common/base/version.h"

const char* const program_version = OVRIN_VERSION;
const char* const program_website = OVRIN_WEBSITE;
const char* const program_issues = OVRIN_ISSUES;
const char* const program_chat = OVRIN_CHAT;
const char* const program_source_code = OVRIN_SOURCE_CODE;
const char* const program_build_date = OVRIN_BUILD_DATE;
const char* const program_build =
    "Built on " OVRIN_BUILD_DATE ", using " OVRIN_BUILD_PLACE " with '" OVRIN_COMPILER "'";
const char* const program_manual = OVRIN_MANUAL;
const char* const program_wiki = OVRIN_WIKI;
