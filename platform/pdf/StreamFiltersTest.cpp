/*
 * Tests the stream filters through whole files: a stream is put into a small PDF as /Data of the
 * catalog, opened and decoded. decoded() gives nothing when decoding fails, so results and
 * refusals are compared in the same way. The size limit is tested with qpdf itself, once on our
 * document and once on a reader of its own.
 */
#include <gmock/gmock.h>
#include <zlib.h>

#include <qpdf/Pl_Discard.hh>
#include <qpdf/QPDF.hh>

#include "platform/pdf/PDFDocument.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

using testing::Optional;

std::optional<std::string> decoded(std::string_view data, std::string_view entries) {
    const auto document = PDFDocument::open(
        Data(pdfFile({"<</Type/Catalog/Pages<<>>/Data 2 0 R>>", pdfStream(data, entries)})));
    // Expected results must stay below this maximum of 1 MiB, where decoding stops.
    const auto bytes = document->catalog()["Data"].streamData(1 << 20);
    return bytes ? std::optional(std::string(bytes->view())) : std::nullopt;
}

// Values are narrowed to their low byte, which stored() relies on for ~size.
std::string bytes(std::initializer_list<int> values) {
    return {values.begin(), values.end()};
}

TEST(StreamFilters, expandLZWAcrossCodeLengths) {
    // 2,600 letters that define 375 codes.
    const auto data = decodeBase64(
        "gBBIRDIpCIhCIpDIJFIhDh0OIhFIMEg0IIZChZEjURgUUg8JjMPiESj0WjEMjcSgcFj8KhkiIccksJk8bjkrisgl8i"
        "mUsk0ZlMdn06hs8klDi9AjUqmcuosPns5pMopdCqUho0TpE1oM4ltYqFHqVcqtei1gkdasdKm9NtExsUtsltpFvqNy"
        "tlMus7sNqvFUulXvlpptzvWCp+Erd5q1fwdwv0/wGHx2JyGFxlmokwu+Sm2Us+Pzs0zNu0Vxz1d02W0dTz+N0Os1Gk"
        "yewzdZzG1zVOzmz12qveyyO01+7u2+w223m4xe61e94e/svP5lr53B6G54vUvva4GI7PN7fY6t/8fg8up6fk7vi7+V"
        "8PW8/w9PE9+x+Pm++39vy/blv6/T1vRAL1MC+kCvtAcEMU/0Fvw+rpQPCEEwk0D+QbAUJwwy73QfDjWuS4zTujETuQ"
        "zA0LwBFEFQ3FcOwdFzjxK0r2RZCzlRm70PxfEMawJG8TRtGENRVHUPRlEkdyS4UlyNJUkSfJsoxzKEYyk/MUyrKcry"
        "3LMWyxCMhSBIktRHLkiy9MUfwZMswTVCsxzbHzrzJOj5rOgI");
    std::string letters;
    for (int i = 0; i < 2600; ++i) letters += static_cast<char>('A' + (i * i / 7 + i) % 5);
    // The table starts at 258, so this many codes take it past 511, where the code length changes.
    // With /EarlyChange 0 it changes one code later, and the text below comes out wrong.
    EXPECT_THAT(decoded(data->view(), "/Filter/LZWDecode"), Optional(letters));
    EXPECT_THAT(decoded(data->view(), "/Filter/LZWDecode/DecodeParms<</EarlyChange 0>>"),
                testing::Not(Optional(letters)));
    // The first nine bits are 256, a clear; the next nine are 511, far beyond the next free code
    // 258.
    EXPECT_EQ(decoded("\x80\x7F\xFF", "/Filter/LZWDecode"), std::nullopt);  // an undefined code
}

// A host may read the same file by qpdf.
TEST(StreamFilters, limitOurOwnDocumentsAndNoOthers) {
    // One MiB more than the limit allows.
    const std::string zeros(65 << 20, '\0');
    std::string deflated(1 << 20, '\0');
    // The room on the way in, the compressed length on the way out.
    uLongf size = deflated.size();
    ASSERT_EQ(compress(reinterpret_cast<Bytef*>(deflated.data()), &size,
                       reinterpret_cast<const Bytef*>(zeros.data()), zeros.size()),
              Z_OK);
    const std::string file = pdfFile({"<</Type/Catalog/Pages<<>>/Data 2 0 R>>",
                                      pdfStream(deflated.substr(0, size), "/Filter/FlateDecode")});

    const auto document = PDFDocument::open(Data(file));
    QPDF host;
    host.processMemoryFile("host", file.data(), file.size());
    const auto canDecode = [](QPDF& reader) {
        Pl_Discard end;
        // The output is discarded, and the result is false if the stream can't be decoded.
        return reader.getRoot().getKey("/Data").pipeStreamData(&end, 0, qpdf_dl_generalized);
    };
    EXPECT_FALSE(canDecode(document->qpdf()));
    // The same filter runs here, but reading from memory moves no DocumentSource, so nothing is
    // counted.
    EXPECT_TRUE(canDecode(host));
}

// Deflated data that is stored as it is; its checksum is wrong, which readers forgive.
std::string stored(const std::string& data) {
    const int size = static_cast<int>(data.size());
    // A zlib header, then one final stored block: its length and the complement of it, low byte
    // first. 20 bytes give 20, 0, 235, 255. The high bytes are fixed, so the data may have at most
    // 255 bytes.
    return bytes({0x78, 1, 1, size, 0, ~size, 0xFF}) + data + std::string(4, '\0');
}

TEST(StreamFilters, undoPredictions) {
    // In the first case each row starts with its type, 0 to 4. The fourth adds the mean of left
    // and above: over 2, 4, 7 the coded 5, 5, 5 become 5 + 1 = 6, 5 + 5 = 10 and 5 + 8 = 13. The
    // case of the huge row declares 128,000,000,000 bytes and holds one.
    const struct {
        const char* name;
        std::string coded;
        const char* parameters;
        std::optional<std::string> decoded;
    } cases[] = {
        {"every PNG type", bytes({0, 10, 20, 30, 1, 1, 2, 3, 2, 1, 1, 1, 3, 5, 5, 5, 4, 1, 1, 1}),
         "/Predictor 15/Columns 3", bytes({10, 20, 30, 1, 3, 6, 2, 4, 7, 6, 10, 13, 7, 11, 14})},
        {"two colours, unfinished row", bytes({1, 1, 2, 3, 4, 1, 5, 6, 7}),
         "/Predictor 12/Columns 2/Colors 2", bytes({1, 2, 4, 6, 5, 6, 12})},
        {"pixels of one and a half bytes", bytes({1, 1, 2, 3}),
         "/Predictor 11/Columns 2/Colors 3/BitsPerComponent 4", bytes({1, 2, 4})},
        {"TIFF", bytes({1, 2, 3, 4, 5, 6}), "/Predictor 2/Columns 3", bytes({1, 3, 6, 4, 9, 15})},
        {"TIFF, 16 bits", bytes({0, 255, 0, 2}), "/Predictor 2/Columns 2/BitsPerComponent 16",
         bytes({0, 255, 1, 1})},
        {"a row larger than memory", bytes({0, 7}), "/Predictor 12/Columns 2000000000/Colors 64",
         bytes({7})},
        {"impossible", "x", "/Predictor 7", std::nullopt},
        {"negative", "x", "/Predictor 12/Columns -1", std::nullopt},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(decoded(stored(c.coded),
                          "/Filter/FlateDecode/DecodeParms<<" + std::string(c.parameters) + ">>"),
                  c.decoded);
    }
}

}  // namespace
}  // namespace zerafin
