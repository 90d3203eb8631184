/** Whoever loses the network can still attach a file or record a voice note, and sees what has gone wrong. */
export async function loadOfflineCode(): Promise<void> {
  await Promise.all([
    import("../../chats/list/NoChats.tsx"),
    import("./AttachmentMenu.tsx"),
    import("./ComposerNotices.tsx"),
    import("./ComposerBars.tsx"),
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
