#pragma once

#include <string>

class OvrinGUIEditor;

// Make a Scala file the tuning that plays. One that can't be used changes nothing, and the user is told why.
void loadScaleFile(OvrinGUIEditor&, const std::string& path, const std::string& error_title = "SCL Error");
void loadKeyboardMappingFile(OvrinGUIEditor&, const std::string& path,
                             const std::string& error_title = "KBM Error");
