/**
 * Whoever loses the network can still attach a file or record a voice note, and sees what has gone wrong. The search's
 * field is there at once, or the first letters typed for it would go into the composer. What keeps presses from going
 * astray comes along.
 */
export async function loadOfflineCode(): Promise<void> {
  await Promise.all([
    import("../body/keepAim.ts").then(({ keepAim }) => keepAim()),
    import("../../chats/list/NoChats.tsx"),
    import("./AttachmentMenu.tsx"),
    import("./ComposerNotices.tsx"),
    import("./ComposerBars.tsx"),
    import("../search/ThreadSearchBar.tsx"),
    import("./DraftCargo.tsx"),
    import("./VoiceRecording.tsx"),
    import("./files/acceptFiles.ts"),
    import("./files/DraftMediaComposer.tsx"),
    import("../../composer/voice/RecordingDock.tsx"),
    import("../../conversations/drafts/attachmentRecords.ts"),
    import("../../conversations/drafts/draftMediaHandlers.ts"),
    import("../../conversations/drafts/lostEdits.ts"),
    import("../../conversations/sending/uploadMessage.ts"),
  ]);
}
