import type { Conference } from "../../../records/conference.ts";

/** The user has to wait until somebody who may manage the conference starts it. */
export function isManagementOnlyConference(conference: Conference): boolean {
  const { planning, status } = conference;
  if (planning?.schedule_version === 1) return false;
  if (planning && status === "planned") return conference.can_manage_settings !== true;
  return Boolean(conference.reusable && conference.management_only) && (status === "planned" || status === "finished");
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
