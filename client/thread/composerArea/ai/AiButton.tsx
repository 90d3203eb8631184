import { IconButton } from "../../../look/controls/IconButton.tsx";
import { AiTextGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { ComposerFacts } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";
import { useAiAccess } from "./useAiAccess.ts";

export function AiButton({ facts }: { facts: ComposerFacts }) {
  const app = useApp();
  const { conversationId } = facts;
  const isOpen = useSlice(composerView, (view) => view.ai?.conversationId === conversationId);
  const { obstacle, canCreatePost, hasText } = useAiAccess(facts);
  const blockReason = obstacle || (hasText || canCreatePost ? "" : "Введите текст для исправления.");
  const label = !hasText && canCreatePost ? "Создать пост с ИИ" : "Исправить текст";
  return (
    <IconButton
      className={canCreatePost ? undefined : "composerSecond"}
      icon={AiTextGlyph}
      label={label}
      title={blockReason || label}
      aria-expanded={isOpen}
      disabled={blockReason !== ""}
      onClick={() => {
        const { textId = "", body: source = "" } = app.do.drafts.composerDraftSnapshot() ?? {};
        app.slice(composerView).set({ ai: { conversationId, textId, source } });
      }}
    />
  );
}
