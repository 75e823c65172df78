// The files that are made beside this one, each under a name for fonts.cpp.
#ifdef _WIN32
#define READ_ONLY ".section .rdata, \"dr\"\n"
#define INSIDE_THE_MODULE(name)
#else
#define READ_ONLY ".section .rodata\n"
#define INSIDE_THE_MODULE(name) ".hidden " name "\n"
#endif

#define LINK(name, file)                                                                                     \
    asm(READ_ONLY ".balign 4\n.globl " name "\n" INSIDE_THE_MODULE(name) name ":\n.incbin \"" file           \
                                                                              "\"\n.text\n")

LINK("lato_regular", "Lato-Regular.outlines");
LINK("lato_bold", "Lato-Bold.outlines");
