#pragma once

inline constexpr const char* program_maker = "Ovrin Synth Team"; // also of what a new instance plays

// These come from the build's settings. The addresses may be empty.
extern const char* const program_version;
extern const char* const program_build_date; // "2026-12-31 at 23:59:59"
extern const char* const program_build;      // "Built on ..."
extern const char* const program_website;
extern const char* const program_issues; // where to report them
extern const char* const program_chat;   // where to ask
extern const char* const program_source_code;
extern const char* const program_wiki;
extern const char* const program_manual; // a page with anchors
