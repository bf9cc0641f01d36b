/* Marks what libostrel.so exports. Everything else stays inside the library. */
#ifndef OSTREL_EXPORT_H
#define OSTREL_EXPORT_H

#define OSTREL_EXPORT __attribute__((visibility("default")))

#endif
