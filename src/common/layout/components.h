#pragma once
namespace Ovrin::Skin { struct Component {}; }
