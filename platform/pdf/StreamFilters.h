#pragma once

namespace zerafin::pdf {

// Makes qpdf decode no stream of a DocumentSource to more than 64 MiB, also those that it reads for
// itself when it opens a file. A few kilobytes could fill the memory otherwise. Call it before
// opening; only the first call acts.
//
// All of the process gets these filters, but what a host reads by qpdf has no limit.
void limitDecodedStreams();

}  // namespace zerafin::pdf
