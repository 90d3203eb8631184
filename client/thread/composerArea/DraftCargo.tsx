import { composerState } from "../../conversations/drafts/composerState.ts";
import type { Message } from "../../records/message.ts";
import { useSlice } from "../../runtime/context.ts";
import { DraftFiles } from "./files/DraftFiles.tsx";
import { EditAttachmentTray } from "./files/EditAttachmentTray.tsx";
import { ForwardCard } from "./ForwardCard.tsx";
import { StickerDraft } from "./StickerDraft.tsx";
import "./DraftCargo.css";

/** What the next send carries besides its text. */
export function DraftCargo({ editedMessage }: { editedMessage: Message | null }) {
  const { composerDraftConversationId, pendingForwardDraft, composerEditingMessageId, composerFiles, composerSticker } =
    useSlice(composerState, (state) => state);
  return (
    <>
      {pendingForwardDraft && <ForwardCard chatId={composerDraftConversationId} draft={pendingForwardDraft} />}
      {composerEditingMessageId ? (
        <EditAttachmentTray key={composerEditingMessageId} message={editedMessage} />
      ) : (
        composerFiles.length > 0 && <DraftFiles files={composerFiles} />
      )}
      {composerSticker && <StickerDraft sticker={composerSticker} />}
    </>
  );
}
