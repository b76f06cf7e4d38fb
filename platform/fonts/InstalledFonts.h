#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/fonts/FontFace.h"

// The fonts of this machine as Fontconfig lists them, read once.
namespace zerafin::InstalledFonts {

// By PostScript name; null when there is none.
std::shared_ptr<const FontFace> named(std::string_view postScriptName);

struct Match {
    std::shared_ptr<const FontFace> face;  // never null
    bool isSubstitute;
};
Match closest(const std::string& family, const std::string& face, double weight);

// The font to show a grapheme cluster with that `preferred` cannot show as well: `preferred` itself
// when no other is better.
std::shared_ptr<const FontFace> forCluster(const std::shared_ptr<const FontFace>& preferred,
                                           std::u16string_view cluster);

// Whether people expect a coloured picture for the cluster.
bool isEmoji(std::u16string_view cluster);

}  // namespace zerafin::InstalledFonts
