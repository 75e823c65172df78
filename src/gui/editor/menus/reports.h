#pragma once

#include <string>

class OvrinBitmaps;
class OvrinStorage;
namespace Ovrin::UI
{
class Skin;
}

// Pages for the user's browser.
std::string tuningToHtml(const OvrinStorage&);
std::string midiMappingToHtml(const OvrinStorage&);
std::string skinInspectorHtml(Ovrin::UI::Skin&, const OvrinBitmaps&); // for makers of skins
