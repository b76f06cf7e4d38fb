#pragma once

namespace zerafin::pdf {

// Makes qpdf decode no stream to more than 64 MiB, also those that it reads for itself when it
// opens a file. A few kilobytes could fill the memory otherwise. Call it before opening; only the
// first call acts.
void limitDecodedStreams();

}  // namespace zerafin::pdf
