#include <gmock/gmock.h>

// Fontconfig loses a few patterns of its configuration files whenever it reads them.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig";
}

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
