/*
 * Puts one recorded meeting into the pilot chat of the sample organisation, with its video,
 * transcript file and completed recap. The messages are stored directly with past times, without
 * the pauses a live recording goes through.
 */
import { seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import type { Messenger } from "../../messenger.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { meetingVideo, recapFile } from "./recapFiles.ts";
import { storedRecaps } from "./storedRecap.ts";

const MINUTE = 60_000;

/** One meeting of the sample organisation was recorded, so that there is a recap to open at once. */
export function addSampleRecap(messenger: Messenger): void {
  const { organisation } = messenger;
  const chat = organisation.conversations.get(CHATS.pilot.id);
  const invitation = chat?.messages.at(-1);
  // Without the chat, or a message to date the meeting from, no sample is added.
  if (!chat || !invitation) return;
  const seat = seatIn(organisation, chat.id, PEOPLE.marina.id);
  // If the invitation came at 12:00, the meeting starts at 12:10, the recording is posted at 12:14
  // and the transcript at 12:16.
  const heldAt = invitation.createdAt + 10 * MINUTE;
  const video = meetingVideo();
  const file = recapFile(CHATS.pilot.title);
  const lines = [
    { body: "Запись конференции", attachments: [video], createdAt: heldAt + 4 * MINUTE },
    { body: "Транскрибация конференции", attachments: [file], createdAt: heldAt + 6 * MINUTE },
  ];
  for (const line of lines) storeMessage(organisation, seat, line);
  // Everyone has read up to the last post, so the sample shows nothing unread.
  for (const member of chat.members.values()) member.readAt = chat.lastPostedAt;
  storedRecaps(messenger).set(file.id, {
    title: CHATS.pilot.title,
    heldAt,
    mediaId: video.id,
    summary: "completed",
    revision: 1,
  });
}
