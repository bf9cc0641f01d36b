// What the check of the relays asks.
#pragma once

#include <string>

#include "message/tqxmsg.h"

// Whether the server that a record names would never write the queue id beside it. `servers` becomes the
// names of the kinds of servers considered (queueid.cpp).
bool isForgedQueueId(const TQXMSG& message, const BLOCKRECEIVED& record, std::string& servers);

// Whether the message claims to come from Hotmail's web mail, and its header belies it (hotmail.cpp).
bool isForgedHotmail(const TQXMSG& message);
