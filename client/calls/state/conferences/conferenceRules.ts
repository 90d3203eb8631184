import type { Conference } from "../../../records/conference.ts";

/** The user has to wait until somebody who may begin the conference does so. */
export function isManagementOnlyConference(conference: Conference): boolean {
  const { planning, status, reusable, can_manage_settings: manages = false } = conference;
  if (planning?.schedule_version === 1) return false;
  if (planning && status === "planned") return !manages;
  if (!reusable || (status !== "planned" && status !== "finished")) return false;
  // The permanent conference of a chat is begun by whoever has that chat, and in a channel by those who manage it.
  const { management_only, chat_conversation_id, chat_conversation } = conference;
  return Boolean(management_only) || !chat_conversation_id || (chat_conversation?.type === "channel" && !manages);
}

/** There is a chat beside the conference that this user may open. */
export function hasConferenceChat(conference: Conference): boolean {
  const chat = conference.chat_conversation;
  return (
    chat !== undefined &&
    chat.id === conference.chat_conversation_id &&
    !conference.management_only &&
    !chat.management_only
  );
}
