// The packed dictionary inside the library: ten pieces of nearly the same length, and functions that tell their
// lengths. IMAGE is the file's path.
  .section .rodata
image:
  .incbin IMAGE
end:

.macro piece n
  .globl ReadyKWO_\n, getReadyKWOLen_\n
  .type ReadyKWO_\n, @object
  .type getReadyKWOLen_\n, @function
  .set ReadyKWO_\n, image + (end - image) * \n / 10
  .text
getReadyKWOLen_\n:
  movl $((end - image) * (\n + 1) / 10 - (end - image) * \n / 10), %eax
  ret
.endm
.irp n, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9
  piece \n
.endr

  .section .note.GNU-stack, "", @progbits
