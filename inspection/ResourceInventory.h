#pragma once

#include "inspection/ScanState.h"
#include "platform/pdf/PDFObject.h"

// What pages and forms declare, found without decoding anything.
namespace zerafin::PDFInspector {

void inspectPrivateData(const PDFObject& page, ScanState&);
void inventoryResources(const PDFObject& resources, ScanState&);
void inspectColorSpaces(const PDFObject& colorSpace, ScanState&);
void inspectExtGState(const PDFObject& graphicsState, ScanState&);

// Names may be long; reports show their first 120 characters. Nothing if the value is no name.
std::optional<std::string> nameValue(const PDFObject& dictionary, std::string_view key);

}  // namespace zerafin::PDFInspector
