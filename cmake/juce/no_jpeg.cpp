// In place of JUCE's reader and writer of JPEG files.
namespace juce
{
JPEGImageFormat::JPEGImageFormat() : quality(-1.f) {}
JPEGImageFormat::~JPEGImageFormat() {}
void JPEGImageFormat::setQuality(float new_quality)
{
    quality = new_quality;
}
String JPEGImageFormat::getFormatName()
{
    return "JPEG";
}
bool JPEGImageFormat::usesFileExtension(const File&)
{
    return false;
}
// Like usesFileExtension above, this turns everything down, so a search through the image formats
// passes this one by. A caller that decodes or writes anyway gets a null Image or false.
bool JPEGImageFormat::canUnderstand(InputStream&)
{
    return false;
}
Image JPEGImageFormat::decodeImage(InputStream&)
{
    return {};
}
bool JPEGImageFormat::writeImageToStream(const Image&, OutputStream&)
{
    return false;
}
}
