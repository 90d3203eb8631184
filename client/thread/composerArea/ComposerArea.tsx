import { memo } from "react";
import { canSendInConversation } from "../../conversations/display/conversationTexts.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useOpenConversation } from "../../conversations/list/listViews.ts";
import { classNames } from "../../look/classNames.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, SendGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { ComposerSlotProps } from "../ThreadPanel.tsx";
import { EditBar, ReplyBar } from "./ComposerBars.tsx";
import { ComposerInput } from "./ComposerInput.tsx";
import "./ComposerArea.css";

/** The writing end of the thread. */
export const ComposerArea = memo(function ComposerArea({ followAfterSend, onJumpToMessage }: ComposerSlotProps) {
  const { drafts, sending } = useApp().do;
  const conversation = useOpenConversation();
  const busy = useSlice(statusLine, (state) => state.busy);
  const { composerReplyTarget, composerEditingMessageId, composerHasText, draftStorageError } = useSlice(
    composerState,
    (state) => state,
  );
  const isEditing = composerEditingMessageId !== "";
  const editedMessage = useSlice(openConversation, ({ openWindow }) =>
    isEditing ? (openWindow.messages.findLast(({ id }) => id === composerEditingMessageId) ?? null) : null,
  );

  const enabled = canSendInConversation(conversation);
  const isChannelReader = !enabled && conversation?.type === "channel";
  const editsCaption = Boolean(editedMessage?.attachments?.length);
  const composerPlaceholder = editsCaption ? "Подпись к вложениям…" : "Напишите сообщение";
  const canSendMessage = enabled && !busy;
  const hasContent = composerHasText || editsCaption;

  function submitComposer() {
    if (!hasContent) return;
    if (isEditing) return void sending.editMessage();
    void sending.sendComposerMessage();
    followAfterSend();
  }

  return (
    <>
      {draftStorageError && (
        <Banner
          className="composerStorageError"
          variant="warning"
          action={<TextButton onClick={() => void drafts.retryDraftStorage()}>Повторить</TextButton>}
        >
          {draftStorageError}
        </Banner>
      )}
      {isChannelReader && (
        <p className="composer composer-off composerNote">Подписчики читают канал без права публикации</p>
      )}
      {/* Hidden, not removed: a look into a channel must not cost a new editor. */}
      <div className={classNames("composer", !enabled && "composer-off")} hidden={isChannelReader}>
        {isEditing && <EditBar message={editedMessage} onJumpToMessage={onJumpToMessage} />}
        {composerReplyTarget && <ReplyBar target={composerReplyTarget} onJumpToMessage={onJumpToMessage} />}
        <div className="composerBar">
          <ComposerInput
            placeholder={composerPlaceholder}
            enabled={enabled}
            isGroup={conversation?.type === "group"}
            // Also while there is nothing to send: Enter in an empty field must not start a blank line.
            canSubmit={canSendMessage}
            onSubmit={submitComposer}
          />
          <IconButton
            variant="speak"
            icon={isEditing ? CheckGlyph : SendGlyph}
            label={isEditing ? "Сохранить изменения" : "Отправить"}
            title={isEditing ? (busy ? "Сохраняем…" : "Сохранить") : "Отправить"}
            busy={isEditing && busy}
            disabled={!canSendMessage || !hasContent}
            // The focus, and with it a phone's keyboard, stays in the field.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => {
              submitComposer();
              drafts.focusComposer();
            }}
          />
        </div>
      </div>
    </>
  );
});
