#pragma once

// Both come from the build's settings. The address may be empty.
extern const char* const program_version;
extern const char* const program_website;
