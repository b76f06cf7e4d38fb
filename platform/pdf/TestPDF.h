/*
 * Writes whole PDF files as strings, with a cross-reference table that fits, so that tests needn't
 * count bytes. pdfStream() makes the text of a stream object, pdfFile() numbers the objects by
 * their position and adds table and trailer, and onePagePDF() uses both for a file with one page.
 */
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Small PDF files for tests, written as their objects.
namespace zerafin {

// The first object is the catalog, object 1.
inline std::string pdfFile(const std::vector<std::string>& objects, std::string_view trailer = "") {
    std::string file = "%PDF-1.7\n", offsets;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // Taken before the object is appended, so it points at the object's number. The first is
        // at 9, behind the header, and is written as 0000000009, because entries have a fixed
        // width of 20 bytes.
        const std::string offset = std::to_string(file.size());
        offsets += std::string(10 - offset.size(), '0') + offset + " 00000 n \n";
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    // The table starts where the objects end. Its size counts the free entry 0 too.
    const std::string start = std::to_string(file.size()),
                      size = std::to_string(objects.size() + 1);
    return file + "xref\n0 " + size + "\n0000000000 65535 f \n" + offsets +
           "trailer\n<</Root 1 0 R/Size " + size + std::string(trailer) + ">>\nstartxref\n" +
           start + "\n%%EOF\n";
}

inline std::string pdfStream(std::string_view data, std::string_view entries = "") {
    return "<<" + std::string(entries) + "/Length " + std::to_string(data.size()) + ">>stream\n" +
           std::string(data) + "\nendstream";
}

// A page of 200 by 100 points. Further objects are numbered from 5.
inline std::string onePagePDF(std::string_view content, std::string_view resources = "",
                              const std::vector<std::string>& further = {},
                              std::string_view page = "", std::string_view catalog = "") {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R" + std::string(catalog) + ">>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<<" +
            std::string(resources) + ">>" + std::string(page) + ">>",
        pdfStream(content)};
    // These must come last, or the references to objects 1 to 4 would be wrong.
    objects.insert(objects.end(), further.begin(), further.end());
    return pdfFile(objects);
}

}  // namespace zerafin
