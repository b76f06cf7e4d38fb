#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/Data.h"
#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/PDFObject.h"

namespace zerafin {

// What a page or a form draws: decoded operators, and the resources that they name.
class ContentStream {
  public:
    // Names that the resources don't define are looked up in the enclosing content, which must live
    // on.
    ContentStream(Data content, PDFObject resources, const ContentStream* enclosing = nullptr);

    // All content of a page as one. Parts that can't be decoded and what lies beyond the maximum
    // are missing; a scan of the rest is not complete.
    static ContentStream ofPage(const PDFPage&, std::size_t maximum);

    const Data& data() const { return content; }
    PDFObject resource(std::string_view category, std::string_view name) const;

  private:
    friend class ContentScanner;

    Data content;
    PDFObject resources;
    const ContentStream* enclosing;
    bool isWhole = true;
};

// Reads content operator by operator:
//
//     ContentScanner scanner(content);
//     while (const auto name = scanner.next())
//         if (*name == "w") lineWidth = scanner.popNumber();
//
// Whoever wants no more just leaves the loop. A form is scanned by a second scanner meanwhile.
class ContentScanner {
  public:
    explicit ContentScanner(const ContentStream&);  // which must live on

    // The next operator, known to PDF or not; its operands wait to be popped. Nothing at the end.
    // An inline image arrives as BI and ID; its pixels are passed over, and EI follows.
    std::optional<std::string_view> next();

    // All content was there and was read to its end, and nothing was left open there.
    bool isComplete() const;

    // Operands are taken from the last to the first. One of another type is taken too, but gives
    // nothing.
    std::optional<double> popNumber();
    std::optional<std::string> popName();
    std::optional<std::string> popString();
    PDFObject popArray();   // null if it is none
    PDFObject popObject();  // of any type; null if there is none

    const ContentStream& content() const { return stream; }

  private:
    void skipImageData();
    std::string_view pop();

    const ContentStream& stream;
    std::string_view text;
    std::size_t position = 0;
    bool isBroken = false;
    std::vector<std::string_view> operands;  // as written
};

}  // namespace zerafin
