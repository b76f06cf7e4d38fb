# Three libraries, each from the folders that bear its name's subject:
#   ZerafinPlatform    platform/ and native/
#   ZerafinInspection  inspection/
#   ZerafinCore        core/
# Every folder adds its own sources with target_sources(). The tests of a library make one program.

function(zerafin_component name)
    add_library(${name} STATIC)
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
    if(NOT PROJECT_IS_TOP_LEVEL)
        # A host hears no warnings of our headers, nor of the fields that it leaves out of {.a = 1}.
        set_target_properties(${name} PROPERTIES SYSTEM TRUE)
        target_compile_options(${name} INTERFACE
            $<$<COMPILE_LANGUAGE:CXX>:-Wno-missing-field-initializers>)
    endif()
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${ARGN})
    target_compile_features(${name} PUBLIC cxx_std_20)
    if(ZERAFIN_TESTS)
        add_executable(${name}Tests ${PROJECT_SOURCE_DIR}/cmake/TestMain.cpp)
        target_link_libraries(${name}Tests PRIVATE ${name} GTest::gmock)
        target_compile_options(${name}Tests PRIVATE -O0)  # they are compiled more often than run
        add_test(NAME ${name} COMMAND ${name}Tests WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
    endif()
endfunction()

zerafin_component(ZerafinPlatform
    Threads::Threads zerafin::icu zerafin::crypto zerafin::simdjson zerafin::qpdf zerafin::poppler
    zerafin::cairo zerafin::lcms zerafin::fonts zerafin::png zerafin::jpeg zerafin::zlib
    zerafin::zstd zerafin::glu)
zerafin_component(ZerafinInspection ZerafinPlatform)
zerafin_component(ZerafinCore ZerafinInspection ZerafinPlatform)
# Part of every program that is checked for leaks.
if(ZERAFIN_SANITIZE OR ZERAFIN_FUZZERS)
    target_sources(ZerafinPlatform INTERFACE ${PROJECT_SOURCE_DIR}/cmake/KnownLeaks.cpp)
endif()

# Nearly every file of the core needs these; reading them once takes minutes off a build.
target_precompile_headers(ZerafinCore PRIVATE core/document/NativeDocumentContent.h)
if(ZERAFIN_TESTS)
    target_precompile_headers(ZerafinCoreTests PRIVATE
        <gmock/gmock.h> core/document/NativeDocumentContent.h)
endif()

# zerafin_tests(ZerafinCore FooTest.cpp ...): tests beside what they test.
function(zerafin_tests component)
    if(ZERAFIN_TESTS)
        list(TRANSFORM ARGN PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
        target_sources(${component}Tests PRIVATE ${ARGN})
    endif()
endfunction()

# zerafin_benchmark(PathBenchmark ZerafinCore): PathBenchmark.cpp becomes a program of its own.
function(zerafin_benchmark name)
    if(ZERAFIN_BENCHMARKS)
        add_executable(${name} ${name}.cpp)
        target_link_libraries(${name} PRIVATE ${ARGN} benchmark::benchmark)
    endif()
endfunction()

# zerafin_fuzzer(InspectorFuzzer ZerafinInspection): a libFuzzer program from InspectorFuzzer.cpp.
function(zerafin_fuzzer name)
    if(ZERAFIN_FUZZERS)
        add_executable(${name} ${name}.cpp)
        target_link_libraries(${name} PRIVATE ${ARGN})
        target_link_options(${name} PRIVATE -fsanitize=fuzzer)
    endif()
endfunction()

# zerafin_embed(ZerafinPlatform srgbProfile data/srgb.icc): the file's bytes, declared by whoever uses them as
#   namespace zerafin::embedded { extern const std::span<const std::uint8_t> srgbProfile; }
function(zerafin_embed component name file)
    set(input ${PROJECT_SOURCE_DIR}/${file})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${input})
    file(READ ${input} bytes HEX)
    string(REGEX REPLACE "(................................)" "\\1\n" bytes "${bytes}")
    string(REGEX REPLACE "([0-9a-f][0-9a-f])" "0x\\1," bytes "${bytes}")
    file(CONFIGURE OUTPUT ${name}.cpp @ONLY CONTENT [[
#include <cstdint>
#include <span>

namespace zerafin::embedded {

static constexpr std::uint8_t bytes[] = {
@bytes@
};
extern const std::span<const std::uint8_t> @name@;
constinit const std::span<const std::uint8_t> @name@ = bytes;

}  // namespace zerafin::embedded
]])
    target_sources(${component} PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
endfunction()
