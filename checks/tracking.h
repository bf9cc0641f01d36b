// Marks in links that tell the sender who opened them.
#pragma once

#include "message/tqxmsg.h"

// What ties the links and images to the one recipient of a message; 0 when nothing does.
//   1, 2, 3  his address behind a link's path, with "!" for "@" or in one of two ciphers
//   4        an image named like the Message-ID and the boundary
//   5        a parameter made for him
//   6        his address in a link of a plain text, in base64 or with "--" for "@"
//   7        his address turned round
//   8        the Message-ID in a link to its own domain
int32_t checkTracking(const TQXMSG& message);
