#pragma once

#include <set>
#include <string>
#include <string_view>

#include "core/color/SourceColor.h"
#include "core/model/DrawingObject.h"

// How the values of artwork are written in HTML and CSS, and what these can show by themselves.
namespace zerafin::HTMLExporter {

// "rgba(255.0,127.5,0,1.0)". Throws SVGExportError::colorConversion.
std::string cssColor(const SourceColor&, std::set<std::string>& warnings);
// A string in quotes, whatever is in it.
std::string cssString(std::string_view);
// For element content and attributes.
std::string htmlText(std::string_view);

// Size, opacity and place of an element that lies at the artboard's origin.
std::string cssBoxStyle(const DrawingObject&);

// Whether a rectangle of CSS looks the same.
bool isCSSBoxCandidate(const DrawingObject&);
// The object's text when a browser can set it: plain Latin with one font and colour. Else null.
const NativeText* simpleHTMLText(const DrawingObject&);

}  // namespace zerafin::HTMLExporter
