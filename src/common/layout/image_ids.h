/*
 * Turns each entry of the image list into an enumerator with its number.
 */
#pragma once

namespace Ovrin::Skin
{
enum ImageId
{
#define LINKED_IMAGE(number, name) name = number,
#include "common/layout/image_list.h"
#undef LINKED_IMAGE
};
}
