#pragma once

#include <qpdf/Buffer.hh>
#include <qpdf/BufferInputSource.hh>

#include "platform/base/Data.h"

namespace zerafin {

// The bytes of a document for qpdf, which reads an object when it is first asked for. Objects that
// need one another to be read (streams that take their length from other streams) would exhaust the
// stack; where little of it is left, they count as damaged.
class DocumentSource : public BufferInputSource {
  public:
    explicit DocumentSource(const Data&);

    bool wasExhausted() const { return isExhausted; }
    // How often the calling thread has gone to a place in any of these, to read there.
    static std::size_t seekCount();

    void seek(qpdf_offset_t offset, int whence) override;  // begins the reading of an object

  private:
    const Data data;
    bool isExhausted = false;
};

}  // namespace zerafin
