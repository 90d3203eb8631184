import { useCallback, useSyncExternalStore } from "react";
import { aiContextOf } from "../../../composer/ai/aiContext.ts";
import { type AiResult, ComposerAiEditor } from "../../../composer/ai/writing/ComposerAiEditor.tsx";
import { conversationAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { useViewer } from "../../../conversations/display/viewer.ts";
import { composerContent, composerField } from "../../../conversations/drafts/composerState.ts";
import { writableConversationId } from "../../../conversations/drafts/draftBinding.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { ComposerFacts } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";
import { useChatTitle } from "../files/useChatTitle.ts";
import { useAiAccess } from "./useAiAccess.ts";

/** The AI editor over the open chat's draft. `source` is the text that it was opened for. */
export function DraftAiEditor({ facts, source }: { facts: ComposerFacts; source: string }) {
  const app = useApp();
  const viewer = useViewer();
  const title = useChatTitle();
  const isOpen = useSlice(composerView, (view) => view.isAiOpen);
  const composerText = useComposerText(isOpen);
  const { obstacle, canCreatePost } = useAiAccess(facts);
  const { conversation, conversationId } = facts;
  const view = app.slice(composerView);

  async function apply({ text, mode, cover, baseComposerText }: AiResult) {
    const field = app.resource(composerField).current;
    if (obstacle || !field || writableConversationId(app) !== conversationId) {
      throw new Error("Чат или права на отправку изменились. Откройте редактор заново.");
    }
    if (app.resource(composerContent).snapshot.body !== baseComposerText) {
      throw new Error("Черновик сообщения изменился. Обновите текст в ИИ-редакторе.");
    }
    if (mode === "text") return field.replaceContent({ body: text, mentions: [] });
    if (!canCreatePost) throw new Error("Создание поста сейчас недоступно.");
    await app.do.draftMedia.applyComposerPost(text, cover, conversationId);
    if (cover) view.set({ isMediaComposerOpen: true });
  }

  function close() {
    view.set({ isAiOpen: false });
    if (!view.get().isMediaComposerOpen) app.do.drafts.focusComposer();
  }

  return (
    <ComposerAiEditor
      key={`${conversationId} ${source}`}
      open={isOpen}
      context={aiContextOf(app, conversationId)}
      place={{
        title,
        avatarSrc: conversation && conversationAvatarSrc(conversation, viewer),
        type: conversation?.type === "group" ? "group" : "channel",
      }}
      initialText={source}
      initialMode={source.trim() ? "text" : "post"}
      composerText={composerText}
      canCreatePost={canCreatePost}
      applyDisabled={obstacle !== ""}
      onApply={apply}
      onClose={close}
    />
  );
}

/** A hidden editor costs a keystroke nothing: it catches up when it is shown again. */
function useComposerText(follows: boolean): string {
  const content = useApp().resource(composerContent);
  const subscribe = useCallback(
    (watcher: () => void) => {
      if (follows) content.watchers.add(watcher);
      return () => void content.watchers.delete(watcher);
    },
    [content, follows],
  );
  return useSyncExternalStore(subscribe, () => content.snapshot.body);
}
