/**
 * Whoever loses the network can still attach a file or record a voice note, and sees what has gone wrong. And whatever
 * takes the focus when it opens is there at once, before the next letter is typed.
 * A page may also be older than the release on the server, which has none of its code: a call rings there as well.
 */
export async function loadOfflineCode(): Promise<void> {
  await Promise.all([
    import("../forwarding/ForwardPickerDialog.tsx"),
    import("../scheduled/ScheduledMessagesDialog.tsx"),
    import("../../composer/polls/PollComposerDialog.tsx"),
    import("./EmojiPanel.tsx"),
    import("../../chats/contact/returnHandlers.ts"),
    import("../../chats/list/NoChats.tsx"),
    import("./AttachmentMenu.tsx"),
    import("./ComposerNotices.tsx"),
    import("./ComposerBars.tsx"),
    import("../search/ThreadSearchBar.tsx"),
    import("./DraftCargo.tsx"),
    import("../../composer/voice/RecordingBar.tsx"),
    import("../../composer/voice/voiceRecorder.ts"),
    import("./files/acceptFiles.ts"),
    import("./files/DraftMediaComposer.tsx"),
    import("../../composer/voice/RecordingDock.tsx"),
    import("../../conversations/discussions/discussionHandlers.ts"),
    import("../../conversations/drafts/attachmentRecords.ts"),
    import("../../conversations/drafts/draftMediaHandlers.ts"),
    import("../../conversations/sending/uploadMessage.ts"),
    import("../../core/media/uploadFiles.ts"),
    import("../../calls/state/liveCalls.ts"),
    import("../../calls/state/callHandlers.ts"),
    import("../../calls/state/conferences/createConferenceHandlers.ts"),
    import("../../calls/state/conferences/conferenceManagement.ts"),
    import("../../calls/screens/layer/CallPanelHost.tsx"),
    import("../../calls/screens/layer/Invitations.tsx"),
    import("../../calls/screens/layer/ConferenceLeaveDialog.tsx"),
    import("../../calls/screens/sidebar/SidebarCalls.tsx"),
  ]);
}
