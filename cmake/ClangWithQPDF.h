// qpdf's JSON.hh destroys a vector of a type that isn't complete yet, which clang refuses in C++20.
// Only its name is needed here.
#define JSON_HH
class JSON;
