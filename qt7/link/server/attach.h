// How a process becomes part of a running instance: it finds the message server, and attaches the
// instance's shared segments and its controller queue.
#pragma once
#include <cstdint>

#include "qt7/ipc/messages/controller_message.h"
#include "qt7/ipc/messages/server_client.h"

namespace qt7 {

// This process's connection. sent and received are the latest messages, whose data stay for the
// next one.
struct Attachment {
  ServerClient server;
  KeySet akeys;
  ServerMessage sent, received;
  CtlMsg controller;  // its queue id is -1 without a controller
};
Attachment& attachment();

// The measuring program opens the instance and clears what its processes share. 0, an error code,
// or the status with which the server refuses.
[[nodiscard]] int InitSys(int32_t option_word);
// Another process joins it and changes nothing.
[[nodiscard]] int GetAttachedSys(int32_t option_word);
int CloseDalvo();  // detaches, and closes the instance

int GetAttachedServer(int32_t code);  // one request to a server just found; its status
int SendAMessage(int32_t code, int32_t reply_code);  // 0: doesn't wait for a reply
int GetAMessage(int32_t reply_code);                 // 0: any; the message's code
int CheckServermessage();                            // code of a waiting message or kErrNoMessage

}  // namespace qt7
