import { draftId } from "../../conversations/drafts/composerDraft.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { editedScheduleId } from "../scheduled/scheduledEdit.ts";

/** A correction that the server has not taken waits here, so that it never pushes aside what is being typed. */
export function UnsavedEdits() {
  const { drafts, history } = useApp().do;
  const conversationId = useSlice(composerState, (state) => state.composerDraftConversationId);
  const messageId = useSlice(composerState, (state) => (state.pendingForwardDraft ? "" : state.unsavedEditIds[0]));
  if (!messageId) return null;

  const resume = () => {
    drafts.openDraft(draftId(conversationId, "edit", messageId));
    if (!editedScheduleId(messageId)) history.focusMessage(messageId);
    drafts.focusComposer();
  };
  const discard = () => {
    void drafts.replaceDraft(draftId(conversationId, "edit", messageId), null);
    drafts.focusComposer();
  };

  return (
    <Banner
      variant="warning"
      action={
        <>
          <TextButton onClick={resume}>Открыть</TextButton>
          <TextButton onClick={discard}>Отбросить</TextButton>
        </>
      }
    >
      Исправление сообщения не сохранено
    </Banner>
  );
}
