/*
 * Imports a page with two multiplied rectangles, with and without an RGB transparency group, and
 * expects its editable and preserved documents to look exactly like the source.
 */
#include <gtest/gtest.h>

#include "core/corpus/IllustratorCorpus.h"
#include "platform/files/TestFolder.h"
#include "platform/pdf/TestPDF.h"

namespace zerafin {
namespace {

TEST(PreviewComparison, blendsPagesAndTheirImportsAlike) {
    const TestFolder folder;
    // The rectangles overlap from 60 to 110 across and 20 to 70 up, where multiplying gives 0 .25
    // 0.
    const std::string content = "/M gs 0 .5 1 rg 20 20 90 60 re f 1 .5 0 rg 60 10 90 60 re f";
    for (const char* group : {"", "/Group<</S/Transparency/CS/DeviceRGB>>"}) {
        const CorpusFile file = IllustratorCorpusAssessment::prepare(folder.write(
            "drawing.pdf", onePagePDF(content, "/ExtGState<</M<</BM/Multiply>>>>", {}, group)));
        ASSERT_EQ(file.previews.size(), 2);
        for (const CorpusPreview& preview : file.previews) {
            SCOPED_TRACE(group + preview.mode);
            EXPECT_EQ(preview.meanChannelError, 0);
        }
    }
}

}  // namespace
}  // namespace zerafin
