#include "common/base/version.h"

const char* const program_version = OVRIN_VERSION;
const char* const program_website = OVRIN_WEBSITE;
const char* const program_issues = OVRIN_ISSUES;
