/* Marks what libostrel.so exports. Everything else stays inside the library. */
#ifndef OSTREL_EXPORT_H
#define OSTREL_EXPORT_H

#define OSTREL_EXPORT __attribute__((visibility("default")))

/* Declares an exported constant of C++, or behind "static" one of a class. Most are only values to the code
 * that uses them, so one source defines OSTREL_EMIT_CONSTANTS to put them all into the library. */
#ifdef OSTREL_EMIT_CONSTANTS
#define OSTREL_CONSTANT __attribute__((visibility("default"), used)) inline constexpr
#else
#define OSTREL_CONSTANT __attribute__((visibility("default"))) inline constexpr
#endif

#endif
