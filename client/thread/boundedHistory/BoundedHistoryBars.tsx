import { StorageNotice } from "./StorageNotice.tsx";
import { VoicePlaybackDock } from "./VoicePlaybackDock.tsx";

/** Between the thread's header and its messages. Both are empty most of the time. */
export function BoundedHistoryBars({ conversationId }: { conversationId: string }) {
  return (
    <>
      <StorageNotice conversationId={conversationId} />
      <VoicePlaybackDock />
    </>
  );
}
