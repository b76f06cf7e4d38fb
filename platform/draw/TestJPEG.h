/*
 * Encodes a tiny picture in memory with libjpeg and adds an Exif marker that holds the wanted
 * orientation. The calls follow the order the library demands: destination and input format,
 * defaults, start, marker, rows, finish.
 */
#pragma once

#include <cstddef>
#include <cstdio>

#include <jpeglib.h>

#include <cstdlib>
#include <string>

// Small JPEG files for tests.
namespace zerafin {

inline std::string exif(int orientation) {
    using namespace std::string_literals;
    // The s suffixes keep the zero bytes, at which an ordinary C string would end. The orientation
    // is written as a single byte.
    return "MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0"s + static_cast<char>(orientation) +
           "\0\0\0\0\0\0"s;
}

// 16 × 8 pixels of gray, RGB or CMYK. The left half has all components at their greatest, the top
// half of the right one only the first.
inline std::string jpeg(int orientation, int components = 1) {
    jpeg_compress_struct encoder;
    jpeg_error_mgr errors;
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    unsigned char* file = nullptr;
    // With a null pointer and size 0 the library allocates the buffer itself. Destroying the
    // encoder does not release it, so it is freed separately below.
    unsigned long size = 0;
    jpeg_mem_dest(&encoder, &file, &size);
    encoder.image_width = 16, encoder.image_height = 8;
    encoder.input_components = components;
    encoder.in_color_space = components == 1 ? JCS_GRAYSCALE : components == 3 ? JCS_RGB : JCS_CMYK;
    // The defaults depend on the input colour space, which must therefore be set before.
    jpeg_set_defaults(&encoder);
    jpeg_start_compress(&encoder, TRUE);
    // The length of 6 includes the literal's own terminator, as the identifier ends in two zero
    // bytes.
    const std::string marker = std::string("Exif\0", 6) + exif(orientation);
    jpeg_write_marker(&encoder, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(marker.data()),
                      marker.size());
    for (int y = 0; y < 8; y++) {
        JSAMPLE row[16 * 4] = {};
        for (int x = 0; x < 16; x++)
            for (int c = 0; c < components; c++)
                row[x * components + c] = x < 8 || (components > 1 && y < 4 && c == 0) ? 255 : 0;
        JSAMPROW rows[] = {row};
        jpeg_write_scanlines(&encoder, rows, 1);
    }
    jpeg_finish_compress(&encoder);
    const std::string result(reinterpret_cast<char*>(file), size);
    jpeg_destroy_compress(&encoder);
    std::free(file);
    return result;
}

}  // namespace zerafin
