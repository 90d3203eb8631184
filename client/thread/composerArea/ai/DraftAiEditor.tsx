import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from "react";
import { useStore } from "zustand";
import { type AiResult, ComposerAiEditor } from "../../../composer/ai/writing/ComposerAiEditor.tsx";
import { forgetPost, type WritingSource, writingFor } from "../../../composer/ai/writing/keptWriting.ts";
import { conversationAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { composerField, composerText, writableConversationId } from "../../../conversations/drafts/composerState.ts";
import { draftStore } from "../../../conversations/drafts/draftStore.ts";
import { useApp } from "../../../runtime/context.ts";
import type { ComposerFacts } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";
import { useChatTitle } from "../files/useChatTitle.ts";
import { useAiAccess } from "./useAiAccess.ts";

interface DraftAiEditorProps {
  facts: ComposerFacts;
  /** Mount it anew for another text, or for another chat. */
  opened: WritingSource;
  onClose(): void;
}

/** The AI editor over the open chat's draft. */
export function DraftAiEditor({ facts, opened, onClose }: DraftAiEditorProps) {
  const app = useApp();
  const [writing] = useState(() => writingFor(app, opened));
  const me = useUserFacts();
  const title = useChatTitle();
  const { textId = "", body = "" } = useDraftInField(facts.conversationId) ?? {};
  const isSameText = textId === writing.textId;
  const { obstacle, canCreatePost } = useAiAccess(facts);
  const { conversation, conversationId } = facts;
  const view = app.slice(composerView);
  const isPost = useStore(writing.assistant.view, ({ mode }) => mode === "post");
  const isMakingPost = isPost && canCreatePost && isSameText && body !== "";
  useLayoutEffect(() => {
    view.set({ isMakingPost });
    return () => view.set({ isMakingPost: false });
  }, [view, isMakingPost]);

  async function apply({ text, mode, cover, baseComposerText }: AiResult) {
    const field = app.resource(composerField).current;
    if (obstacle || !field || writableConversationId(app) !== conversationId) {
      throw new Error("Чат или права на отправку изменились. Откройте редактор заново.");
    }
    if (composerText(app).body !== baseComposerText) {
      throw new Error("Черновик сообщения изменился. Обновите текст в ИИ-редакторе.");
    }
    if (mode === "text") return field.replaceContent({ body: text, mentions: [] });
    if (!canCreatePost) throw new Error("Создание поста сейчас недоступно.");
    await app.do.draftMedia.applyComposerPost(text, cover, conversationId);
    forgetPost(app, conversationId);
  }

  function close() {
    onClose();
    app.do.drafts.focusComposer();
  }

  return (
    <ComposerAiEditor
      writing={writing}
      place={{
        title,
        avatarSrc: conversation && conversationAvatarSrc(conversation, me),
        type: conversation?.type === "group" ? "group" : "channel",
      }}
      composerText={body}
      isSameText={isSameText}
      canCreatePost={canCreatePost}
      applyDisabled={obstacle !== ""}
      onApply={apply}
      onClose={close}
    />
  );
}

/** Follows the typing when it pauses. */
function useDraftInField(conversationId: string) {
  const app = useApp();
  const subscribe = useCallback(
    (listener: () => void) => app.resource(draftStore).subscribeConversation(conversationId, listener),
    [app, conversationId],
  );
  return useSyncExternalStore(subscribe, app.do.drafts.composerDraftSnapshot);
}
