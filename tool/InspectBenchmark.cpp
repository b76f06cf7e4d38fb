// Inspection from end to end, against `qpdf --check` on the same files in the same run.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "platform/files/TestFolder.h"

namespace {

using namespace zerafin;

// Builds a PDF file by appending. An object's number is its place in the order of the `add` calls,
// beginning with 1, so callers that refer to an object ahead must add it in the planned order.
// `finish` comes last, and once, because it appends the table to the same text.
class PDFText {
  public:
    void add(const std::string& object) {
        // Noted before the object is appended, so that it points at the first digit of its number.
        // The first object starts at 9, right after the header line.
        offsets.push_back(text.size());
        text += std::to_string(offsets.size()) + " 0 obj\n" + object + "\nendobj\n";
    }
    // The length covers the bytes alone; the line break before "endstream" isn't part of them.
    void addStream(const std::string& entries, const std::string& bytes) {
        add("<<" + entries + "/Length " + std::to_string(bytes.size()) + ">>stream\n" + bytes +
            "\nendstream");
    }
    std::string finish() {
        // Where the table will begin; the reader finds it through this number at the end of the
        // file.
        const std::string start = std::to_string(text.size());
        // Entry 0, the head of the free list, counts as well: three objects make a size of 4.
        const std::string size = std::to_string(offsets.size() + 1);
        text += "xref\n0 " + size + "\n0000000000 65535 f \n";
        for (const std::size_t offset : offsets) {
            char row[24];
            // Rows of this table must be 20 bytes long, hence the space before the line break: 10
            // digits, a space, 5 digits, a space, the letter, a space and the break.
            std::snprintf(row, sizeof row, "%010zu 00000 n \n", offset);
            text += row;
        }
        return text + "trailer\n<</Root 1 0 R/Size " + size + ">>\nstartxref\n" + start +
               "\n%%EOF\n";
    }

  private:
    std::string text = "%PDF-1.7\n";
    std::vector<std::size_t> offsets;
};

// Pages with one picture each, or with some thousand small objects each.
std::string largePDF(int pages, bool hasPictures) {
    // One byte for each of the 1024 by 1024 gray pixels.
    std::string picture(1 << 20, ' ');
    // Without a seed of its own the generator yields the same noise in each run, so runs can be
    // compared.
    std::mt19937 random;
    for (char& byte : picture) byte = static_cast<char>(random());

    PDFText pdf;
    std::string kids;
    // Objects 1 and 2 are the catalog and the page list. Page i then takes three numbers: 3 + 3i
    // for itself, 4 + 3i for its content and 5 + 3i for its picture. The second page, for example,
    // is 6, 7 and 8, and the loop below has to add them in that order.
    for (int i = 0; i < pages; ++i) kids += std::to_string(3 + 3 * i) + " 0 R ";
    pdf.add("<</Type/Catalog/Pages 2 0 R>>");
    pdf.add("<</Type/Pages/Count " + std::to_string(pages) + "/Kids[" + kids + "]>>");
    for (int i = 0; i < pages; ++i) {
        const std::string content = std::to_string(4 + 3 * i), xObject = std::to_string(5 + 3 * i);
        pdf.add("<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents " + content +
                " 0 R/Resources<</XObject<</X " + xObject + " 0 R>>>>>>");
        pdf.addStream("", "q 600 0 0 800 0 0 cm /X Do Q 0 0 1 rg 10 10 99 99 re f");
        pdf.addStream(
            "/Subtype/Image/Width 1024/Height 1024/BitsPerComponent 8/ColorSpace/DeviceGray",
            hasPictures ? picture : "");
    }
    // About 2,400 objects for each of 29 pages. No page refers to them, but they have to be found
    // and listed. At some 450 bytes each, with their rows in the table, they make a file of about
    // 30 MB, close to that of the one with pictures.
    if (!hasPictures)
        for (int i = 0; i < 70'000; ++i) pdf.add("[/Entry (" + std::string(400, 'x') + ")]");
    return pdf.finish();
}

double secondsFor(const std::string& command) {
    const auto start = std::chrono::steady_clock::now();
    // A failed run is reported but its time still enters the median, so such a line makes the
    // result below it void.
    if (std::system(command.c_str()) != 0) std::printf("failed: %s\n", command.c_str());
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Medians of alternating runs, so that both see the same load.
void compare(const char* name, const std::string& ours, const std::string& theirs) {
    std::vector<double> our, their;
    for (int i = 0; i < 7; ++i) {
        our.push_back(secondsFor(ours));
        their.push_back(secondsFor(theirs));
    }
    std::ranges::sort(our);
    std::ranges::sort(their);
    // Index 3 is the middle of seven sorted times and has to follow the number of runs. A ratio
    // below 1 means that ours was faster.
    std::printf("%-24s %7.1f ms, qpdf --check %7.1f ms, ratio %.2f\n", name, our[3] * 1000,
                their[3] * 1000, our[3] / their[3]);
}

}  // namespace

int main() {
    const TestFolder folder;
    const std::string path = folder.path().native();
    // The paths are relative, so the benchmark has to start in the folder that holds the samples.
    const std::string samples[] = {std::string(readFile("samples/badge.pdf", 1 << 20).view()),
                                   std::string(readFile("samples/leaflet.ai", 1 << 20).view())};
    for (int i = 0; i < 200; ++i)
        folder.write("small/" + std::to_string(i) + ".pdf", samples[i % 2]);
    folder.write("pictures.pdf", largePDF(29, true));
    folder.write("objects.pdf", largePDF(29, false));

    const std::string inspect = ZERAFIN_INSPECT " >/dev/null ", check = "qpdf --check >/dev/null ";
    // Our program gets the whole folder in one call, while qpdf is started for each of the 200
    // files. This ratio therefore includes 200 program starts on the other side.
    compare("200 small files", inspect + path + "/small",
            "for f in " + path + "/small/*; do " + check + "$f; done");
    for (const std::string name : {"pictures.pdf", "objects.pdf"})
        compare(("one large file, " + name).c_str(), inspect + path + "/" + name,
                check + path + "/" + name);
}
