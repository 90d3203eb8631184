import { fetchUploadCode } from "../../conversations/sending/fetchUploadCode.ts";

/**
 * Whoever loses the network can still attach a file or record a voice note, and sees what has gone wrong. A page may
 * also be older than the release on the server, which has none of its code: there, too, chats are read and a call rings.
 */
const OFFLINE_CODE = [
  () => import("../menu/MessageContextMenu.tsx"),
  () => import("../../conversations/messages/messageActions.ts"),
  () => import("../../chats/menu/ConversationActionsMenu.tsx"),
  () => import("../../chats/menu/chatActions.ts"),
  () => import("./AttachmentMenu.tsx"),
  () => import("./ComposerNotices.tsx"),
  () => import("./ComposerBars.tsx"),
  () => import("./DraftCargo.tsx"),
  () => import("./files/acceptFiles.ts"),
  () => import("./files/DraftMediaComposer.tsx"),
  () => import("../../composer/mentions/MentionPicker.tsx"),
  () => import("../../composer/voice/voiceRecorder.ts"),
  () => import("../../composer/voice/RecordingDock.tsx"),
  () => import("../../calls/state/liveCalls.ts"),
  () => import("../../calls/state/callHandlers.ts"),
  () => import("../../calls/state/conferences/createConferenceHandlers.ts"),
  () => import("../../calls/state/conferences/conferenceManagement.ts"),
  () => import("../../calls/screens/layer/Invitations.tsx"),
  () => import("../../calls/screens/layer/CallPanelHost.tsx"),
  () => import("../../calls/screens/layer/ConferenceLeaveDialog.tsx"),
  () => import("../../calls/screens/sidebar/SidebarCalls.tsx"),
  () => import("../../chats/list/NoChats.tsx"),
  () => import("../../composer/polls/PollComposerDialog.tsx"),
  () => import("../selection/SelectionBar.tsx"),
  () => import("../forwarding/ForwardPickerDialog.tsx"),
  () => import("../scheduled/ScheduledMessagesDialog.tsx"),
  () => import("../../conversations/discussions/liveDiscussions.ts"),
  () => import("../discussion/discussionViews.ts"),
  () => import("../assistant/AssistantWork.tsx"),
  () => import("../bots/botViews.ts"),
  () => import("../message/contents/fileViews.ts"),
  () => import("../message/contents/MessageStickerCard.tsx"),
  () => import("../../content/viewer/AttachmentViewerDialog.tsx"),
  () => import("../../content/polls/PollCard.tsx"),
  // By far the largest.
  () => import("./EmojiPanel.tsx"),
  () => import("../menu/ReactionPicker.tsx"),
];

/** One after another, so that what the user opens meanwhile does not queue behind all of it. */
export async function loadOfflineCode(): Promise<void> {
  fetchUploadCode();
  for (const load of OFFLINE_CODE) await load().catch(() => {});
}
